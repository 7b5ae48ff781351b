/*
 * Draws a planet's cloud layer from any height and tells how much it hides of lights and bodies
 * beyond it. Draw first moves the sheet along with the camera, then hands over a function that
 * dims lights, draws the sheet, and lays mist over the screen when the camera is in or near the
 * clouds. DrawSheet chooses between a view from below, painted planes and layered pictures by
 * height and by the part that GetPlanesPart gives, from 0 for none painted to 1 for all. Prepare
 * goes through the same ways of drawing from made-up heights.
 */
#include "planets/clouds.h"

#include "effects/smoke_veil.h"
#include "engine/render/state_scope.h"
#include "planets/atmosphere.h"
#include "planets/cloud_painter.h"
#include "planets/globe.h"
#include "planets/land_shader.h"
#include "planets/smooth_weights.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <optional>
#include <utility>

namespace {

// Metres below the layer: mist comes up before the layer fades round the camera, or the sky would be seen.
constexpr double MistFrom = 160, MistFull = 40;
constexpr double MistBorder = 60;                      // at their top
constexpr double FinestFrom = 4000, FinestFull = 2000; // and where the finest details come out
constexpr double FarthestLamp = 40000;                 // that anybody sees
constexpr const char *BelowVertices = "vsh\\clouds_below.vsh", *BelowPixels = "psh\\clouds_below.psh";
constexpr double LampDepth = 2; // metres below and over their surface in which a lamp goes, as hulls do

float ToFloat(double value) { return static_cast<float>(value); }

// Metres from a place to where a way from there enters a sphere round the origin, and to where it leaves it.
std::optional<std::pair<double, double>> CrossSphere(const TVector<double>& from, const TVector<double>& way,
                                                     double sphereRadius) {
    // This solves the quadratic for a way of unit length; with another length the results aren't
    // metres. From 10 before the middle of a sphere of radius 6, straight at it, along is -10 and
    // square 36, which gives 4 and 16. Negative results lie behind the start.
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

// From below they are always seen from about as far away.
std::string DefineLayers(const CloudySphere& sphere) {
    // The same Grain, Sharpness and weights at height 0 as in CloudySphere::GetDensity, so a
    // change there has to fit here. The last constant is half the sum of three weights: what
    // taking 0.5 from each of their heights amounts to.
    CloudySphere::Layers layers = sphere.GetWeights(0);
    for (double& layer : layers)
        layer *= CloudySphere::Grain * CloudySphere::Sharpness;
    const auto weights = ToFloats(layers);
    return DefineRepeats(sphere) + DefineConstant(4, weights) +
           DefineConstant(6, {(weights[0] + weights[1] + weights[2]) / 2, 0, 0, 0});
}

} // namespace

// The parameter is in kilometres and hides the member of the same name, which is in metres, in the
// initializers and in the body too. The sphere has to be declared before the shaders and the
// sheet, since they are made from it.
Clouds::Clouds(const std::string& folder, const GroundMap& map, double radius, const N5mVector& air,
               int planeSize)
    : radius(radius * 1000)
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
    , isFineBelow(planeSize >= 1024)
    , sheet(sphere, map, radius * 1000) {
    if (!sphere)
        return;
    // The painter's maker copies the folder and the kilometres but reaches the sphere through
    // this, so it is good only as long as this object lives.
    const auto makePainter = [=, this] { return std::make_unique<CloudPainter>(folder, sphere, radius); };
    constexpr double wanted = CloudPainter::Wanted, lowest = wanted * CloudPainter::FromBelow;
    planes = std::make_unique<PlanetPlanes>(PlanetPlanes::Subject{makePainter, {}, wanted, lowest / radius},
                                            radius, planeSize);
}

// ---- What they hide

double Clouds::GetTopAt(const TVector<double>& towards) const {
    // GetMist lets the mist end a whole border over the top; half of that is counted here.
    return LayerHeight + MistBorder / 2 + (sphere ? sheet.GetTop(sphere.Find(towards)) : 0);
}

// It gets lighter and darker three times on the way through. In closed clouds nothing far away shows through
// its wisps.
D3DCOLORVALUE Clouds::GetMist(const BodyView& view) const {
    constexpr double closed = 1.35;
    const double distance = view.camera.Length(), above = distance * 1000 - radius - LayerHeight;
    // The camera is in kilometres and the radius in metres, hence the factor above. Outside these
    // heights an empty colour with alpha 0 is given.
    if (!sphere || above < -MistFrom || above > Thickness + MistBorder)
        return {};
    const TVector<double> towards = view.camera * (1 / distance);
    const CloudySphere::Place place = sphere.Find(towards);
    const double top = sheet.GetTop(place);
    // Comes up from 160 to 40 metres below the layer, and goes again from 60 metres below the
    // local top to 60 above it.
    const double inside =
        PartOfWay(above, -MistFrom, -MistFull) * (1 - PartOfWay(above, top - MistBorder, top + MistBorder));
    // Three half waves from the underside to the top, whose squared sine peaks at a sixth, a half
    // and five sixths of the way. The exponent lowers the later peaks, from about 0.95 to 0.79.
    // The top counts as at least a metre, against a division by zero.
    const double wave = 3 * std::numbers::pi * std::clamp(above / std::max(top, 1.0), 0.0, 1.0);
    const float thin = ToFloat(std::pow(std::sin(wave), 2) * std::exp(-0.03 * wave));
    // At both ends it has the colour of what is seen of them from there, see their pixel shaders.
    constexpr float litFromBelow = 0.4f;
    const auto sunHeight = static_cast<float>(towards.DotWith(Widen(view.towardsSun)));
    D3DCOLORVALUE light =
        GetMistLight(view.sun, view.ambient, sunHeight,
                     std::lerp(litFromBelow, GetSunlitPart(sunHeight), ToFloat(PartOfWay(above, 0, top))));
    for (float* const channel : {&light.r, &light.g, &light.b})
        *channel *= 1 + 0.1f * thin;
    // Half the full density already counts as closed. There alpha passes 1 once inside is over
    // about 0.74, so nothing shines through well before the fade is complete.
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

// Called by Draw after the sheet has followed the camera, as HideBelow asks the sheet for its
// surface, and only if the planet has clouds. The function takes its own copies of the camera, in
// metres, and of the matrix, but uses this object.
void Clouds::HideLights(const BodyView& view) const {
    const double height = view.camera.Length() * 1000 - radius;
    if (height > LayerHeight + Thickness + FarthestLamp)
        return;
    SmokeVeil::AddSheet([this, isBelow = height < LayerHeight, camera = view.camera * 1000,
                         toEye = view.toEye](const N5mVector& seen, float away) {
        // Dot products with the rows undo a rotation, which turns the direction from the eye's
        // axes back to the planet's.
        TVector<double> way;
        TVector<double>::GetNormalized(
            way, Widen(N5mVector{seen.DotWith(toEye.x), seen.DotWith(toEye.y), seen.DotWith(toEye.z)}));
        return ToFloat(isBelow ? HideAbove(camera, way, away) : HideBelow(camera, way, away));
    });
}

// For a camera under the layer. The light is hidden by how far it stands over the underside, which
// counts as 3 metres lower than the layer: from 2 metres below that it starts to go, and 2 metres
// over it the whole density at the crossing counts.
double Clouds::HideAbove(const TVector<double>& camera, const TVector<double>& way, double away) const {
    constexpr double sag = 3; // metres, of the large cells that are seen from below
    const auto layer = CrossSphere(camera, way, radius + LayerHeight);
    if (!layer)
        return 0;
    // Three radii away is far beyond the layer in any direction, so a greater distance changes
    // nothing in the result.
    const double far = std::min(away, 3 * radius); // the sun has no place
    const double beyond = (camera + way * far).Length() - radius - (LayerHeight - sag);
    if (beyond <= -LampDepth)
        return 0;
    TVector<double> place;
    TVector<double>::GetNormalized(place, camera + way * layer->second);
    return PartOfWay(beyond, -LampDepth, LampDepth) * sphere.GetDensity(sphere.Find(place));
}

// Other lights than lamps stand behind the planet there.
double Clouds::HideBelow(const TVector<double>& camera, const TVector<double>& way, double away) const {
    // The surface has relief, so its crossing can't be calculated at once; the way is tried at
    // nine evenly spaced points instead.
    constexpr int steps = 8;
    if (away > FarthestLamp)
        return 0;
    const auto top = CrossSphere(camera, way, radius + LayerHeight + Thickness),
               layer = CrossSphere(camera, way, radius + LayerHeight - LampDepth);
    if (!top)
        return 0;
    // Starts at the camera if that is already under the greatest height. Ends where the way goes
    // through the underside, where it leaves the shell again, or at the light, whichever applies
    // first.
    const double from = std::max(top->first, 0.0),
                 to = std::min(layer && layer->first > 0 ? layer->first : top->second, away);
    double hidden = 0, last = 0, entered = from; // where the way has come below their surface
    for (int i = 0; i <= steps && from < to; ++i) {
        const double passed = std::lerp(from, to, static_cast<double>(i) / steps);
        const TVector<double> at = camera + way * passed;
        const double distance = at.Length();
        const double below = sheet.GetSurface(at * (1 / distance), camera).height - (distance - radius);
        // Until the way dips in, entered moves along with it. At the dip it is put between the two
        // points: with steps of 100 metres, 10 metres over the surface and then 30 below it, it
        // goes 100 * 10 / 40 = 25 metres past the earlier point. If the first point is already
        // below, it stays at the start.
        if (below <= 0)
            entered = passed;
        else if (last < 0)
            entered -= (to - from) / steps * last / (below - last);
        last = below;
        // How deep the point lies decides the part; visibility and density are taken where the way
        // went in. Points that can't pass the greatest part so far skip those lookups.
        if (const double part = PartOfWay(below, -LampDepth, LampDepth); part > hidden) {
            TVector<double> place;
            TVector<double>::GetNormalized(place, camera + way * entered);
            hidden = std::max(hidden, part * sheet.GetSurface(place, camera).visible *
                                          sphere.GetDensity(sphere.Find(place)));
        }
    }
    return hidden;
}

// ---- Drawing

void Clouds::Draw(const BodyView& view) {
    if (!sphere || !shaders)
        return;
    // Has to come before the lights and the drawing: both use where the sheet lies now.
    sheet.Follow(view.camera * 1000);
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
    // The full depth up to six times the thinning height, then less in proportion: at twice that
    // height it is half.
    const double depth = airDepth * std::min(6 * thinning / std::max(height, 1.0), 1.0);
    BodyView seen = view;
    // A camera up to one percent nearer has the same effect as lifting the sheet. Only the
    // constants get it; the drawing below takes its heights from the true view.
    seen.camera = view.camera * (1 / lifted);
    SetLandConstants(seen, {sheet.GetMiddle() * radius, radius, 1, 0, ToFloat(depth)});
    StateScope states;
    states.SetDepth(StateScope::DepthTested);
    states.Blend(D3DBLEND_SRCALPHA, D3DBLEND_INVSRCALPHA);
    states.Plain();
    // A part between 0 and 1 isn't blended above the layer. Instead the height that picks the
    // details glides from the camera's to that of the planes, so that both look alike when the
    // part reaches exactly 1.
    if (height < LayerHeight - FinestFrom)
        DrawFromBelow(view, planesPart);
    else if (planesPart == 1)
        DrawPlanes(view);
    else // what the planes show when they take over
        DrawLayers(view,
                   planesPart > 0 ? std::lerp(height, 1000 * planes->GetCameraHeight(), planesPart) : height);
}

float Clouds::GetPlanesPart(const BodyView& view) const {
    // Without planes or one of these shaders the part is 0, and so a part over 0 lets the drawing
    // use the planes without asking again.
    if (!planes || !shadersPainted || !shadersBelowMixed || !shadersBelowPainted)
        return 0;
    return view.camera.Length() * 1000 - radius < LayerHeight ? GetPlanesPartBelow(view)
                                                              : GetPlanesPartAbove(view);
}

float Clouds::GetPlanesPartBelow(const BodyView& view) const {
    // The painted part is gone by the height at which DrawSheet changes from DrawFromBelow to
    // DrawLayers, so nothing jumps there.
    constexpr double fades = 300, from = LayerHeight - FinestFrom; // metres
    if (!isFineBelow)
        return 0;
    const double height = view.camera.Length() * 1000 - radius;
    const auto [now, before] = GetPartsBelow(view);
    return planes->GetPart(view) * ToFloat(1 - PartOfWay(height, from - fades, from)) *
           std::lerp(before, now, planes->GetNewPart());
}

// Those for somebody higher up have other details, and far from its middle a picture has none.
std::array<float, 2> Clouds::GetPartsBelow(const BodyView& view) const {
    constexpr double sharp = 15, blurred = 30; // kilometres from the middle
    // A picture painted for a camera above counts as 0, however near its middle is.
    const auto suits = [](const PlanetPlanes::Eye& eye) {
        return CloudPainter::IsForBelow(eye.height) ? ToFloat(1 - PartOfWay(eye.aside, sharp, blurred)) : 0;
    };
    const auto [now, before] = planes->GetEyes(view);
    return {suits(now), suits(before)};
}

// On a fast way down, or in a large window, the pixels of the planes would be seen; on a fast way up those at
// their edge.
float Clouds::GetPlanesPartAbove(const BodyView& view) const {
    constexpr double above = 4000;                // metres
    constexpr double sharp = 0.95, blurred = 1.5; // pixels of the screen
    constexpr double suits = 1.6, tooHigh = 2.2;  // of the height for which they are painted
    if (view.haze.density > 0)
        return 0;
    const double height = view.camera.Length() * 1000 - radius;
    const float part = planes->GetPart(view) *
                       ToFloat(PartOfWay(height, CloudSheet::NoRelief, CloudSheet::NoRelief + above));
    if (part == 0)
        return 0;
    // The camera's height against the one painted for: planes for 100 kilometres start to go at
    // 160 and are gone at 220.
    const double risen = 0.001 * height / planes->GetCameraHeight();
    const auto [now, before] = planes->GetEyes(view);
    // Follows the change from the picture before to the new one, so the part doesn't jump when
    // just one of them is for a camera above.
    const float forAbove =
        std::lerp(CloudPainter::IsForBelow(before.height) ? 0.0f : 1.0f,
                  CloudPainter::IsForBelow(now.height) ? 0.0f : 1.0f, planes->GetNewPart());
    return part * forAbove *
           ToFloat((1 - PartOfWay(planes->GetPixelSize(view), sharp, blurred)) *
                   (1 - PartOfWay(risen, suits, tooHigh)));
}

// The pixel shader gets how much is seen of the new one, and of both.
void Clouds::BindPlanes(StateScope& states, DWORD firstStage, UINT firstRegister, float newPart,
                        float part) const {
    planes->SetVertexConstants(firstRegister, sheet.GetMiddle() * radius, radius + LayerHeight);
    const float seen[4] = {newPart, part, 0, 0};
    DevSetPixelShaderConstants(3, seen, 1);
    // The pictures take stages one after another. DrawPlanes puts the air on stage 3 and
    // DrawLattice frees stages 0 to 4, so from stage 3 on there is room for two.
    for (IDirect3DTexture9* const picture : planes->GetPictures()) {
        states.Clamp(firstStage);
        states.Filter(firstStage, D3DTEXF_LINEAR, D3DTEXF_NONE);
        DevSetTexture(picture, firstStage++);
    }
}

// Runs only when the planes show everything, hence the 1 for their part. The light goes to
// registers 12 and 13, clear of those of the planes from 15 on.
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
    // Weights and steepness go by the height handed in, which may be on its way to that of the
    // planes; relief, mist and filters go by the camera's own.
    const CloudySphere::Layers weights = sphere.GetWeights(seenFrom * 0.001), repeats = sphere.GetRepeats();
    const double fading = CloudSheet::FadesBefore * PartOfWay(height, LayerHeight - MistFull, LayerHeight);
    // The lattice moves along in steps, so it can't fade by its own edges.
    constexpr double border = CloudSheet::ReliefEnd * CloudSheet::ReliefEnd,
                     fadingSquare = border - CloudSheet::ReliefFull * CloudSheet::ReliefFull;
    auto layers = ToFloats(weights);
    // The finest layer is at zero 4000 metres under the clouds, just where DrawFromBelow takes
    // over, which has no such layer.
    layers[3] *= ToFloat(PartOfWay(height, LayerHeight - FinestFrom, LayerHeight - FinestFull));
    const float above = ToFloat(PartOfWay(height, LayerHeight - 100, LayerHeight + 100));
    // The last two numbers of the first row fade the relief by squared distance: the one, less the
    // squared distance times the other, is 1 at ReliefFull and 0 at ReliefEnd. With 3 and 5 for
    // these, a squared distance of 17 gives 25/16 - 17/16 = 0.5. Fading counts as at least 1, as
    // it is 0 far enough below the layer.
    const float shape[5][4] = {
        {ToFloat(CloudSheet::GetReliefPart(height)), ToFloat(1 / std::max(fading, 1.0)),
         ToFloat(border / fadingSquare), ToFloat(1 / fadingSquare)},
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
    // The cheapest shaders that still show each layer of some weight. For a radius of 6000
    // kilometres the finest goes at 50 kilometres and the next at 200; in haze the ones for afar
    // aren't used.
    const bool isNear = weights[2] > 0 || view.haze.density > 0;
    (weights[3] > 0 ? shaders : isNear ? shadersCoarse : shadersAfar).Bind();
    DrawLattice();
}

void Clouds::DrawFromBelow(const BodyView& view, float planesPart) const {
    const float light[2][4] = {{view.sun.r, view.sun.g, view.sun.b, 0},
                               {view.ambient.r, view.ambient.g, view.ambient.b, 0}};
    DevSetVertexShaderConstants(15, light[0], 2);
    StateScope states;
    // The layers take stages 0 to 2 and the planes those from 3 on, so while one passes into the
    // other both are bound at once.
    if (planesPart < 1)
        for (DWORD stage = 0; stage < 3; ++stage) {
            states.Wrap(stage);
            states.Filter(stage, D3DTEXF_LINEAR, stage == 0 ? D3DTEXF_NONE : D3DTEXF_POINT);
            DevSetTexture(stage < 2 ? sphere.GetHeights(stage) : sphere.GetPicture(stage), stage);
        }
    if (planesPart > 0) {
        // The shader wants the new picture's share of what is seen of both. With now 1, before 0.5
        // and fresh 0.5, both is 0.75 and the share 0.67. If neither suits, which Prepare can
        // bring about, it is 1 instead of a division by zero.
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

// The common end of each way of drawing; shaders, constants, textures and states have to be set
// before. Five stages are freed, the most that DrawFromBelow fills.
void Clouds::DrawLattice() const {
    sheet.Draw();
    ShaderPair::Unbind();
    for (DWORD stage = 0; stage < 5; ++stage)
        DevSetTexture(nullptr, stage);
}

void Clouds::Prepare(const BodyView& view) {
    if (!sphere || !shaders)
        return;
    // Puts the camera at a height in metres straight over or under where it is, and moves the
    // sheet there first. The next Draw brings the sheet back to the true camera.
    const auto drawFrom = [&](double height, float planesPart) {
        BodyView above = view;
        above.camera = view.camera * ((radius + height) * 0.001 / view.camera.Length());
        sheet.Follow(above.camera * 1000);
        DrawSheet(above, planesPart);
    };
    // With a radius of 6000 kilometres and no haze, the first two use the shaders for afar and the
    // coarse ones; height 0 is meant for the view from below.
    for (const double height : {radius, 100000.0, 2 * LayerHeight, 0.0})
        drawFrom(height, 0);
    planes->MakePictures();
    if (shadersPainted && shadersBelowPainted && planes->IsReady()) {
        // The painted shaders are used once from above and once from below for both states of the
        // planes; the part of 0.5 after that needs the mixed pair.
        planes->DrawInBothStates([&] {
            drawFrom(radius, 1);
            drawFrom(0, 1);
        });
        drawFrom(0, 0.5f);
    }
    // GetMist is passed over, as it may give nothing here; an alpha of 0.01 has the mist drawn
    // while hardly changing the picture.
    mist.Draw({0, 0, 0, 0.01f});
}
