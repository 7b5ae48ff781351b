/*
 * Computes the pictures of effects from formulas and writes them into the game's folders. Most
 * painters hand Sprite a function that gives a colour for each place, and mix it from soft steps
 * (Ramp), glows (Bell) and clouds (Noise). Others lay colours along a line with Along, either
 * across a picture or as rows for the ages of fire and smoke. MakeEffectTextures at the end ties
 * each painter, with its seed and colours, to a file name.
 */
#include "content/make/pictures.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>
#include <functional>

// What explosions, engines and fires are painted with. All of it is small: it is seen in motion, and many lie
// over each other.

namespace {

// A soft step from 0 to 1. It also runs downwards when from is the larger: Ramp(1, 0.75, r) is 1
// up to 0.75, 0.5 at 0.875 and 0 from 1 on. The two must differ, as their difference divides.
float Ramp(float from, float to, float value) {
    const float t = std::clamp((value - from) / (to - from), 0.0f, 1.0f);
    return t * t * (3 - 2 * t);
}
// 1 in the middle and about 0.37 at the width. It never quite reaches 0, so the painters multiply
// it by a Ramp that ends at the edge.
float Bell(float x, float width) { return std::exp(-x * x / (width * width)); }

// A colour for each place. x runs from -1 to 1 over the picture, y too, upwards.
template <class Paint>
Picture Sprite(int size, Paint paint) {
    // Places are the middles of pixels: with 64 pixels they go from -0.984 to 0.984. The ends are
    // never met, so a power of 1 - v always has a base above 0.
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            picture.At(x, y) =
                paint((float(x) + 0.5f) * 2 / float(size) - 1, (float(y) + 0.5f) * 2 / float(size) - 1);
    return picture;
}

// Clouds by a place from -1 to 1; they go on at the edges.
class Noise {
public:
    Noise(int coarsest, std::uint32_t seed)
        : clouds(Clouds(size, coarsest, seed)) {}
    // 0 to 1, stretched: most of it lies near the middle else.
    float operator()(float x, float y) {
        // Stream asks with x * 2, which gives columns from -62 to 190 for clouds of 128. This
        // counts on the clouds going on at their edges.
        const float value = clouds.At(int((x + 1) * size / 2), int((y + 1) * size / 2));
        // Below about 0.24 it becomes 0 and above about 0.76 it becomes 1, while 0.3 becomes 0.12.
        return std::clamp((value - 0.5f) * 1.9f + 0.5f, 0.0f, 1.0f);
    }

private:
    static constexpr int size = 128;
    Heights clouds;
};

Colour Grey(float light, float alpha) { return {light, light, light, alpha}; }
// The colour is already multiplied by the light, which is also the alpha. An alpha in the given
// colour is not used.
Colour Lit(const Colour& colour, float light) {
    return {colour.r * light, colour.g * light, colour.b * light, light};
}

// Colours along a line, at the places 0 to 1 that each names.
struct Stop {
    float at;
    Colour colour;
};
// The stops must be in rising order, and there must be at least one. Before the first and behind
// the last their own colours go on; between 0 and 0.08 the place 0.04 is an even mix.
Colour Along(const std::vector<Stop>& stops, float at) {
    for (std::size_t i = 1; i < stops.size(); ++i)
        if (at <= stops[i].at)
            return Mix(stops[i - 1].colour, stops[i].colour,
                       std::clamp((at - stops[i - 1].at) / (stops[i].at - stops[i - 1].at), 0.0f, 1.0f));
    return stops.back().colour;
}

// ---- Explosions

// How thick a cloud of fire is.
Picture Puff(std::uint32_t seed) {
    // The second seed gives the fine clouds a pattern of their own.
    Noise shape(3, seed), detail(8, seed + 50);
    return Sprite(128, [&](float x, float y) {
        const float r = std::hypot(x, y);
        // Noise moves the edge of the ball. At half the radius it alone decides: 0 leaves nothing
        // there, and 1 makes it full.
        const float body = Ramp(0, 0.75f, 1.02f - r + (shape(x, y) - 0.6f) * 0.9f);
        // The last factor takes everything to 0 at the rim, whatever the noise does, so that the
        // square of the picture does not show.
        const float thick = body * (0.35f + 0.75f * detail(x, y)) * Ramp(1, 0.75f, r);
        return Grey(thick, 1);
    });
}

// Light that is added, and in the alpha how much it hides. Each row is a little different: heat and soot.
std::string ColoursOfClouds(const std::function<std::vector<Stop>(float heat, float soot)>& mix) {
    constexpr int width = 256, height = 8;
    std::vector<Colour> pixels;
    // Heat rises from row to row, while row * 5 % 8 gives the soot in the order 0, 5, 2, 7, 4, 1,
    // 6, 3. So the hottest row is not also the one with the most soot.
    for (int row = 0; row < height; ++row) {
        const std::vector<Stop> stops =
            mix(0.75f + 0.07f * float(row), 0.05f + 0.012f * float((row * 5) % height));
        // Dividing by one less than the width lets the last pixel reach 1, the stop where
        // everything is gone.
        for (int i = 0; i < width; ++i)
            pixels.push_back(Along(stops, float(i) / (width - 1)));
    }
    return TgaFile(width, height, pixels);
}

std::vector<Stop> FireThenSmoke(float heat, float soot) {
    return {{0, {1, 0.95f, 0.75f, 0}},
            {0.08f, {1, 0.82f, 0.42f, 0.1f}},
            {0.2f, {0.9f * heat, 0.42f * heat, 0.09f, 0.35f}},
            {0.36f, {0.5f * heat, 0.14f * heat, 0.03f, 0.6f}},
            {0.52f, {soot * 2.2f, soot * 1.5f, soot * 1.3f, 0.5f}},
            {0.75f, {soot, soot, soot * 1.1f, 0.28f}},
            {1, {0, 0, 0, 0}}};
}

// The glow is over by 0.16, and from there on the dust hides more than smoke does: 0.8 and still
// 0.7 at half its life.
std::vector<Stop> GlowThenDust(float heat, float soot) {
    const float dust = 0.14f + soot;
    return {{0, {1, 0.9f, 0.7f, 0.1f}},
            {0.06f, {0.95f * heat, 0.6f * heat, 0.3f, 0.4f}},
            {0.16f, {dust * 1.7f, dust * 1.3f, dust, 0.8f}},
            {0.5f, {dust, dust * 0.87f, dust * 0.76f, 0.7f}},
            {0.8f, {dust * 0.4f, dust * 0.36f, dust * 0.32f, 0.3f}},
            {1, {0, 0, 0, 0}}};
}

Picture Flash() {
    return Sprite(128, [](float x, float y) {
        const float r = std::hypot(x, y), angle = std::atan2(y, x);
        // The cosines give six rays and four thinner ones, since a higher power makes a ray
        // narrower. The added angles turn the two sets against each other.
        const float rays = std::pow(std::abs(std::cos(angle * 3 + 0.4f)), 40.0f) * 0.35f +
                           std::pow(std::abs(std::cos(angle * 2 + 1.1f)), 90.0f) * 0.25f;
        const float light =
            (Bell(r, 0.16f) + 0.35f * Bell(r, 0.42f) + rays * Bell(r, 0.5f)) * Ramp(1, 0.6f, r);
        // Where it is bright it turns from orange to nearly white.
        return Lit(Mix({1, 0.62f, 0.3f}, {1, 0.97f, 0.9f}, std::min(1.0f, light * 1.6f)),
                   std::min(1.0f, light));
    });
}

// Across the ring from left to right: the colours are streaks, the alpha its front and what follows it.
Picture Ring() {
    Noise streaks(4, 31), fine(16, 32);
    return Sprite(128, [&](float x, float y) {
        const float u = (x + 1) / 2;
        // A narrow front at 0.9 and a weaker tail that grows towards it. The tail is cut off
        // between 0.88 and 0.97, so that nothing runs ahead of the front.
        const float front = Bell(u - 0.9f, 0.045f) + 0.42f * Ramp(0.15f, 0.9f, u) * Ramp(0.97f, 0.88f, u);
        // Half of x stretches the streaks to twice their length across the ring.
        const float light = 0.25f + 0.95f * streaks(x * 0.5f, y) * (0.6f + 0.4f * fine(x, y));
        return Colour{light, light * 0.72f, light * 0.46f, std::min(1.0f, front)};
    });
}

// ---- What bends the picture: red and green say how far, the alpha where

Picture Bend(std::uint32_t seed, float inner, float outer) {
    // Red and green need clouds of their own, or everything would be bent along one diagonal.
    Noise across(5, seed), along(5, seed + 1);
    return Sprite(64, [&](float x, float y) {
        const float r = std::hypot(x, y);
        // For the wave, with 0.55 and 0.8, the alpha rises from 0.3 to 0.55, stays full up to 0.8
        // and is gone at 1. An inner radius of 0 makes it full from the middle.
        return Colour{across(x, y), along(x, y), 1, Ramp(inner - 0.25f, inner, r) * Ramp(1, outer, r)};
    });
}

// In the ring of a gate: less at its rim, so that it has no edge. It lies over itself.
Picture SwirlingAir() {
    Noise across(4, 47), along(4, 48);
    return Sprite(64, [&](float x, float y) {
        // Here the strength is in the colours and the alpha is 1 everywhere, unlike in Bend.
        const float strength = 0.7f * Ramp(1, 0.6f, std::hypot(x, y));
        return Colour{across(x, y) * strength, along(x, y) * strength, 1, 1};
    });
}

Picture BendingStream() { // along the whole of a cone
    // Without any rim: the alpha is 1 everywhere.
    Noise across(6, 41), along(6, 42);
    return Sprite(64, [&](float x, float y) { return Colour{across(x, y), along(x, y), 1, 1}; });
}

// ---- Engines

// Streams that run from below upwards.
Picture Stream(std::uint32_t seed, const Colour& dark, const Colour& light) {
    Noise noise(4, seed);
    return Sprite(64, [&](float x, float y) {
        // Half of y makes the clouds twice as long upwards, and the second layer is narrower. The
        // weights add up to 1, so the value stays between the two colours.
        const float value = noise(x, y * 0.5f) * 0.65f + noise(x * 2, y) * 0.35f;
        return Mix(dark, light, value);
    });
}

// Where a flame is, from the nozzle below to its tip. The alpha is its white core.
Picture FlameShape(float width, float knots) {
    return Sprite(64, [&](float x, float y) {
        // v is 0 at the nozzle and 1 at the tip, and so it is in the other painters that use it.
        const float v = (y + 1) / 2;
        // The flame leaves the nozzle narrow, widens quickly by the root and draws in again: the
        // factor is 0.35 at the start, about 0.59 halfway and 0.45 at the tip.
        const float body =
            Bell(x, width * (0.35f + 0.65f * std::sqrt(v)) * (1 - 0.55f * v)) * Ramp(1, 0.85f, std::abs(x));
        // Bright knots along the flame, nearly four of them, that grow weaker towards the tip.
        // They can lift the light above 1, hence the clamps below.
        const float rhythm = 1 + knots * std::cos(v * 24) * (1 - v);
        const float light = body * std::pow(1 - v, 1.1f) * rhythm * Ramp(0, 0.05f, v);
        // The core has the same knots but is narrower and fades with twice the power, so it ends
        // well before the flame does.
        const float core =
            Bell(x, width * 0.3f * (1 - 0.7f * v)) * std::pow(1 - v, 2.2f) * rhythm * Ramp(0, 0.05f, v);
        return Grey(std::clamp(light, 0.0f, 1.0f), std::clamp(core, 0.0f, 1.0f));
    });
}

Picture Halo(const Colour& colour, float core, float wide = 0.42f) {
    return Sprite(64, [&](float x, float y) {
        const float r = std::hypot(x, y);
        // Core and glow add up to 1.3 in the middle, so the light is cut at 1 below.
        const float light = (Bell(r, core) + 0.3f * Bell(r, wide)) * Ramp(1, 0.55f, r);
        return Lit(Mix(colour, {1, 1, 1}, Bell(r, core)), std::min(1.0f, light));
    });
}

// Across the ribbon from below upwards; along it everything is the same.
Picture TraceProfile() {
    return Sprite(32, [](float, float y) {
        // The weights add up to 1, so no limit is needed here, unlike in Halo.
        const float light = (0.55f * Bell(y, 0.16f) + 0.45f * Bell(y, 0.5f)) * Ramp(1, 0.7f, std::abs(y));
        return Lit(Mix({0.25f, 0.5f, 1}, {0.85f, 0.95f, 1}, Bell(y, 0.2f)), light);
    });
}

// Smooth, so that many in a row are one stream.
Picture TracePoint() {
    return Sprite(32, [](float x, float y) {
        // One wide bell without a sharp core: a core would show as a row of beads where points
        // overlap.
        const float r = std::hypot(x, y), light = Bell(r, 0.6f) * Ramp(1, 0.6f, r);
        return Lit(Mix({0.22f, 0.45f, 1}, {0.6f, 0.8f, 1}, light), light);
    });
}

Picture SmokeRibbon() {
    Noise noise(4, 61);
    return Sprite(64, [&](float x, float y) {
        // Noise moves the edge by up to 0.35 either way. The second Ramp knows nothing of it and
        // closes the ribbon before the border of the picture.
        const float thick =
            Ramp(1, 0.15f, std::abs(y) + (noise(x, y) - 0.5f) * 0.7f) * Ramp(1, 0.8f, std::abs(y));
        return Grey(0.5f + 0.4f * noise(x, y), thick);
    });
}

// ---- Shots. Along them from left to right, the head on the right.

// One ripple of many.
Picture Beam(const Colour& colour) {
    return Sprite(32, [&](float x, float y) {
        // One whole wave over the picture, 1 in the middle and 0.7 at both ends, so that one
        // ripple joins the next without a seam.
        const float ripple = 0.85f + 0.15f * std::cos(3.1415927f * x);
        const float light =
            ripple * (0.7f * Bell(y, 0.14f) + 0.4f * Bell(y, 0.45f)) * Ramp(1, 0.7f, std::abs(y));
        return Lit(Mix(colour, {1, 1, 1}, Bell(y, 0.12f)), std::min(1.0f, light));
    });
}

// What leaves a barrel, which is on the left.
Picture Blast(std::uint32_t seed, const Colour& colour, float ragged) {
    Noise noise(4, seed);
    return Sprite(64, [&](float x, float y) {
        // The cone opens from 0.15 at the barrel to 0.9 at its far end.
        const float along = (x + 1) / 2, width = 0.15f + 0.75f * std::sqrt(along);
        // At a raggedness of 0.3 noise moves the edge by up to 0.15, at 1.2 by up to 0.6, which
        // tears the blast into pieces.
        const float edge = std::abs(y) / width + ragged * (noise(x, y) - 0.5f);
        const float light = Ramp(1, 0.1f, edge) * Ramp(0, 0.06f, along) * std::pow(1 - along, 0.8f) *
                            Ramp(1, 0.8f, std::abs(y));
        return Lit(Mix(colour, {1, 1, 1}, Bell(y, 0.2f) * (1 - along)), light);
    });
}

Picture Bolt(const Colour& colour) {
    return Sprite(64, [&](float x, float y) {
        // It grows brighter towards the head, and the last 7 percent close it off.
        const float along = (x + 1) / 2, body = std::pow(along, 1.5f) * Ramp(1, 0.93f, along);
        const float light =
            body * (0.8f * Bell(y, 0.16f) + 0.4f * Bell(y, 0.42f)) * Ramp(1, 0.7f, std::abs(y));
        return Lit(Mix(colour, {1, 1, 1}, Bell(y, 0.13f) * along), std::min(1.0f, light));
    });
}

// ---- Fires

Picture SmokePuff(std::uint32_t seed, float light) {
    Noise shape(3, seed), detail(6, seed + 1);
    return Sprite(64, [&](float x, float y) {
        const float r = std::hypot(x, y);
        // Built like Puff, but here the thickness is in the alpha and the grey is the smoke's own
        // brightness.
        const float thick = Ramp(0, 0.9f, 1 - r + (shape(x, y) - 0.55f) * 0.7f) * Ramp(1, 0.7f, r);
        return Grey(light * (0.6f + 0.6f * detail(x, y)), thick);
    });
}

// Earth that flies: many small pieces.
Picture Clods(std::uint32_t seed) {
    Noise grains(16, seed);
    return Sprite(64, [&](float x, float y) {
        const float earth = grains(x, y);
        // Only clouds above 0.5 are earth, and at 0.62 they are already solid. So short a step
        // cuts the noise into separate pieces.
        return Colour{0.16f * earth, 0.12f * earth, 0.08f * earth,
                      Ramp(0.5f, 0.62f, earth) * Ramp(1, 0.6f, std::hypot(x, y))};
    });
}

// What leaves an emitter: each piece shows one of four pictures.
template <class Paint>
Picture FourOf(std::uint32_t seed, Paint paint) {
    constexpr int size = 64;
    Picture all(2 * size);
    for (int i = 0; i < 4; ++i) {
        // Seeds 100 apart keep the four from sharing clouds, as SmokePuff also takes the seed
        // after its own. The painter must give a picture of 64 by 64.
        Picture one = paint(seed + 100 * std::uint32_t(i));
        for (int y = 0; y < size; ++y)
            for (int x = 0; x < size; ++x)
                all.At(i % 2 * size + x, i / 2 * size + y) = one.At(x, y);
    }
    return all;
}
Picture FourPuffs(std::uint32_t seed, float light) {
    return FourOf(seed, [light](std::uint32_t each) { return SmokePuff(each, light); });
}

// White and soft.
Picture FourSteams(std::uint32_t seed) {
    return FourOf(seed, [](std::uint32_t each) {
        Picture puff = SmokePuff(each, 1);
        // The clouds of the smoke are kept but drawn together into a light grey, and half the
        // alpha makes it thin.
        for (Colour& pixel : puff.values)
            pixel = Grey(0.55f + 0.42f * pixel.r, 0.5f * pixel.a);
        return puff;
    });
}

// What burns for days on the ground: yellow where it is thick.
Picture Flames(std::uint32_t seed) {
    return FourOf(seed, [](std::uint32_t each) {
        Picture puff = SmokePuff(each, 1);
        for (Colour& pixel : puff.values) {
            // Thick and bright together make heat. At 0 the colour is a dark red, and at 1 it is a
            // yellow of 1, 0.76, 0.33. The alpha stays that of the smoke.
            const float heat = pixel.a * pixel.r;
            pixel = {0.75f + 0.25f * heat, 0.16f + 0.6f * heat, 0.03f + 0.3f * heat * heat, pixel.a};
        }
        return puff;
    });
}

Picture Spark() {
    return Sprite(32, [](float x, float y) {
        const float r = std::hypot(x, y);
        // The bell brings the colour from orange at the rim to pale yellow in the middle.
        return Lit(Mix({1, 0.5f, 0.12f}, {1, 0.95f, 0.7f}, Bell(r, 0.3f)), Bell(r, 0.35f) * Ramp(1, 0.7f, r));
    });
}

// A tongue of fire from its root below: the whole of it, and in the alpha its hot part.
Picture Tongue() {
    Noise noise(3, 71);
    return Sprite(64, [&](float x, float y) {
        // The sway grows with the height, so the root stays in its place. As x counts little in
        // the noise, the tongue bends as a whole instead of fraying.
        const float v = (y + 1) / 2, sway = (noise(x * 0.3f, y) - 0.5f) * 0.35f * v;
        // The small addition keeps the width, by which the next line divides, well above 0 at the
        // tip.
        const float width = 0.62f * std::pow(1 - v, 0.6f) * (0.4f + 0.6f * Ramp(0, 0.3f, v)) + 0.02f;
        const float body = Ramp(1, 0.1f, std::abs(x + sway) / width) * Ramp(0, 0.08f, v) * Ramp(1, 0.7f, v);
        return Grey(body, body * Ramp(0.9f, 0.1f, v));
    });
}

// From its birth on the left to its end; the alpha is how much it hides.
std::string Ages(const std::vector<Stop>& stops) {
    // A single row of 64 pixels; dividing by 63 lets the last one reach the end of the life.
    std::vector<Colour> pixels;
    for (int i = 0; i < 64; ++i)
        pixels.push_back(Along(stops, float(i) / 63));
    return TgaFile(64, 1, pixels);
}

std::string FireAges(float heat) {
    // Heat scales mostly the green, so less of it makes the fire redder and not darker. From 0.62
    // on there is only smoke, which no longer depends on it.
    return Ages({{0, {1, 0.9f * heat, 0.55f * heat, 0}},
                 {0.18f, {0.95f, 0.58f * heat, 0.16f, 0.15f}},
                 {0.42f, {0.6f, 0.2f * heat, 0.04f, 0.4f}},
                 {0.62f, {0.14f, 0.08f, 0.07f, 0.5f}},
                 {1, {0, 0, 0, 0}}});
}

// It comes out of small flames.
std::string SmokeAges() {
    // The flames take only the first 14 percent, about 9 of the 64 pixels. Then it is dark smoke
    // that hides the most, and it thins out from there.
    return Ages({{0, {1, 0.7f, 0.3f, 0.2f}},
                 {0.06f, {0.9f, 0.35f, 0.06f, 0.5f}},
                 {0.14f, {0.13f, 0.12f, 0.12f, 0.9f}},
                 {0.5f, {0.11f, 0.11f, 0.115f, 0.45f}},
                 {1, {0, 0, 0, 0}}});
}

// ---- What glows around ships and planets

// Streaks that begin below, bright, and end at different heights.
Picture Streaks() {
    Noise ends(6, 91);
    return Sprite(64, [&](float x, float y) {
        // The noise is asked with a fixed y, so a whole column has one end, between 0.35 and 0.95
        // of the height. Another fixed y below gives each column its brightness.
        const float v = (y + 1) / 2, end = 0.35f + 0.6f * ends(x, 0);
        return Grey(Ramp(end, end * 0.3f, v) * (0.7f + 0.3f * ends(x, 0.5f)) * Ramp(1, 0.9f, v), 1);
    });
}

Picture Plasma() {
    Noise flow(3, 93), fine(8, 94);
    return Sprite(128, [&](float x, float y) {
        // The weights add up to 1, so the heat stays within the stops.
        const float heat = 0.6f * flow(x, y * 0.5f) + 0.4f * fine(x, y);
        return Along({{0, {0.35f, 0.06f, 0.02f}},
                      {0.45f, {0.95f, 0.35f, 0.08f}},
                      {0.75f, {1, 0.75f, 0.35f}},
                      {1, {1, 1, 0.9f}}},
                     heat);
    });
}

// A shield where it is hit: a net of lightning, and how it fades away from there. It shines blue or green.
Picture Lightning() {
    Noise wide(5, 101), fine(12, 102);
    return Sprite(256, [&](float x, float y) {
        const float height = 0.75f * wide(x, y) + 0.25f * fine(x, y);
        // The power leaves light only where the height is near 0.5: at 0.55 it is already down to
        // 0.23. Such places form thin connected lines, like the contours on a map, and that makes
        // the net.
        return Along({{0, {0.07f, 0.02f, 0}}, {0.5f, {0.4f, 0.16f, 0.04f}}, {1, {0.8f, 0.65f, 0.5f}}},
                     std::pow(1 - std::abs(2 * height - 1), 14.0f));
    });
}

Picture ShieldFading() {
    // Full at the first row and gone from 70 percent on, with the fading in the grey and not in
    // the alpha.
    return Sprite(64, [](float, float y) { return Grey(Ramp(0.7f, 0, (y + 1) / 2), 1); });
}

// Lightning that spreads from the middle.
Picture PowerField() {
    Noise bolts(5, 95);
    return Sprite(64, [&](float x, float y) {
        // Divided by pi the angle runs from -1 to 1, the whole width of the clouds. As these go on
        // at their edges, there is no seam on the left, where the angle jumps.
        const float r = std::hypot(x, y), angle = std::atan2(y, x) / 3.14159265f;
        // The same way to thin lines as in Lightning, but with a lower power and by angle and
        // radius, so the bolts are wider and spread around the middle.
        const float bolt = std::pow(1 - std::abs(2 * bolts(angle, r * 0.6f) - 1), 4.0f);
        const float light = (0.8f * bolt + 0.35f * Bell(r, 0.35f)) * Ramp(1, 0.4f, r);
        return Lit(Mix({0.25f, 0.45f, 1}, {0.9f, 0.95f, 1}, light), std::min(1.0f, light));
    });
}

// For ships that jump: clouds, and in the alpha a ring.
Picture JumpPattern() {
    Noise clouds(5, 98);
    return Sprite(128, [&](float x, float y) {
        const float r = std::hypot(x, y), cloud = clouds(x, y);
        // The square darkens all but the thickest clouds. The ring lies at 0.72, and the alpha
        // alone has it.
        return Grey(cloud * cloud, Bell(r - 0.72f, 0.13f) * Ramp(1, 0.92f, r));
    });
}

Picture AuroraRays() {
    Noise rays(16, 97);
    // A tenth of y stretches the clouds to ten times their height, which makes upright rays of
    // them.
    return Sprite(128, [&](float x, float y) { return Grey(0.25f + 0.75f * rays(x, y * 0.1f), 1); });
}

Picture AuroraColours() {
    return Sprite(32, [](float, float y) {
        const float v = (y + 1) / 2;
        // Black at both ends, so the light has no hard edge at its foot or its top.
        return Along({{0, {0, 0, 0}},
                      {0.08f, {0.5f, 0.95f, 0.6f}},
                      {0.35f, {0.12f, 0.7f, 0.4f}},
                      {0.7f, {0.25f, 0.2f, 0.45f}},
                      {1, {0, 0, 0}}},
                     v);
    });
}

// Brightest at its foot, which is the first row.
Picture PerimeterBeam() {
    return Sprite(64, [](float x, float y) {
        // A thin bright line within a wider glow. The Ramp goes over the whole height, from 1 at y
        // = -1 to 0 at y = 1.
        const float light = (0.35f * Bell(x, 0.35f) + 0.65f * Bell(x, 0.08f)) * Ramp(1, -1, y);
        return Colour{0.25f, 0.75f, 1} * light;
    });
}

// ---- What the scanner shows

// By the height, from the deepest sea to the highest mountains.
Picture HeightColours() {
    return Sprite(256, [](float x, float) {
        // The stops at 0.49 and 0.50 are less than three of the 256 pixels apart, so the shore is
        // a sharp line in the middle of the scale.
        return Along({{0, {0.01f, 0.02f, 0.10f}},
                      {0.49f, {0.05f, 0.22f, 0.45f}},
                      {0.50f, {0.30f, 0.85f, 0.60f}},
                      {0.52f, {0.10f, 0.48f, 0.20f}},
                      {0.60f, {0.62f, 0.62f, 0.16f}},
                      {0.72f, {0.75f, 0.32f, 0.10f}},
                      {0.88f, {0.95f, 0.85f, 0.80f}},
                      {1, {1, 1, 1}}},
                     (x + 1) / 2);
    });
}

Picture ScannedRock() {
    return Sprite(64, [](float x, float) {
        // Only x counts, so all rows are alike.
        return Along({{0, {0.35f, 1, 0.75f}},
                      {0.35f, {0.05f, 0.42f, 0.36f}},
                      {0.8f, {0.30f, 0.16f, 0.05f}},
                      {1, {0.95f, 0.55f, 0.12f}}},
                     (x + 1) / 2);
    });
}

Picture ScannedHull() {
    return Sprite(64, [](float x, float y) {
        // A frame in the outer tenth towards each side, about three pixels wide. Pictures side by
        // side make a grid of it.
        const float line = std::max(Ramp(0.9f, 1, std::abs(x)), Ramp(0.9f, 1, std::abs(y)));
        return Mix({0.04f, 0.20f, 0.24f}, {0.45f, 0.95f, 1}, line);
    });
}

// ---- Water

// How it leans, as colours around the middle.
Picture Waves() {
    constexpr int size = 128;
    Heights heights = Clouds(size, 6, 101);
    // This has to come before the normals are taken: they follow from the differences in height,
    // and higher waves lean more.
    for (float& height : heights.values)
        height *= 40;
    Picture normals = NormalsOf(heights);
    return normals;
}

Picture MirroredSky() {
    Noise clouds(4, 103);
    return Sprite(64, [&](float x, float y) {
        // Only the thickest clouds show, and with at most half their colour, so that the blue
        // still comes through.
        const float v = (y + 1) / 2, cloud = Ramp(0.55f, 0.95f, clouds(x, y)) * 0.5f;
        return Mix(Mix({0.34f, 0.56f, 0.8f}, {0.1f, 0.24f, 0.55f}, std::sqrt(v)), {0.72f, 0.8f, 0.9f}, cloud);
    });
}

Picture SunGlitter() {
    // The eighth power leaves light only near the right end: in the middle it is already down to
    // 1/256.
    return Sprite(32, [](float x, float) { return Colour{1, 0.93f, 0.8f} * std::pow((x + 1) / 2, 8.0f); });
}

} // namespace

void MakeEffectTextures(const Path& game) {
    const Path resources = game / "Resources", explosions = resources / "Explosions";
    // The extension chooses the format: exactly ".bmp" gives a BMP, and anything else is written
    // as a TGA.
    const auto write = [](const Path& file, const Picture& picture) {
        WriteBytes(file, file.extension() == ".bmp" ? BmpFile(picture) : TgaFile(picture));
    };
    // The seeds are 1, 8, 15 and 22, so the four puffs differ.
    for (int i = 0; i < 4; ++i)
        write(explosions / ("puff" + std::to_string(i) + ".tga"), Puff(std::uint32_t(i * 7 + 1)));
    // ColoursOfClouds has already made the bytes of a whole file, so these go round the helper,
    // which takes pictures. The ages further down do the same.
    WriteBytes(explosions / "burning.tga", ColoursOfClouds(FireThenSmoke));
    WriteBytes(explosions / "dust.tga", ColoursOfClouds(GlowThenDust));
    write(explosions / "flash.tga", Flash());
    write(explosions / "ring.tga", Ring());
    write(explosions / "wave.tga", Bend(21, 0.55f, 0.8f));
    write(explosions / "trail.tga", SmokePuff(25, 0.16f));

    write(resources / "photon_fire.bmp", Stream(51, {0.08f, 0.2f, 0.75f}, {0.45f, 0.75f, 1}));
    write(resources / "photon_alpha.tga", FlameShape(0.8f, 0.25f));
    write(resources / "photon_plane.tga", Halo({0.3f, 0.55f, 1}, 0.14f));
    write(resources / "photon_flash.tga", Halo({0.5f, 0.7f, 1}, 0.07f, 0.2f));
    write(resources / "photon_bump.tga", BendingStream());
    write(resources / "photon_planeembm.tga", Bend(43, 0, 0.3f));
    write(resources / "photon_flashembm.tga", Bend(45, 0.5f, 0.75f));
    write(resources / "PlanetaryFire1.bmp", Stream(52, {0.6f, 0.15f, 0.03f}, {1, 0.6f, 0.2f}));
    // In greys, while its neighbour above has the colours of fire.
    write(resources / "PlanetaryFire2.tga", Stream(53, {0.5f, 0.5f, 0.5f}, {1, 1, 1}));
    write(resources / "booster_tex.bmp", Stream(54, {0.3f, 0.12f, 0.7f}, {0.75f, 0.55f, 1}));
    write(resources / "booster_fire.tga", Stream(55, {0.5f, 0.5f, 0.5f}, {1, 1, 1}));
    write(resources / "booster_alpha.tga", FlameShape(0.45f, 0.45f));
    write(resources / "Weapons" / "beam.tga", Beam({1, 0.25f, 0.15f}));
    write(resources / "Weapons" / "bolt.tga", Bolt({0.25f, 1, 0.45f}));
    write(resources / "Weapons" / "muzzle.tga", Halo({1, 0.6f, 0.35f}, 0.1f, 0.3f));
    write(resources / "Weapons" / "green_muzzle.tga", Halo({0.4f, 1, 0.55f}, 0.1f, 0.3f));
    write(resources / "Weapons" / "gun_flash.tga", Halo({1, 0.6f, 0.25f}, 0.22f, 0.5f));
    write(resources / "Weapons" / "green_flash.tga", Halo({0.3f, 1, 0.5f}, 0.22f, 0.5f));
    // Of each pair of shots the second is darker and far more ragged.
    write(resources / "Weapons" / "StarDevourerShot1.tga", Blast(81, {1, 0.35f, 0.2f}, 0.3f));
    write(resources / "Weapons" / "StarDevourerShot2.tga", Blast(82, {0.7f, 0.1f, 0.25f}, 1));
    write(resources / "Weapons" / "MainCalliberShot1.tga", Blast(83, {1, 0.6f, 0.25f}, 0.4f));
    write(resources / "Weapons" / "MainCalliberShot2.tga", Blast(84, {0.5f, 0.22f, 0.1f}, 1.2f));
    write(resources / "trace.tga", TraceProfile());
    write(resources / "trace_point.tga", TracePoint());
    write(resources / "rocket_trace.tga", SmokeRibbon());

    write(resources / "geyser00.tga", FourSteams(61));
    write(resources / "geyser01.tga", FourSteams(62));
    write(resources / "hull_smoke.tga", FourPuffs(61, 0.62f));
    write(resources / "geoscale.bmp", HeightColours());
    write(resources / "scanned_rock.tga", ScannedRock());
    write(resources / "cpTexture.tga", ScannedHull());
    write(resources / "land_smoke.tga", FourPuffs(63, 0.2f));
    write(resources / "wreck_fire.tga", Flames(64));
    // Clods takes nothing but a seed, so it can be handed over as it is.
    write(resources / "land_explosion.tga", FourOf(67, Clods));
    write(resources / "domnaDust.tga", FourPuffs(65, 0.45f));
    // Both folders get the same picture.
    for (const char* gate : {"Gate", "portal"})
        write(game / "Models" / gate / "embm.tga", SwirlingAir());

    const Path glows = game / "Models" / "AtmoFire";
    write(glows / "aurorav.tga", Streaks());
    write(glows / "flashes.tga", Plasma());
    write(glows / "power_field.tga", PowerField());
    write(glows / "lightning.tga", Lightning());
    write(glows / "shield.tga", ShieldFading());
    write(resources / "Perimeter_Light.tga", PerimeterBeam());
    write(resources / "xpass.tga", JumpPattern());
    write(resources / "aurora_rays.tga", AuroraRays());
    write(resources / "aurora_colours.tga", AuroraColours());

    write(resources / "water_waves.tga", Waves());
    write(resources / "water_sky.tga", MirroredSky());
    write(resources / "water_sun.tga", SunGlitter());

    // Of fires, hits and torches, and of the dust that shows how fast one flies.
    for (const char* name : {"iskra.tga", "sparks.tga", "welding.tga", "spaceParticle.tga"})
        write(resources / name, Spark());
    write(resources / "smoke.tga", SmokePuff(75, 0.22f));
    write(resources / "shipFire.tga", SmokePuff(79, 1));
    write(resources / "explosion.tga", Spark());
    write(resources / "smokeRoom.tga", SmokePuff(77, 0.3f));
    write(resources / "fire.tga", Stream(72, {0.75f, 0.16f, 0.02f}, {1, 0.62f, 0.16f}));
    write(resources / "fire2.tga", Stream(73, {0.35f, 0.35f, 0.35f}, {1, 1, 1}));
    write(resources / "fire-alpha.tga", Tongue());
    // The puff holds only how thick the fire is; its colours over time are in the file written
    // next. The cruiser has the same pair with less heat, which makes its fire redder.
    write(resources / "flame_ship.tga", Puff(81));
    WriteBytes(resources / "flame_ship_color.tga", FireAges(1));
    WriteBytes(resources / "smoke_ages.tga", SmokeAges());
    write(resources / "flame_cruiser.tga", Puff(83));
    WriteBytes(resources / "flame_cruiser_color.tga", FireAges(0.85f));
}
