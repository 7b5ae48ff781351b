/*
 * Paints the sky around each gate and writes it as a DDS cube map. For every texel of the six
 * sides CubeWay gives the direction in which it is seen, PaintGas the colour of the sky there, and
 * Cover lays the bodies over it one after the other. MakeGateMaps holds the bodies of each gate
 * and names the files after the gates.
 */
#include "content/make/gate_maps.h"

#include "content/make/noise.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <cmath>

// What each gate has around it, which the gate on the other side shows: a cube of pictures.

namespace {

constexpr int edge = 128;

// The directions of a cube's sides as the graphics card counts them: +X, -X, +Y, -Y, +Z, -Z. Across runs to
// the right, down downwards, both from -1 to 1.
N5mVector CubeWay(int side, float across, float down) {
    N5mVector way;
    switch (side) {
    case 0:
        way = {1, -down, -across};
        break;
    case 1:
        way = {-1, -down, across};
        break;
    case 2:
        way = {across, 1, down};
        break;
    case 3:
        way = {across, -1, -down};
        break;
    case 4:
        way = {across, -down, 1};
        break;
    default:
        way = {-across, -down, -1};
    }
    return NormalizeFloatVector(way, way);
}

// The direction has to be of length 1. The radius is the sine of the angle the body takes up from
// its middle to its edge: 0.6 is about 37 degrees.
struct Body {
    N5mVector way;
    float radius; // as a part of its distance
    Colour light, dark;
    bool shines;
};

// A ball before the sky, lit from the side.
Colour Cover(const Colour& sky, const N5mVector& way, const Body& body) {
    const float ahead = way.DotWith(body.way);
    // What is left of the direction without its share towards the body. Divided by the radius, its
    // length is 0 in the middle of the disc and 1 at the edge.
    const N5mVector aside = way - body.way * ahead;
    const float distance = aside.Length() / body.radius;
    // Directions away from the body also come close to its axis, so without the first test it
    // would appear a second time in the opposite sky.
    if (ahead <= 0 || distance >= 1.15f)
        return sky;
    // How far the ball bulges towards the viewer: at 0.6 from the middle it is 0.8. Just outside
    // the edge the root would be of a negative number, hence the limit.
    const float rise = std::sqrt(std::max(1 - distance * distance, 0.0f));
    const N5mVector normal = aside * (1 / body.radius) - body.way * rise;
    const float patches = Ramp(-0.3f, 0.4f, Roughness(normal * 2.3f, 5));
    const float day = body.shines ? 1 : Ramp(-0.15f, 0.7f, normal.DotWith({-0.66f, 0.45f, -0.6f}));
    return Mix(Mix(body.dark, body.light, patches) * day, sky, Ramp(0.97f, 1.03f, distance));
}

std::string CubeFile(const std::vector<Body>& bodies) {
    std::string file = "DDS ";
    const auto words = [&](std::initializer_list<std::uint32_t> list) {
        for (const std::uint32_t word : list)
            AppendWord(file, word);
    };
    constexpr std::uint32_t capsAndSizes = 0x100F, rgbWithAlpha = 0x41, complexTexture = 0x1008,
                            allSides = 0xFE00;
    // With the three lines below this makes 31 words, the 124 bytes that the first one announces.
    // There is one level of detail, so the sides follow each other without smaller copies.
    words({124, capsAndSizes, edge, edge, edge * 4, 0, 1});
    words({0, 0, 0, 0, 0, 0, 0, 0, 0, 0, 0});
    words({32, rgbWithAlpha, 0, 32, 0xFF0000, 0xFF00, 0xFF, 0xFF000000});
    words({complexTexture, allSides, 0, 0, 0});
    for (int side = 0; side < 6; ++side)
        for (int y = 0; y < edge; ++y)
            for (int x = 0; x < edge; ++x) {
                // Through the middle of the texel, so the first is at -0.996 and not on the edge
                // of the cube.
                const N5mVector way = CubeWay(side, 2 * (static_cast<float>(x) + 0.5f) / edge - 1,
                                              2 * (static_cast<float>(y) + 0.5f) / edge - 1);
                Colour colour = PaintGas(way) * 2.2f; // seen through the light of the portal
                // Later bodies cover earlier ones, so the nearest belongs at the end.
                for (const Body& body : bodies)
                    colour = Cover(colour, way, body);
                // Blue comes first, since the masks in the header put it into the lowest byte. The
                // brightened sky can exceed 1 and would wrap round without the limits.
                for (const float part : {colour.b, colour.g, colour.r, 1.0f})
                    file += static_cast<char>(std::lround(std::clamp(part, 0.0f, 1.0f) * 255));
            }
    return file;
}

} // namespace

void MakeGateMaps(const Path& game) {
    // The directions are written out at nearly length 1, as Cover needs them.
    const Body terna{{0.2f, -0.55f, 0.81f}, 0.6f, {0.3f, 0.55f, 0.8f}, {0.16f, 0.3f, 0.12f}, false},
        rock{{-0.3f, 0.2f, 0.933f}, 0.16f, {0.42f, 0.38f, 0.33f}, {0.2f, 0.18f, 0.16f}, false},
        pebble{{0.32f, -0.1f, 0.942f}, 0.08f, {0.4f, 0.36f, 0.3f}, {0.2f, 0.18f, 0.16f}, false},
        ember{{0.1f, 0.15f, 0.984f}, 0.32f, {1, 0.72f, 0.35f}, {0.95f, 0.35f, 0.08f}, true};
    const std::pair<const char*, std::vector<Body>> maps[] = {{"Terna Gate", {terna}},
                                                              {"Shards Gate", {rock, pebble}},
                                                              {"Alba Gate", {ember, pebble}},
                                                              {"Ember Gate", {terna}}};
    for (const auto& [name, bodies] : maps)
        WriteBytes(game / "Resources" / "GateMaps" / (std::string(name) + ".dds"), CubeFile(bodies));
}
