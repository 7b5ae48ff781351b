#include "planets/clouds.h"

#include "effects/smoke_veil.h"
#include "engine/render/state_scope.h"
#include "planets/atmosphere.h"
#include "planets/cloud_painter.h"
#include "planets/globe.h"
#include "planets/land_shader.h"

#include <algorithm>
#include <cmath>
#include <cstring>
#include <numbers>
#include <optional>
#include <utility>
#include <vector>

namespace {

constexpr double Cell = 400; // metres, where there is a relief
constexpr int ReliefCells = 28, NearHalf = 50, FarHalf = 24, SpaceHalf = 16; // from the middle to an edge
constexpr double ReliefFrom = 22000, NoRelief = 30000;                       // metres of height
constexpr double ReliefFull = 6500, ReliefEnd = 9200; // metres from below the camera, within those cells
constexpr double FarthestAnchor = 60000;              // metres
constexpr std::size_t MostPoints = 14000;

// Metres below the layer: mist comes up before the layer fades round the camera, or the sky would be seen.
constexpr double MistFrom = 160, MistFull = 40;
constexpr double MistBorder = 60;                      // at their top
constexpr double FinestFrom = 4000, FinestFull = 2000; // and where the finest details come out
constexpr double FadesBefore = 500;                    // metres from the camera, above the layer
constexpr double FarthestLamp = 40000;                 // that anybody sees
constexpr const char *BelowVertices = "vsh\\clouds_below.vsh", *BelowPixels = "psh\\clouds_below.psh";
constexpr double LampDepth = 2; // metres below and over their surface in which a lamp goes, as hulls do

float ToFloat(double value) { return static_cast<float>(value); }
double Part(double value, double from, double to) {
    return std::clamp((value - from) / (to - from), 0.0, 1.0);
}

// How much of it is seen from there.
double GetReliefPart(double height) {
    return Part(height, Clouds::LayerHeight, Clouds::LayerHeight + Clouds::Thickness) *
           (1 - Part(height, ReliefFrom, NoRelief));
}

// Metres from a place to where a way from there enters a sphere round the origin, and to where it leaves it.
std::optional<std::pair<double, double>> CrossSphere(const TVector<double>& from, const TVector<double>& way,
                                                     double sphereRadius) {
    const double along = way.DotWith(from),
                 square = along * along + sphereRadius * sphereRadius - from.LengthSquared();
    if (square < 0)
        return std::nullopt;
    return std::pair{-along - std::sqrt(square), -along + std::sqrt(square)};
}

std::array<float, 4> ToFloats(const CloudySphere::Layers& layers) {
    std::array<float, 4> values;
    std::ranges::transform(layers, values.begin(), ToFloat);
    return values;
}

std::string DefineRepeats(const CloudySphere& sphere) {
    return DefineConstant(5, ToFloats(sphere.GetRepeats()));
}

// Whoever looks up to them sees them always from about as far away.
std::string DefineLayers(const CloudySphere& sphere) {
    CloudySphere::Layers layers = sphere.GetWeights(0);
    for (double& layer : layers)
        layer *= CloudySphere::Grain * CloudySphere::Sharpness;
    const auto weights = ToFloats(layers);
    return DefineRepeats(sphere) + DefineConstant(4, weights) +
           DefineConstant(6, {(weights[0] + weights[1] + weights[2]) / 2, 0, 0, 0});
}

} // namespace

Clouds::Clouds(const std::string& folder, const GroundMap& map, double radius, const N5mVector& air,
               int planeSize)
    : map(map)
    , radius(radius * 1000)
    , airDepth(ReadAirDepth(folder))
    , sphere(folder, radius)
    , shaders(ShaderPair::FromFiles("vsh\\clouds.vsh", "psh\\clouds.psh", LandVertexLayout, {},
                                    DefineRepeats(sphere)))
    , shadersCoarse(ShaderPair::FromFiles("vsh\\clouds.vsh", "psh\\clouds.psh", LandVertexLayout, "finest",
                                          DefineRepeats(sphere)))
    , shadersAfar(ShaderPair::FromFiles("vsh\\clouds.vsh", "psh\\clouds_afar.psh", LandVertexLayout))
    , shadersPainted("vsh\\CloudPlane.vsh", "psh\\CloudPlane.psh", LandVertexLayout)
    , shadersBelow(ShaderPair::FromFiles(BelowVertices, BelowPixels, LandVertexLayout, "picture before both",
                                         DefineLayers(sphere)))
    , shadersBelowMixed(
          ShaderPair::FromFiles(BelowVertices, BelowPixels, LandVertexLayout, {}, DefineLayers(sphere)))
    , shadersBelowPainted(BelowVertices, BelowPixels, LandVertexLayout, "layers both")
    , air(LoadAirTexture(folder, "AtmTex0", air))
    , mist(folder + "CloudsVT.bmp")
    , isFineBelow(planeSize >= 1024) {
    if (!sphere)
        return;
    vertices = MakeVertexBuffer(std::vector<LandVertex>(MostPoints));
    indices = MakeIndexBuffer(std::vector<std::uint16_t>(std::size_t{6} * 4 * NearHalf * NearHalf));
    const auto makePainter = [=, this] { return std::make_unique<CloudPainter>(folder, sphere, radius); };
    constexpr double wanted = CloudPainter::Wanted, lowest = wanted * CloudPainter::FromBelow;
    planes = std::make_unique<PlanetPlanes>(PlanetPlanes::Subject{makePainter, {}, wanted, lowest / radius},
                                            radius, planeSize);
}

// ---- The lattice

void Clouds::Anchor(const TVector<double>& towards) {
    up = towards;
    (std::abs(up.y) < 0.99 ? TVector<double>{0, 1, 0} : TVector<double>{1, 0, 0}).Cross(right, up);
    right.Normalize();
    up.Cross(ahead, right);
    anchorU = sphere.Find(up).u;
    isLaid = isFromSpace = false;
}

void Clouds::Follow(const TVector<double>& camera, double height) {
    TVector<double> towards;
    TVector<double>::GetNormalized(towards, camera);
    const double lowest = radius + LayerHeight;
    const auto horizon = [&](double from) {
        return std::acos(radius / lowest) + std::acos(radius / (radius + std::max(from, 1.0)));
    };
    if (height >= NoRelief) {
        constexpr double unseen = 0.0005; // of the way down: nobody sees that the lattice hasn't moved along
        if (isFromSpace && (camera - seenFrom).Length() * 1000 < unseen * height)
            return;
        Anchor(towards);
        // Fine below the camera, until all of it is far away: whoever climbs doesn't see them move.
        const double growth = std::lerp(1.7, 1.1, Part(height, NoRelief, 1000000));
        Lay({SpaceHalf, 0, horizon(height), growth}, 0, 0);
        isFromSpace = true;
        seenFrom = camera;
        return;
    }
    if (vertexCount == 0 || up.DotWith(towards) < std::cos(FarthestAnchor / radius))
        Anchor(towards);
    // Points stay where they are while the camera flies on: else the relief would creep along with it. From
    // below there is none.
    const bool hasRelief = height > LayerHeight - Thickness;
    const double step = hasRelief ? Cell : 20 * Cell;
    const double x = std::round(towards.DotWith(right) * radius / step) * step,
                 y = std::round(towards.DotWith(ahead) * radius / step) * step;
    if (isLaid && hasRelief == isSwollen && x == middleX && y == middleY)
        return;
    Lay(hasRelief ? Spread{NearHalf, ReliefCells * Cell, horizon(NoRelief)}
                  : Spread{FarHalf, 0, horizon(NoRelief)},
        x, y);
    isLaid = true;
    isFromSpace = false;
    isSwollen = hasRelief;
}

// Metres from the middle.
double Clouds::Offset(const Spread& spread, int point, double radius) {
    const double farthest = spread.farthest * radius;
    const int away = std::abs(point);
    double offset = 0;
    if (spread.relief == 0)
        offset = farthest * std::pow(static_cast<double>(away) / spread.half, spread.growth);
    else if (away <= ReliefCells)
        offset = away * Cell;
    else
        offset = spread.relief * std::pow(farthest / spread.relief, static_cast<double>(away - ReliefCells) /
                                                                        (spread.half - ReliefCells));
    return std::copysign(offset, point);
}

double Clouds::GetTop(const CloudySphere::Place& place) const {
    return Thickness * sphere.GetDensity(place) * (0.3 + 0.7 * sphere.GetSwelling(place));
}

double Clouds::GetTopAt(const TVector<double>& towards) const {
    return LayerHeight + MistBorder / 2 + (sphere ? GetTop(sphere.Find(towards)) : 0);
}

// Far away it makes no difference.
double Clouds::GetFreePart(const TVector<double>& way, double away) const {
    constexpr double farthest = 60000, touches = 100, clear = 900, fineness = 400; // metres
    if (away > farthest || map.GetHighest() < LayerHeight - clear)
        return 1;
    return Part(LayerHeight - map.HeightAt(GroundMap::PlaceOf(way), fineness), touches, clear);
}

LandVertex Clouds::PointAt(double x, double y, double fromX, double fromY, const Spread& spread) const {
    // Beyond the horizon all points lie on it.
    const double farthest = spread.farthest * radius, away = std::hypot(x, y),
                 nearer = away > farthest ? farthest / away : 1;
    const double east = fromX + x * nearer, north = fromY + y * nearer;
    const double length = std::hypot(east, north), angle = length / radius;
    const TVector<double> way =
        length > 0 ? up * std::cos(angle) + (right * east + ahead * north) * (std::sin(angle) / length) : up;
    const CloudySphere::Place place = sphere.Find(way);
    const double relief = away < spread.relief ? GetTop(place) : 0;
    const double edge = 1 - Part(away, 0.95 * farthest, farthest);
    return {(way * (radius + LayerHeight) - up * radius).ToFloat(),
            way.ToFloat(),
            ToFloat(place.u - std::round((place.u - anchorU) / sphere.GetPeriod()) * sphere.GetPeriod()),
            ToFloat(place.v),
            ToFloat(place.part * edge * GetFreePart(way, away)),
            ToFloat(relief),
            ToFloat(LayerHeight)};
}

void Clouds::Lay(const Spread& spread, double x, double y) {
    middleX = x;
    middleY = y;
    const int half = spread.half, side = 2 * half + 1;
    std::vector<double> offsets;
    for (int i = -half; i <= half; ++i)
        offsets.push_back(Offset(spread, i, radius));
    std::vector<LandVertex> points;
    points.reserve(MostPoints);
    for (const double north : offsets)
        for (const double east : offsets)
            points.push_back(PointAt(east, north, x, y, spread));

    relief.clear();
    if (spread.relief > 0) {
        SmoothRelief(points, side);
        LeanOn(points, side);
        for (int row = half - ReliefCells; row <= half + ReliefCells; ++row)
            for (int column = half - ReliefCells; column <= half + ReliefCells; ++column)
                relief.push_back(points[static_cast<std::size_t>(row * side + column)].y);
    }

    // Those behind first: one cloud is seen through another.
    std::vector<std::uint16_t> corners;
    corners.reserve(std::size_t{6} * 4 * static_cast<std::size_t>(half * half));
    const double period = sphere.GetPeriod();
    const auto addCell = [&](int column, int row) {
        const int first = row * side + column;
        std::array<std::size_t, 4> at;
        for (std::size_t i = 0; const int corner : {first, first + 1, first + side + 1, first + side})
            at[i++] = static_cast<std::size_t>(corner);
        const float u = points[at[0]].u;
        // Beyond a pole the picture begins anew: such a cell has corners of its own.
        if (std::ranges::any_of(at, [&](std::size_t i) { return std::abs(points[i].u - u) > period / 2; })) {
            if (points.size() + 4 > MostPoints)
                return;
            for (std::size_t& i : at) {
                points.push_back(points[i]);
                points.back().u -= ToFloat(std::round((points[i].u - u) / period) * period);
                i = points.size() - 1;
            }
        }
        for (const std::size_t corner : {0, 1, 2, 0, 2, 3})
            corners.push_back(static_cast<std::uint16_t>(at[corner]));
    };
    for (int ring = half; ring > 0; --ring) {
        const int low = half - ring, high = half + ring - 1;
        for (int i = low; i <= high; ++i) {
            addCell(i, low);
            addCell(i, high);
        }
        for (int i = low + 1; i < high; ++i) {
            addCell(low, i);
            addCell(high, i);
        }
    }
    vertexCount = static_cast<UINT>(points.size());
    triangleCount = static_cast<UINT>(corners.size() / 3);
    void* data = nullptr;
    DevLockBuffer(vertices.get(), data);
    std::memcpy(data, points.data(), points.size() * sizeof(LandVertex));
    DevUnlockBuffer(vertices.get());
    DevLockBuffer(indices.get(), data);
    std::memcpy(data, corners.data(), corners.size() * sizeof corners[0]);
    DevUnlockBuffer(indices.get());
}

// Between its points there are puffs that it can't show: they would only make it ragged.
void Clouds::SmoothRelief(std::vector<LandVertex>& points, int side) {
    const int first = side / 2 - ReliefCells, last = side / 2 + ReliefCells;
    for (const int step : {1, side, 1, side})
        for (int line = first; line <= last; ++line) {
            const int across = step == 1 ? side : 1;
            float before = points[static_cast<std::size_t>(line * across + (first - 1) * step)].y;
            for (int i = first; i <= last; ++i) {
                float& height = points[static_cast<std::size_t>(line * across + i * step)].y;
                const float next = points[static_cast<std::size_t>(line * across + (i + 1) * step)].y;
                before = std::exchange(height, (before + 2 * height + next) / 4);
            }
        }
}

// The normals of the relief.
void Clouds::LeanOn(std::vector<LandVertex>& points, int side) const {
    const int first = side / 2 - ReliefCells, last = side / 2 + ReliefCells;
    const auto heightAt = [&](int x, int y) { return points[static_cast<std::size_t>(y * side + x)].y; };
    for (int y = first; y <= last; ++y)
        for (int x = first; x <= last; ++x) {
            N5mVector& normal = points[static_cast<std::size_t>(y * side + x)].normal;
            const float east = heightAt(x + 1, y) - heightAt(x - 1, y),
                        north = heightAt(x, y + 1) - heightAt(x, y - 1);
            NormalizeFloatVector(normal, normal * ToFloat(2 * Cell) - right.ToFloat() * east -
                                             ahead.ToFloat() * north);
        }
}

// ---- Drawing

// It gets lighter and darker three times on the way through. In closed clouds nothing far away shows through
// its wisps.
D3DCOLORVALUE Clouds::GetMist(const BodyView& view) const {
    constexpr double closed = 1.35;
    const double distance = view.camera.Length(), above = distance * 1000 - radius - LayerHeight;
    if (!sphere || above < -MistFrom || above > Thickness + MistBorder)
        return {};
    const TVector<double> towards = view.camera * (1 / distance);
    const CloudySphere::Place place = sphere.Find(towards);
    const double top = GetTop(place);
    const double inside =
        Part(above, -MistFrom, -MistFull) * (1 - Part(above, top - MistBorder, top + MistBorder));
    const double wave = 3 * std::numbers::pi * std::clamp(above / std::max(top, 1.0), 0.0, 1.0);
    const float thin = ToFloat(std::pow(std::sin(wave), 2) * std::exp(-0.03 * wave));
    // At both ends it has the colour of what is seen of them from there, see their pixel shaders.
    constexpr float litFromBelow = 0.4f;
    const auto sunHeight = static_cast<float>(towards.DotWith(Widen(view.towardsSun)));
    D3DCOLORVALUE light =
        GetMistLight(view.sun, view.ambient, sunHeight,
                     std::lerp(litFromBelow, GetSunlitPart(sunHeight), ToFloat(Part(above, 0, top))));
    for (float* const channel : {&light.r, &light.g, &light.b})
        *channel *= 1 + 0.1f * thin;
    light.a = ToFloat(inside * std::min(2 * sphere.GetDensity(place), 1.0) * closed);
    return light;
}

double Clouds::GetCover(const TVector<double>& camera, const TVector<double>& way) const {
    const auto layer = CrossSphere(camera, way, radius + LayerHeight);
    if (!sphere || !layer)
        return 0;
    double clear = 1;
    for (const double passed : {layer->first, layer->second})
        if (passed > 0) {
            TVector<double> place;
            TVector<double>::GetNormalized(place, camera + way * passed);
            clear *= 1 - sphere.GetDensity(sphere.Find(place));
        }
    return 1 - clear;
}

void Clouds::HideLights(const BodyView& view) const {
    const double height = view.camera.Length() * 1000 - radius;
    if (height > LayerHeight + Thickness + FarthestLamp)
        return;
    SmokeVeil::AddSheet([this, isBelow = height < LayerHeight, camera = view.camera * 1000,
                         toEye = view.toEye](const N5mVector& seen, float away) {
        TVector<double> way;
        TVector<double>::GetNormalized(
            way, Widen(N5mVector{seen.DotWith(toEye.x), seen.DotWith(toEye.y), seen.DotWith(toEye.z)}));
        return ToFloat(isBelow ? HideAbove(camera, way, away) : HideBelow(camera, way, away));
    });
}

double Clouds::HideAbove(const TVector<double>& camera, const TVector<double>& way, double away) const {
    constexpr double sag = 3; // metres, of the large cells that are seen from below
    const auto layer = CrossSphere(camera, way, radius + LayerHeight);
    if (!layer)
        return 0;
    const double far = std::min(away, 3 * radius); // the sun has no place
    const double beyond = (camera + way * far).Length() - radius - (LayerHeight - sag);
    if (beyond <= -LampDepth)
        return 0;
    TVector<double> place;
    TVector<double>::GetNormalized(place, camera + way * layer->second);
    return Part(beyond, -LampDepth, LampDepth) * sphere.GetDensity(sphere.Find(place));
}

// Other lights than lamps stand behind the planet there.
double Clouds::HideBelow(const TVector<double>& camera, const TVector<double>& way, double away) const {
    constexpr int steps = 8;
    if (away > FarthestLamp)
        return 0;
    const auto top = CrossSphere(camera, way, radius + LayerHeight + Thickness),
               layer = CrossSphere(camera, way, radius + LayerHeight - LampDepth);
    if (!top)
        return 0;
    const double from = std::max(top->first, 0.0),
                 to = std::min(layer && layer->first > 0 ? layer->first : top->second, away);
    double hidden = 0, last = 0, entered = from; // where the way has come below their surface
    for (int i = 0; i <= steps && from < to; ++i) {
        const double passed = std::lerp(from, to, static_cast<double>(i) / steps);
        const TVector<double> at = camera + way * passed;
        const double distance = at.Length();
        const double below = GetSurface(at * (1 / distance), camera).height - (distance - radius);
        if (below <= 0)
            entered = passed;
        else if (last < 0)
            entered -= (to - from) / steps * last / (below - last);
        last = below;
        if (const double part = Part(below, -LampDepth, LampDepth); part > hidden) {
            TVector<double> place;
            TVector<double>::GetNormalized(place, camera + way * entered);
            hidden = std::max(hidden, part * GetSurface(place, camera).visible *
                                          sphere.GetDensity(sphere.Find(place)));
        }
    }
    return hidden;
}

// As the vertex shader has it: cells of two triangles.
Clouds::Surface Clouds::GetSurface(const TVector<double>& way, const TVector<double>& camera) const {
    constexpr int side = 2 * ReliefCells + 1;
    const double eye = camera.Length() - radius;
    const double x = (way.DotWith(right) * radius - middleX) / Cell + ReliefCells,
                 y = (way.DotWith(ahead) * radius - middleY) / Cell + ReliefCells;
    const int column = static_cast<int>(std::floor(x)), row = static_cast<int>(std::floor(y));
    if (relief.empty() || std::min(column, row) < 0 || std::max(column, row) >= side - 1)
        return {LayerHeight, 1};
    const auto at = [&](int i, int j) -> Surface {
        const double east = (column + i - ReliefCells) * Cell + middleX - camera.DotWith(right),
                     north = (row + j - ReliefCells) * Cell + middleY - camera.DotWith(ahead),
                     square = east * east + north * north;
        const double height =
            LayerHeight + relief[static_cast<std::size_t>((row + j) * side + column + i)] *
                              (1 - Part(square, ReliefFull * ReliefFull, ReliefEnd * ReliefEnd)) *
                              GetReliefPart(eye);
        return {height, std::min(std::hypot(std::sqrt(square), eye - height) / FadesBefore, 1.0)};
    };
    const double east = x - column, north = y - row;
    const Surface first = at(0, 0), last = at(1, 1), between = east > north ? at(1, 0) : at(0, 1);
    const double far = std::min(east, north), near = 1 - std::max(east, north);
    const auto mix = [&](double Surface::*value) {
        return first.*value * near + last.*value * far + between.*value * (1 - near - far);
    };
    return {mix(&Surface::height), mix(&Surface::visible)};
}

void Clouds::Draw(const BodyView& view) {
    const double height = view.camera.Length() * 1000 - radius;
    if (!sphere || !shaders)
        return;
    Follow(view.camera, height);
    HideLights(view);
    DrawSheet(view, GetPlanesPart(view));
    mist.Draw(GetMist(view), (view.camera.x + view.camera.y + view.camera.z) * 2);
}

void Clouds::DrawSheet(const BodyView& view, float planesPart) const {
    const double height = view.camera.Length() * 1000 - radius;
    // From far away a globe's corners would come through, and depths are coarse there.
    const double lifted = 1 + std::clamp(0.003 * (height - 300000) / radius, 0.0, 0.01);
    // The shader takes the way's mean: from space most of it has no air.
    const double thinning = radius * Atmosphere::Thinning;
    const double depth = airDepth * std::min(6 * thinning / std::max(height, 1.0), 1.0);
    BodyView seen = view;
    seen.camera = view.camera * (1 / lifted);
    SetLandConstants(seen, {up * radius, radius, 1, 0, ToFloat(depth)});
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
    states.Render(D3DRS_FOGENABLE, 0);
    if (height < LayerHeight - FinestFrom)
        DrawFromBelow(view, planesPart);
    else if (planesPart == 1)
        DrawPlanes(view);
    else // what the planes show when they take over
        DrawLayers(view,
                   planesPart > 0 ? std::lerp(height, 1000 * planes->GetCameraHeight(), planesPart) : height);
}

float Clouds::GetPlanesPart(const BodyView& view) const {
    if (!planes || !shadersPainted || !shadersBelowMixed || !shadersBelowPainted)
        return 0;
    return view.camera.Length() * 1000 - radius < LayerHeight ? GetPlanesPartBelow(view)
                                                              : GetPlanesPartAbove(view);
}

float Clouds::GetPlanesPartBelow(const BodyView& view) const {
    constexpr double fades = 300, from = LayerHeight - FinestFrom; // metres
    if (!isFineBelow)
        return 0;
    const double height = view.camera.Length() * 1000 - radius;
    const auto [now, before] = GetPartsBelow(view);
    return planes->GetPart(view) * ToFloat(1 - Part(height, from - fades, from)) *
           std::lerp(before, now, planes->GetNewPart());
}

// Those for somebody higher up have other details, and far from its middle a picture has none.
std::array<float, 2> Clouds::GetPartsBelow(const BodyView& view) const {
    constexpr double sharp = 15, blurred = 30; // kilometres from the middle
    const auto suits = [](const PlanetPlanes::Eye& eye) {
        return CloudPainter::IsForBelow(eye.height) ? ToFloat(1 - Part(eye.aside, sharp, blurred)) : 0;
    };
    const auto [now, before] = planes->GetEyes(view);
    return {suits(now), suits(before)};
}

// Whoever comes down fast, or has a large window, would see the pixels of the planes; whoever rises fast
// would see those at their edge.
float Clouds::GetPlanesPartAbove(const BodyView& view) const {
    constexpr double above = 4000;                // metres
    constexpr double sharp = 0.95, blurred = 1.5; // pixels of the screen
    constexpr double suits = 1.6, tooHigh = 2.2;  // of the height for which they are painted
    if (view.haze.density > 0)
        return 0;
    const double height = view.camera.Length() * 1000 - radius;
    const float part = planes->GetPart(view) * ToFloat(Part(height, NoRelief, NoRelief + above));
    if (part == 0)
        return 0;
    const double risen = 0.001 * height / planes->GetCameraHeight();
    const auto [now, before] = planes->GetEyes(view);
    const float forAbove =
        std::lerp(CloudPainter::IsForBelow(before.height) ? 0.0f : 1.0f,
                  CloudPainter::IsForBelow(now.height) ? 0.0f : 1.0f, planes->GetNewPart());
    return part * forAbove *
           ToFloat((1 - Part(planes->GetPixelSize(view), sharp, blurred)) *
                   (1 - Part(risen, suits, tooHigh)));
}

// The pixel shader gets how much is seen of the new one, and of both.
void Clouds::BindPlanes(StateScope& states, DWORD firstStage, UINT firstRegister, float newPart,
                        float part) const {
    planes->SetVertexConstants(firstRegister, up * radius, radius + LayerHeight);
    const float seen[4] = {newPart, part, 0, 0};
    DevSetPixelShaderConstants(3, seen, 1);
    for (IDirect3DTexture9* const picture : planes->GetPictures()) {
        states.Clamp(firstStage);
        states.Filter(firstStage, D3DTEXF_LINEAR, D3DTEXF_NONE);
        DevSetTexture(picture, firstStage++);
    }
}

void Clouds::DrawPlanes(const BodyView& view) const {
    const float light[2][4] = {{view.sun.r, view.sun.g, view.sun.b, 0},
                               {2 * view.ambient.r, 2 * view.ambient.g, 2 * view.ambient.b, 0}};
    DevSetVertexShaderConstants(12, light[0], 2);
    StateScope states;
    BindPlanes(states, 0, 15, planes->GetNewPart(), 1);
    states.Clamp(3);
    states.Filter(3, D3DTEXF_POINT, D3DTEXF_NONE);
    DevSetTexture(air.get(), 3);
    shadersPainted.Bind(*planes);
    DrawLattice();
}

void Clouds::DrawLayers(const BodyView& view, double seenFrom) const {
    const double height = view.camera.Length() * 1000 - radius;
    const CloudySphere::Layers weights = sphere.GetWeights(seenFrom * 0.001), repeats = sphere.GetRepeats();
    const double fading = FadesBefore * Part(height, LayerHeight - MistFull, LayerHeight);
    // The lattice moves along in steps, so it can't fade by its own edges.
    constexpr double border = ReliefEnd * ReliefEnd, fadingSquare = border - ReliefFull * ReliefFull;
    auto layers = ToFloats(weights);
    layers[3] *= ToFloat(Part(height, LayerHeight - FinestFrom, LayerHeight - FinestFull));
    const float above = ToFloat(Part(height, LayerHeight - 100, LayerHeight + 100));
    const float shape[5][4] = {
        {ToFloat(GetReliefPart(height)), ToFloat(1 / std::max(fading, 1.0)), ToFloat(border / fadingSquare),
         ToFloat(1 / fadingSquare)},
        {ToFloat(repeats[0]), ToFloat(repeats[1]), 0, 0},
        {layers[0], layers[1], layers[2], layers[3]},
        {view.sun.r, view.sun.g, view.sun.b, CloudySphere::GetSteepness(seenFrom * 0.001)},
        {view.ambient.r, view.ambient.g, view.ambient.b, above}};
    DevSetVertexShaderConstants(12, shape[0], 5);
    constexpr double wholeSeenFrom = 1000000; // metres
    StateScope states;
    for (DWORD stage = 0; stage < 3; ++stage) {
        states.Wrap(stage);
        // Near by a pixel of the first one is larger than one of the screen.
        states.Filter(stage, D3DTEXF_LINEAR,
                      stage == 0 && height < wholeSeenFrom ? D3DTEXF_NONE : D3DTEXF_POINT);
        DevSetTexture(sphere.GetPicture(stage), stage);
    }
    states.Clamp(3);
    states.Filter(3, D3DTEXF_POINT, D3DTEXF_NONE);
    DevSetTexture(air.get(), 3);
    const bool isNear = weights[2] > 0 || view.haze.density > 0;
    (weights[3] > 0 ? shaders : isNear ? shadersCoarse : shadersAfar).Bind();
    DrawLattice();
}

void Clouds::DrawFromBelow(const BodyView& view, float planesPart) const {
    const float light[2][4] = {{view.sun.r, view.sun.g, view.sun.b, 0},
                               {view.ambient.r, view.ambient.g, view.ambient.b, 0}};
    DevSetVertexShaderConstants(15, light[0], 2);
    StateScope states;
    if (planesPart < 1)
        for (DWORD stage = 0; stage < 3; ++stage) {
            states.Wrap(stage);
            states.Filter(stage, D3DTEXF_LINEAR, stage == 0 ? D3DTEXF_NONE : D3DTEXF_POINT);
            DevSetTexture(stage < 2 ? sphere.GetHeights(stage) : sphere.GetPicture(stage), stage);
        }
    if (planesPart > 0) {
        const auto [now, before] = GetPartsBelow(view);
        const float fresh = planes->GetNewPart(), both = std::lerp(before, now, fresh);
        BindPlanes(states, 3, 17, both > 0 ? fresh * now / both : 1, planesPart);
    }
    if (planesPart == 1)
        shadersBelowPainted.Bind(*planes);
    else
        (planesPart > 0 ? shadersBelowMixed : shadersBelow).Bind();
    DrawLattice();
}

void Clouds::DrawLattice() const {
    DevGetDevice()->SetStreamSource(0, vertices.get(), 0, sizeof(LandVertex));
    DevSetIndexBuffer(indices.get());
    DevDrawIndexed(D3DPT_TRIANGLELIST, 0, vertexCount, 0, triangleCount);
    DevSetIndexBuffer(nullptr);
    ShaderPair::Unbind();
    for (DWORD stage = 0; stage < 5; ++stage)
        DevSetTexture(nullptr, stage);
}

void Clouds::Prepare(const BodyView& view) {
    if (!sphere || !shaders)
        return;
    const auto drawFrom = [&](double height, float planesPart) {
        BodyView above = view;
        above.camera = view.camera * ((radius + height) * 0.001 / view.camera.Length());
        Follow(above.camera, height);
        DrawSheet(above, planesPart);
    };
    for (const double height : {radius, 100000.0, 2 * LayerHeight, 0.0})
        drawFrom(height, 0);
    planes->MakePictures();
    if (shadersPainted && shadersBelowPainted && planes->IsReady()) {
        planes->DrawInBothStates([&] {
            drawFrom(radius, 1);
            drawFrom(0, 1);
        });
        drawFrom(0, 0.5f);
    }
    mist.Draw({0, 0, 0, 0.01f});
}
