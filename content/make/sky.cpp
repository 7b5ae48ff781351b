/*
 * Paints each sky of the table as one picture per side, then single stars, the sun's disc and two
 * atlases, one of reflections and one of points of light. A pixel on a side becomes a direction,
 * and its gas depends on that direction and the look alone, so neighbouring sides agree where they
 * meet. The round lights are functions of x and y from -1 to 1, which Round samples and Place
 * copies into an atlas. Stars are drawn from fixed seeds, so the order of the draws is part of the
 * picture.
 */
#include "content/make/noise.h"
#include "content/make/painter.h"
#include "content/make/steps.h"
#include "universe/sky_cube.h"

#include <algorithm>
#include <cmath>
#include <random>

// The skies, each with a band of gas and dust from side to side, and what the sun and lamps look like.

namespace {

constexpr int sideSize = 512;

// Keeps the upper 24 bits, which a float holds exactly, so the result is at least 0 and always
// below 1.
float Chance(std::mt19937& random) { return static_cast<float>(random() >> 8) / float(1 << 24); }

Colour Add(const Colour& a, const Colour& b) { return {a.r + b.r, a.g + b.g, a.b + b.b, a.a}; }

struct SkyLook {
    const char* name;
    N5mVector pole, heart;     // the band lies across the first; one part of it shines more than the rest
    Colour cool, deep, bright; // its gas, and that of the heart
    float width;               // of the band, times that of Alba
    // Seeds the far stars, with the side's number added: side 3 of alba gets 43. Keep the values
    // of two skies further apart than the number of sides, or two sides would draw the same
    // sequence.
    unsigned stars;
};
constexpr SkyLook Skies[] = {
    {"alba",
     {0.36f, 0.83f, -0.42f},
     {0.66f, 0.12f, 0.74f},
     {0.10f, 0.20f, 0.34f},
     {0.25f, 0.13f, 0.31f},
     {0.50f, 0.36f, 0.22f},
     1,
     40},
    // Where stars are old: rust and green.
    {"ember",
     {-0.70f, 0.42f, 0.58f},
     {0.12f, -0.74f, 0.66f},
     {0.30f, 0.10f, 0.07f},
     {0.08f, 0.22f, 0.19f},
     {0.62f, 0.30f, 0.12f},
     1.6f,
     60},
};

// How near a direction lies to the band's middle, from 0 to 1.
float Band(const SkyLook& look, const N5mVector& way) {
    // The dot product is 0 on the plane across the pole, and the noise bends that line. With width
    // 1 a value of 0.25 gives exp(-0.69), about 0.5; at width 1.6 it takes 0.4 to fall as far.
    const float across = (way.DotWith(look.pole) + 0.12f * Noise(way * 1.7f)) / look.width;
    return std::exp(-across * across * 11);
}

Colour Gas(const SkyLook& look, const N5mVector& way) {
    const float band = Band(look, way);
    // Shifting the place by noise before Roughness reads it curls the clouds. The fixed offsets
    // here and below make the noises read different regions, so they do not rise and fall
    // together.
    const N5mVector bent =
        way * 2.1f + N5mVector{Noise(way * 1.9f), Noise(way * 2.3f + N5mVector{9, 0, 0}), 0} * 0.7f;
    const float cloud = Ramp(-0.75f, 0.85f, Roughness(bent, 7)),
                dust = Ramp(-0.05f, 0.5f, Roughness(bent * 1.6f + N5mVector{3, 8, 1}, 7)),
                tint = Ramp(-0.45f, 0.45f, Noise(way * 1.3f + N5mVector{4, 4, 4}));
    const float heart = std::exp(-4 * (1 - way.DotWith(look.heart)));
    const float light = (0.10f + band) * cloud * std::sqrt(cloud);
    Colour gas = Mix(look.cool, look.deep, tint) * (light * 1.15f);
    gas = Add(gas, look.bright * (heart * band * (0.1f + cloud) * 0.62f));
    // Dust comes after both gases, so it darkens the heart as well. It takes at most 88 percent,
    // and nothing where the band is below 0.05.
    gas = gas * (1 - 0.88f * dust * Ramp(0.05f, 0.6f, band));
    return {gas.r + 0.006f, gas.g + 0.009f, gas.b + 0.018f, 1};
}

Picture PaintSide(const SkyLook& look, int side) {
    Picture picture(sideSize);
    const auto way = [&](int x, int y) {
        N5mVector direction = SkyPoint(side, (static_cast<float>(x) + 0.5f) / sideSize,
                                       (static_cast<float>(y) + 0.5f) / sideSize);
        return NormalizeFloatVector(direction, direction);
    };
    for (int y = 0; y < sideSize; ++y)
        for (int x = 0; x < sideSize; ++x)
            picture.At(x, y) = Gas(look, way(x, y));
    // Far stars: more of them in the band.
    std::mt19937 random(static_cast<unsigned>(side) + look.stars);
    for (int i = 0; i < 9000; ++i) {
        const int x = static_cast<int>(random() % sideSize), y = static_cast<int>(random() % sideSize);
        // Far from the band about 8 tries in 100 leave a star; at its middle the sum is 1.08, so
        // each try does.
        if (Chance(random) > 0.08f + Band(look, way(x, y)))
            continue;
        const float light = 0.015f + 0.10f * std::pow(Chance(random), 4.0f);
        picture.At(x, y) = Add(picture.At(x, y), Colour{0.9f, 0.95f, 1} * light);
    }
    return picture;
}

// Single stars, sharper than the sides can show them. The picture is repeated all over the sky.
Picture PaintStars() {
    Picture picture(sideSize);
    picture.values.assign(picture.values.size(), Colour{0, 0, 0, 1});
    std::mt19937 random(71);
    Heights crowds = Clouds(sideSize, 5, 72);
    for (int i = 0; i < 1500; ++i) {
        const int x = static_cast<int>(random() % sideSize), y = static_cast<int>(random() % sideSize);
        if (Chance(random) > Ramp(0.3f, 0.75f, crowds.At(x, y)))
            continue;
        const float light = 0.1f + 0.9f * std::pow(Chance(random), 7.0f);
        const Colour colour = Mix({1, 0.8f, 0.62f}, {0.68f, 0.82f, 1}, std::sqrt(Chance(random)));
        picture.At(x, y) = Add(picture.At(x, y), colour * light);
        // Passed by draws above about 0.85, so roughly one star in seven gets arms. For a star on
        // the border the arms ask At for -1 or 512, so At has to take those.
        if (light > 0.4f)
            for (const auto& [dx, dy] : {std::pair{1, 0}, {-1, 0}, {0, 1}, {0, -1}})
                picture.At(x + dx, y + dy) = Add(picture.At(x + dx, y + dy), colour * (light * 0.3f));
    }
    return picture;
}

// ---- The sun and its reflections

template <class Paint>
Picture Round(int size, Paint paint) {
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            // For size 256 the middle is 127.5, so columns 0 and 255 become -1 and 1. A size of 1
            // would divide by zero.
            const float middle = static_cast<float>(size - 1) / 2;
            picture.At(x, y) =
                paint((static_cast<float>(x) - middle) / middle, (static_cast<float>(y) - middle) / middle);
        }
    return picture;
}

Colour SunDisc(float x, float y) {
    const float distance = std::hypot(x, y);
    return {1, 0.98f, 0.93f, Ramp(1, 0.6f, distance)};
}

void Place(Picture& atlas, int left, int top, const Picture& cell) {
    for (int y = 0; y < cell.size; ++y)
        for (int x = 0; x < cell.size; ++x)
            atlas.At(left + x, top + y) = cell.values[static_cast<std::size_t>(y * cell.size + x)];
}

// Fades before the edge, so that no cell shows its neighbour.
float Inside(float distance) { return Ramp(0.96f, 0.7f, distance); }

Colour Glow(float x, float y) {
    const float distance = std::hypot(x, y), angle = std::atan2(y, x);
    // Noise is read along a circle rather than by the angle itself, so the rays join without a
    // seam where atan2 jumps from pi to -pi.
    const float rays = 0.75f + 0.25f * Noise({std::cos(angle) * 9, std::sin(angle) * 9, 1});
    const float core = std::exp(-distance * distance * 220), halo = 0.8f * std::exp(-distance * 6.5f) * rays,
                wide = 0.22f * std::exp(-distance * 2.6f);
    const float edge = Inside(distance);
    return {(core + halo + wide) * edge, (core + 0.86f * halo + 0.72f * wide) * edge,
            (core + 0.62f * halo + 0.5f * wide) * edge, 1};
}

Colour Halo(float x, float y) {
    const float distance = std::hypot(x, y);
    // Each line falls to 0.37 about 0.045 away from its radius. Red lies outermost and blue
    // innermost, and all three are nearly gone at distance 1, so Inside is not needed.
    const auto line = [&](float at) { return std::exp(-std::pow((distance - at) * 22, 2.0f)) * 0.3f; };
    return {line(0.80f), line(0.76f), line(0.72f), 1};
}

Colour Ghost(float x, float y) {
    const float distance = std::hypot(x, y);
    const float light = Ramp(0.9f, 0.8f, distance) * (0.25f + 0.75f * distance * distance);
    return {0.16f * light, 0.30f * light, 0.34f * light, 1};
}

Colour Streak(float x, float y) {
    // Only x needs the fade: at y of 1 the light is already down to exp(-30).
    const float light = std::exp(-std::abs(y) * 30 - std::abs(x) * 3.4f) * Inside(std::abs(x));
    return {0.35f * light, 0.42f * light, 0.6f * light, 1};
}

Picture PaintReflections() {
    Picture atlas(512);
    Place(atlas, 0, 0, Round(256, Glow));
    Place(atlas, 256, 0, Round(256, Halo));
    Place(atlas, 0, 256, Round(128, Ghost));
    Place(atlas, 256, 256, Round(256, Streak));
    return atlas;
}

// ---- Points of light: a row of stars, then lamps

Colour Point(float x, float y, const Colour& colour, float spikes) {
    const float distance = std::hypot(x, y);
    const float cross =
        std::exp(-std::abs(x) * 42 - std::abs(y) * 4) + std::exp(-std::abs(y) * 42 - std::abs(x) * 4);
    // The core goes into all three channels alike, so each light is white in the middle and shows
    // its colour only around it.
    const float core = std::exp(-distance * distance * 60), halo = 0.4f * std::exp(-distance * 7);
    const float light = (halo + spikes * cross) * Inside(distance);
    return {core + colour.r * light, core + colour.g * light, core + colour.b * light, 1};
}

Picture PaintLights() {
    struct Kind {
        Colour colour;
        float spikes;
    };
    constexpr Kind kinds[] = {{{0.75f, 0.86f, 1}, 0.3f}, {{1, 0.82f, 0.6f}, 0.3f}, {{1, 0.5f, 0.32f}, 0.2f},
                              {{1, 0.12f, 0.08f}, 0},    {{0.15f, 1, 0.3f}, 0},    {{0.9f, 0.95f, 1}, 0},
                              {{1, 0.72f, 0.2f}, 0},     {{0.3f, 0.55f, 1}, 0}};
    Picture atlas(256);
    // Light 5 lands in column 1 of row 1, at 64, 64. The 8 must match the length of kinds.
    for (int i = 0; i < 8; ++i)
        Place(atlas, i % 4 * 64, i / 4 * 64,
              Round(64, [&](float x, float y) { return Point(x, y, kinds[i].colour, kinds[i].spikes); }));
    return atlas;
}

} // namespace

void MakeSky(const Path& game) {
    const Path sky = game / "Resources" / "DeepSpace", sun = game / "Resources" / "SunFlares";
    for (const SkyLook& look : Skies)
        for (int side = 0; side < SkySides; ++side)
            WriteBytes(sky / (look.name + std::to_string(side) + ".tga"), TgaFile(PaintSide(look, side)));
    WriteBytes(sky / "stars.tga", TgaFile(PaintStars()));
    WriteBytes(sun / "sun.tga", TgaFile(Round(128, SunDisc)));
    WriteBytes(sun / "reflections.tga", TgaFile(PaintReflections()));
    WriteBytes(sun / "lights.tga", TgaFile(PaintLights()));
}
