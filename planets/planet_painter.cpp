#include "planets/planet_painter.h"

#include "engine/core/ini_cache.h"
#include "engine/core/spherical.h"
#include "planets/global_texture.h"
#include "planets/globe.h"
#include "planets/land_shader.h"
#include "planets/square_sketch.h"
#include "planets/terrain_materials.h"
#include "platform/files.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <numbers>
#include <numeric>

namespace {

// Layers are repeated in several sizes, which hide each other's repeats. Kilometres.
struct Repeat {
    double length;
    float strength;
    double cosine, sine; // by which it is turned
};
constexpr Repeat Repeats[] = {{1300, 0.5f, 1, 0}, {170, 0.5f, 0.8, 0.6}, {23, 0.5f, 0.28, 0.96}};

// A picture of a pole shows 60 degrees of the globe, flattened.
constexpr double PoleWidth = 1;
constexpr double PoleFrom = 0.93, PoleFull = 0.97; // sines of the latitude

// Dry and green, rock and snow, shallow and deep.
constexpr const char* LayerKeys[] = {"Plain0", "Plain1", "Mountains0", "Mountains1", "Sea0", "Sea1"};

constexpr float LandBrightness = 1.4f, // of the globe's picture, in the same light as the sea
    NearBrightness = 1.9f;             // and near the ground
const N5mVector SnowColour{0.76f, 0.81f, 0.88f}, SkyLight{0.16f, 0.21f, 0.28f};

N5mVector Times(const N5mVector& a, const N5mVector& b) { return {a.x * b.x, a.y * b.y, a.z * b.z}; }
N5mVector Mix(const N5mVector& from, const N5mVector& to, float part) { return from + (to - from) * part; }
float Ramp(float from, float to, float value) { return std::clamp((value - from) / (to - from), 0.0f, 1.0f); }

std::uint32_t Pack(const N5mVector& colour, float alpha) {
    const auto byte = [](float value) {
        return static_cast<std::uint32_t>(std::clamp(value, 0.0f, 1.0f) * 255 + 0.5f);
    };
    return byte(alpha) << 24 | byte(colour.x) << 16 | byte(colour.y) << 8 | byte(colour.z);
}

// "psh\\geo.psh" unpacks it. It is steep at the coast: the fine texture, which moves that, would flood low
// land.
float PackHeight(float height) { // a part of the amplitude
    constexpr float least = 0.01f;
    return 0.5f + (height > 0 ? std::max(std::sqrt(2 * height + 0.0025f) - 0.05f, least) : 5 * height);
}

// In metres a metre.
float FindHillSlopes(const GroundMap& map) {
    const GroundMap::Picture& relief = map.GetRelief();
    double squares = 0;
    for (int y = 0; y < relief.size; ++y)
        for (int x = 0; x < relief.size; ++x) {
            const float here = relief.At(x, y), east = relief.At(x + 1, y) - here,
                        north = relief.At(x, y + 1) - here;
            squares += east * east + north * north;
        }
    double slopes = 0;
    for (const GroundMap::Hills& hills : map.GetHills()) {
        const double steepest = hills.height * hills.repeats / map.GetHalfRound();
        slopes += squares * steepest * steepest;
    }
    return static_cast<float>(slopes);
}

// Mountains are what rises above that, also on a planet that is nothing but a high plain.
float FindUsualHeight(const GroundMap::Picture& lands) {
    constexpr float least = 300; // metres
    const auto isLand = [](float height) { return height > 0; };
    const auto count = static_cast<float>(std::ranges::count_if(lands.values, isLand));
    return std::max(std::accumulate(lands.values.begin(), lands.values.end(), 0.0f) / std::max(count, 1.0f),
                    least);
}

SurfacePicture LoadLayer(const std::string& folder, std::size_t layer) {
    return SurfacePicture(ReadPlanetText(folder, LayerKeys[layer]));
}

N5mVector RootOfHalf(const N5mVector& colour) {
    const auto root = [](float value) { return std::sqrt(std::max(value, 0.0f) / 2); };
    return {root(colour.x), root(colour.y), root(colour.z)};
}

} // namespace

PlanetPainter::PlanetPainter(const std::string& folder, const GroundMap& map, double radius)
    : map(map)
    , radius(radius)
    , globe(LoadGlobalImage(folder, map))
    , poles{SurfacePicture(ReadPlanetPicture(folder, "PoleTex0")),
            SurfacePicture(ReadPlanetPicture(folder, "PoleTex1"))}
    , layers{{LoadLayer(folder, 0), LoadLayer(folder, 1)},
             {LoadLayer(folder, 2), LoadLayer(folder, 3)},
             {LoadLayer(folder, 4), LoadLayer(folder, 5)}}
    , sea(folder)
    , summer(Ground::Load(folder, ".tga"))
    , winter(Ground::Load(folder, "_winter.tga"))
    , hillSlopes(FindHillSlopes(map)) {}

void PlanetPainter::ExpectLayers(const std::string& folder) {
    IniExpect(folder + "planet.ini", "COMMON", LayerKeys);
}

// As the ground's own materials: without the first one there are none.
PlanetPainter::Ground PlanetPainter::Ground::Load(const std::string& folder, const char* ending) {
    Ground ground;
    if (!FileExists(folder + "tert" + ending))
        return ground;
    const auto load = [&](const char* name, N5mVector& colour) {
        const SurfacePicture picture(folder + name + ending);
        colour = picture ? picture.GetMean() : ground.grass;
        return bool(picture);
    };
    ground.isThere = load("tert", ground.grass);
    if (ground.isThere) {
        load("terd", ground.woods);
        load("terd1", ground.earth);
        load("ters", ground.rock);
    }
    return ground;
}

// ---- What lies where

N5mVector PlanetPainter::ClimateAt(const GroundMap::Place& place, const TVector<double>& up) const {
    const double polar = std::clamp((std::abs(up.y) - PoleFrom) / (PoleFull - PoleFrom), 0.0, 1.0);
    const SurfacePicture& pole = poles[up.y > 0 ? 0 : 1];
    N5mVector colour{0.3f, 0.3f, 0.25f};
    if (globe && (polar < 1 || !pole))
        colour = globe.SampleSmoothly(place.u, std::clamp(place.v, 0.002, 0.998));
    if (pole && polar > 0)
        colour = Mix(colour, pole.SampleSmoothly(up.x / PoleWidth + 0.5, up.z / PoleWidth + 0.5),
                     static_cast<float>(polar));
    return colour;
}

// Far away pixels are longer than they are wide. Near the horizon, where they are much longer, hills as small
// as the mean of both would look like cloth.
double PlanetPainter::GetFinest(const Square::Spot& spot) const {
    constexpr double much = 2.5;
    return 2000 * radius * std::max(std::sqrt(spot.aside * spot.onward), spot.onward / much);
}

// Near the horizon pixels are longer than islands: these lie where the coast would nearly be.
bool PlanetPainter::MayHideCoast(const Square::Spot& spot) const {
    constexpr double steepest = 0.01;
    const double finest = GetFinest(spot);
    return std::abs(map.LandAt(GroundMap::PlaceOf(spot.up), finest / 4).coast) < steepest * finest;
}

PlanetPainter::Point PlanetPainter::Survey(const Square::Spot& spot) const {
    const GroundMap::Place place = GroundMap::PlaceOf(spot.up);
    const double finest = GetFinest(spot);
    const GroundMap::Surface surface = map.LandAt(place, finest / 4);
    Point point;
    point.around = static_cast<float>(place.around);
    point.v = static_cast<float>(place.v);
    point.land = static_cast<float>(surface.height);
    point.coast = static_cast<float>(surface.coast);
    point.rough = static_cast<float>(surface.rough);
    if (point.land < -std::max(300.0, finest * 0.1)) // no coast is near
        return point;
    point.colour = ClimateAt(place, spot.up);
    point.green = static_cast<float>(map.CoverAt(place));
    const GroundMap::Patches patches = map.PatchesAt(place, finest);
    point.coarse = static_cast<float>(patches.coarse);
    point.fine = static_cast<float>(patches.fine);
    point.winter = static_cast<float>(map.WinterAt(place));
    return point;
}

// ---- What it looks like

// Layers are laid on from three sides: so nothing of them is stretched anywhere.
struct PlanetPainter::Sides {
    struct Side {
        double x, y; // kilometres
        float weight;
    };
    std::array<Side, 3> sides;
    std::size_t count = 0;
    double finest; // kilometres

    Sides(const TVector<double>& up, double radius, double finest)
        : finest(finest) {
        float sum = 0;
        const auto add = [&](double facing, double x, double y) {
            const auto weight = static_cast<float>(facing * facing - 0.25);
            if (weight <= 0)
                return;
            sides[count++] = {x * radius, y * radius, weight};
            sum += weight;
        };
        add(up.x, up.y, up.z);
        add(up.y, up.z, up.x);
        add(up.z, up.x, up.y);
        for (std::size_t i = 0; i < count; ++i)
            sides[i].weight /= sum;
    }

    // How a layer differs from its own middle there.
    N5mVector See(const SurfacePicture& layer) const {
        N5mVector detail{1, 1, 1};
        if (!layer)
            return detail;
        const N5mVector mean = layer.GetMean();
        const N5mVector whole{1 / std::max(mean.x, 0.01f), 1 / std::max(mean.y, 0.01f),
                              1 / std::max(mean.z, 0.01f)};
        for (const Repeat& repeat : Repeats) {
            const double part = finest / repeat.length;
            if (part > 0.1) // nothing but its middle would be left
                continue;
            N5mVector colour;
            for (std::size_t i = 0; i < count; ++i) {
                const double x = sides[i].x / repeat.length, y = sides[i].y / repeat.length;
                colour += layer.Sample(x * repeat.cosine - y * repeat.sine,
                                       x * repeat.sine + y * repeat.cosine, part) *
                          sides[i].weight;
            }
            detail = Times(detail, Mix({1, 1, 1}, Times(colour, whole), repeat.strength));
        }
        return detail;
    }
};

// The rules are those of "psh\\land.psh", so that nobody sees where the ground from near by takes over.
N5mVector PlanetPainter::PaintLand(const Point& point, float height, const Slope& slope,
                                   const Sides& sides) const {
    const float cold = height - static_cast<float>(map.GetTreeLine()); // metres
    // Most slopes are too small to be seen here: what follows is what they come to on the whole.
    const float unseen = hillSlopes * (0.30f + 0.44f * std::min(static_cast<float>(sides.finest) / 2, 1.0f)),
                steep = slope.steepness * slope.steepness + unseen * point.rough * point.rough,
                flat = 1 / (1 + 7.4f * steep);
    const float rock = std::clamp(1.3f * (0.9f - flat), 0.0f, 1.0f), ice = Ramp(0.6f, 0.8f, point.colour.z),
                snow = std::clamp(point.fine + 0.0016f * cold - 0.92f, 0.0f, 1.0f) *
                       std::min(0.1f + 1.15f * flat, 1.0f);
    // The smaller patches are, the less of their edges is seen.
    const float soft = std::min(0.05f * static_cast<float>(sides.finest), 0.25f);
    const float woods = (1 - rock) * Ramp(0.87f - soft, 1.07f + soft, point.coarse + 0.7f * point.fine) *
                        Ramp(0, -400, cold) * point.green;
    const float iceLight = std::lerp(1.0f, slope.ice, ice);
    const auto cover = [&](const Ground& ground, float wooded, float fine) {
        const float rest = 1 - rock - wooded,
                    grass = Ramp(0.42f - soft, 0.62f + soft, 0.4f * point.coarse + 0.6f * fine) *
                            Ramp(8, 18, height) * std::min(point.green + 0.35f, 1.0f) * Ramp(33, -800, cold);
        const N5mVector colour = ground.grass * (rest * grass) + ground.woods * wooded +
                                 ground.earth * (rest * (1 - grass)) + ground.rock * rock;
        constexpr float part = 0.66f;
        const float shade = (1 - 0.5f * wooded) * (0.45f * (point.coarse + fine) + 0.55f);
        return Mix(point.colour * (NearBrightness * iceLight), colour * shade,
                   ground.isThere ? part * (1 - ice * flat) : 0);
    };
    const float snowy = winter.isThere ? Ramp(-0.17f - soft, 0.17f + soft,
                                              0.8f * (point.coarse + point.fine - 1) + point.winter)
                                       : 0;
    N5mVector colour;
    if (snowy < 1)
        colour = cover(summer, woods, point.fine);
    if (snowy > 0)
        colour = Mix(colour,
                     cover(winter, 0, std::lerp(0.5f, point.fine, TerrainMaterialSet::SnowPatchesFromAbove)),
                     snowy);
    colour = Mix(colour, SnowColour, snow) * (1 / LandBrightness);
    colour = Times(colour, N5mVector{slope.sun, slope.sun, slope.sun} + SkyLight * slope.sky);
    // From space all ice looks as the globe does: else it would change with the distance.
    const float afar = slope.afar,
                icy = std::lerp(1.0f, NearBrightness / LandBrightness * iceLight, ice * slope.nearness);
    colour = Mix(colour, point.colour * (slope.sun * icy), std::max(afar, ice * (1 - slope.nearness)));

    N5mVector detail;
    const auto add = [&](const SurfacePicture& layer, float part) {
        if (part > 0.02f)
            detail += sides.See(layer) * part;
    };
    const float white = std::max(snow, ice), bare = std::max(Ramp(-1600, -100, cold), rock) * (1 - white),
                plain = 1 - white - bare;
    add(layers.plains[0], plain * (1 - point.green));
    add(layers.plains[1], plain * point.green);
    add(layers.mountains[0], bare);
    add(layers.mountains[1], white);
    return Times(colour, Mix(detail, {1, 1, 1}, afar / 2));
}

N5mVector PlanetPainter::PaintSea(float depth, const Sides& sides) const {
    const float deep = std::sqrt(Ramp(0, 500, depth));
    N5mVector colour;
    if (deep < 1)
        colour = Times(sea.shallow, sides.See(layers.seas[0])) * (1 - deep);
    return (colour + Times(sea.deep, sides.See(layers.seas[1])) * deep) * (1 / LandBrightness);
}

// ---- Squares

struct PlanetPainter::Strip {
    const Square& square;
    int first;                  // row of the square
    int columns;                // of points, one more on each side
    std::vector<Point> points;  // for every second pixel
    std::vector<float> heights; // metres, for every pixel and one more on each side

    const Point& At(int x, int y) const { // points, from the strip's first one on
        return points[static_cast<std::size_t>((y + 1) * columns + x + 1)];
    }
    // Of the four points round a pixel.
    template <class Value>
    auto Mix(int x, int y, const Value& value) const {
        const int column = (x + 2) / 2 - 1, row = (y + 2) / 2 - 1;
        const float u = x % 2 ? 0.5f : 0, v = y % 2 ? 0.5f : 0;
        const auto low = value(At(column, row)) * (1 - u) + value(At(column + 1, row)) * u,
                   high = value(At(column, row + 1)) * (1 - u) + value(At(column + 1, row + 1)) * u;
        return low * (1 - v) + high * v;
    }
    float Mix(int x, int y, float Point::*part) const {
        return Mix(x, y, [&](const Point& point) { return point.*part; });
    }
    // How much a beach rises from one pixel to the next one, and to that beside it.
    float GetBeach(int x, int y) const {
        const auto coast = [&](int i, int j) { return At((x + 2) / 2 - 1 + i, (y + 2) / 2 - 1 + j).coast; };
        const float across = coast(1, 1) - coast(0, 0), back = coast(1, 0) - coast(0, 1);
        return (std::abs(across + back) + std::abs(across - back)) / 4;
    }
    float HeightAt(int x, int y) const { // pixels
        return heights[static_cast<std::size_t>((y + 1) * (square.size + 2) + x + 1)];
    }
};

void PlanetPainter::Paint(const Square& square, std::span<std::uint32_t> pixels, std::atomic<int>& nextStrip,
                          const std::atomic<bool>& stop) const {
    const SquareSketch sketch(
        *this, square, [this](const Square::Spot& spot) { return MayHideCoast(spot); }, stop);
    const auto isFine = [&](int x, int y, int around) {
        return sketch.IsFine(x, y, around) && square.Shows(x, y);
    };
    Strip strip{square, 0, square.size / 2 + 3, {}, {}};
    while (!stop && (strip.first = nextStrip++ * StripHeight) < square.size) {
        strip.points.clear();
        for (int y = -1; y <= StripHeight / 2 + 1 && !stop; ++y)
            for (int x = -1; x <= square.size / 2 + 1; ++x)
                strip.points.push_back(isFine(2 * x, strip.first + 2 * y, 3)
                                           ? Survey(square.At(2 * x, strip.first + 2 * y))
                                           : Point());
        strip.heights.clear();
        for (int y = -1; y <= StripHeight && !stop; ++y)
            for (int x = -1; x <= square.size; ++x)
                strip.heights.push_back(isFine(x, strip.first + y, 1) ? FindHeight(strip, x, y) : 0);
        for (int y = 0; y < StripHeight && !stop; ++y)
            for (int x = 0; x < square.size; ++x)
                pixels[static_cast<std::size_t>((strip.first + y) * square.size + x)] =
                    !sketch.IsFine(x, strip.first + y) ? sketch.At(x, strip.first + y)
                    : square.Shows(x, strip.first + y) ? PaintPixel(strip, x, y)
                                                       : 0;
    }
}

float PlanetPainter::FindHeight(const Strip& strip, int x, int y) const {
    const float land = strip.Mix(x, y, &Point::land), rough = strip.Mix(x, y, &Point::rough);
    if (rough < 0.001f)
        return land;
    const Square::Spot spot = strip.square.At(x, strip.first + y);
    const double finest = GetFinest(spot);
    // From far away many repeats of the hills would be seen at once: there others take their place.
    const double afar = std::clamp((finest - 1200) / 1800, 0.0, 1.0);
    double hills = 0;
    if (afar < 1) {
        constexpr double nearPole = 0.95; // all longitudes meet there
        GroundMap::Place place;
        if (std::abs(spot.up.y) > nearPole) {
            place = GroundMap::PlaceOf(spot.up);
        } else {
            const float near = strip.At((x + 2) / 2 - 1, (y + 2) / 2 - 1).around;
            place.around = strip.Mix(x, y, [&](const Point& point) { // it begins anew where it ends
                return point.around - 2 * std::round((point.around - near) / 2);
            });
            place.u = place.around - std::floor(place.around);
            place.v = strip.Mix(x, y, &Point::v);
        }
        hills = (1 - afar) * map.HillsAt(place, finest / 2);
    }
    if (afar > 0)
        hills += afar * map.HillsFromSpace(spot.up, finest / 2);
    return land + rough * static_cast<float>(hills * map.GetAmplitude());
}

std::uint32_t PlanetPainter::PaintPixel(const Strip& strip, int x, int y) const {
    const Square& square = strip.square;
    const Square::Spot spot = square.At(x, strip.first + y);
    const auto metres = static_cast<float>(1000 * radius);
    const auto aside = metres * static_cast<float>(spot.aside),
               onward = metres * static_cast<float>(spot.onward);
    const auto wayX = static_cast<float>(spot.x), wayY = static_cast<float>(spot.y);
    const float height = strip.HeightAt(x, y);
    const auto rise = [&](int i, int j) {
        return std::max(strip.HeightAt(x + i, y + j), 0.0f) - std::max(strip.HeightAt(x - i, y - j), 0.0f);
    };
    // From pixel to pixel that way, by those round it that lie there: where pixels are long, rises to the
    // right and ahead would tell too little of what is across.
    const auto riseAlong = [&](float right, float ahead) {
        const int i = right < 0 ? -1 : 1, j = ahead < 0 ? -1 : 1;
        const float across = std::abs(right), up = std::abs(ahead);
        return (across > up ? rise(i, 0) * (across - up) + rise(i, j) * up
                            : rise(0, j) * (up - across) + rise(i, j) * across) /
               2;
    };
    const float across = riseAlong(-wayY, wayX) / aside, along = riseAlong(wayX, wayY) / onward;
    const float steepness = std::hypot(across, along);
    const Sides sides(spot.up, radius, GetFinest(spot) / 2000);

    // A coast is as sharp as the pixels are.
    const float water =
        std::clamp(0.5f - strip.Mix(x, y, &Point::coast) / std::max(strip.GetBeach(x, y), 1.0f), 0.0f, 1.0f);
    N5mVector colour;
    if (water < 1) {
        Point here;
        for (float Point::*const part :
             {&Point::rough, &Point::green, &Point::coarse, &Point::fine, &Point::winter})
            here.*part = strip.Mix(x, y, part);
        here.colour = strip.Mix(x, y, [](const Point& point) { return point.colour; });
        // Slopes, against level ground in the same light, and what the sky adds to it. As in "vsh\\land.vsh"
        // a low sun lights them less, and after sunset as if it stood on the horizon.
        const TVector<double> sideways = square.frame.ahead * spot.x - square.frame.right * spot.y;
        TVector<double> outwards;
        sideways.Cross(outwards, spot.up);
        const float sunHeight = spot.up.ToFloat().DotWith(square.towardsSun),
                    level = std::max(sunHeight, -0.048f),
                    shade = 0.05f + 0.12f * Ramp(0.15f, -0.1f, sunHeight),
                    part = std::clamp(2.2f * sunHeight + 0.45f, 0.25f, 1.0f),
                    tilt = across * sideways.ToFloat().DotWith(square.towardsSun) +
                           along * outwards.ToFloat().DotWith(square.towardsSun);
        const auto lit = [shade](float towardsSun) {
            return std::clamp(1.25f * towardsSun + 0.06f, 0.0f, 1.0f) + shade;
        };
        const float slope = std::clamp(lit(level - 1.2f * part * tilt) / lit(level), 0.1f, 3.0f),
                    sky = std::clamp(0.625f * sunHeight + 0.075f, 0.0f, 1.0f) / lit(level),
                    ice = GetIceLight(square.frame.up.ToFloat().DotWith(square.towardsSun)),
                    nearness = Ramp(0.2f, 0.013f, static_cast<float>(square.height)),
                    afar = Ramp(0.8f, 6,
                                static_cast<float>(sides.finest) / static_cast<float>(square.reduction));
        colour = PaintLand(here, height, {steepness, slope, sky, ice, nearness, afar}, sides);
    }
    if (water > 0)
        colour = Mix(colour, PaintSea(-height, sides), water);
    return Pack(RootOfHalf(colour), water);
}

// ---- The whole globe

std::vector<std::uint32_t> PlanetPainter::PaintGlobe(int size) const {
    constexpr double pi = std::numbers::pi;
    const double pixel = pi * radius / size;
    // Woods and winter have no sharp edges from space.
    const auto soften = [](int coarse, const auto& valueAt) {
        GroundMap::Picture picture;
        picture.size = coarse;
        for (int i = 0; i < coarse * coarse; ++i)
            picture.values.push_back(
                static_cast<float>(valueAt({(i % coarse + 0.5) / coarse, (i / coarse + 0.5) / coarse, 0})));
        return picture;
    };
    using Place = GroundMap::Place;
    const auto woods = soften(128, [&](const Place& place) { return map.CoverAt(place); });
    const auto snows = soften(32, [&](const Place& place) { return map.WinterAt(place); });
    // Hills would make dots of rock and snow.
    const auto lands = soften(
        128, [&](const Place& place) { return std::max(map.LandAt(place, pixel * 1000).height, 0.0); });
    const float usual = FindUsualHeight(lands);
    std::vector<std::uint32_t> pixels;
    pixels.reserve(static_cast<std::size_t>(size * size));
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const double u = (x + 0.5) / size, v = (y + 0.5) / size;
            const TVector<double> up = SphericalToDirection({(1 - v) * pi, u * pi});
            const GroundMap::Place place = GroundMap::PlaceOf(up);
            const GroundMap::Surface surface = map.SurfaceAt(place, pixel * 1000, &up);
            const double row = std::clamp(place.v, 0.02, 0.98);
            const auto green = static_cast<float>(woods.Sample(place.u, row)),
                       snowy = static_cast<float>(snows.Sample(place.u, row)) / 2 + 0.5f,
                       land = static_cast<float>(lands.Sample(place.u, row)),
                       overTrees = land - static_cast<float>(map.GetTreeLine()),
                       high = std::max(Ramp(1.5f, 3.5f, land / usual), Ramp(-800, 33, overTrees)),
                       cold = static_cast<float>(std::abs(up.y)) + 0.25f * high;
            const Sides sides(up, radius, pixel);
            const auto layer = [&](const SurfacePicture& picture, const N5mVector& missing) {
                return picture ? Times(picture.GetMean(), sides.See(picture)) : missing;
            };
            N5mVector colour = Mix(layer(layers.plains[0], {0.33f, 0.33f, 0.16f}),
                                   layer(layers.plains[1], {0.10f, 0.18f, 0.07f}), green);
            colour = Mix(colour, layer(layers.mountains[0], {0.34f, 0.29f, 0.25f}), high);
            colour = Mix(colour, SnowColour, 0.4f * snowy);
            colour = Mix(colour, layer(layers.mountains[1], SnowColour),
                         std::max(Ramp(0.86f, 0.95f, cold), Ramp(260, 890, overTrees)));
            pixels.push_back(
                Pack(colour, PackHeight(static_cast<float>(surface.height / map.GetAmplitude()))));
        }
    return pixels;
}
