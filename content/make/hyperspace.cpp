/*
 * Makes what is seen and heard during a jump: a model of a tube with its wall picture, three more
 * pictures and a sound that loops. MakeHyperspace calls one function for each of them and writes
 * the results. The pictures go through Paint256, which asks a function for the colour of each
 * pixel; Walls, Drift and Flash take their pattern from Streaks. Wall picture and tube belong
 * together, since the tube repeats the picture along its length and round it.
 */
#include "content/make/models.h"
#include "content/make/pictures.h"
#include "content/make/steps.h"
#include "content/make/synth.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// What lies between two stars: a tunnel of light.

namespace {

// 0 to 1, by a place in a picture that goes on at its edges. Drawn out along x.
class Streaks {
public:
    explicit Streaks(std::uint32_t seed)
        : clouds(Clouds(size, 4, seed)) {}
    // Multiplying y squeezes the pattern across, which leaves it long along x. y * longer runs far
    // past 255, so this rests on the clouds wrapping round; a whole factor keeps the edges joined,
    // as 256 * 3 is again a multiple of 256. The rest raises the contrast about 0.5: 0.7 becomes
    // 0.88, and 0.2 falls below zero and is cut to 0.
    float At(int x, int y, int longer) {
        return std::clamp((clouds.At(x, y * longer) - 0.5f) * 1.9f + 0.5f, 0.0f, 1.0f);
    }
    // Flash and Whirl divide by 128, half of this, and must follow if it changes.
    static constexpr int size = 256;

private:
    Heights clouds;
};

template <class Paint>
std::string Paint256(Paint paint) {
    Picture picture(Streaks::size);
    for (int y = 0; y < picture.size; ++y)
        for (int x = 0; x < picture.size; ++x)
            picture.At(x, y) = paint(x, y);
    return TgaFile(picture);
}

std::string Walls() {
    Streaks broad(201), fine(202), tint(203);
    return Paint256([&](int x, int y) {
        // The fifth power leaves thin bright threads: 0.9 still gives 0.59, but 0.5 only 0.03.
        const float flow = broad.At(x, y, 3), thread = std::pow(fine.At(x, y, 8), 5.0f);
        const Colour deep = Mix({0.02f, 0.05f, 0.22f}, {0.13f, 0.03f, 0.26f}, tint.At(x, y, 1));
        const Colour lit = Mix(deep, {0.1f, 0.42f, 0.8f}, flow * flow);
        return Mix(lit, {0.85f, 0.95f, 1}, std::min(thread * 1.1f, 1.0f));
    });
}

std::string Drift() {
    Streaks broad(205), fine(206);
    return Paint256([&](int x, int y) {
        // The fine streaks never darken the broad ones below 0.4 of their light. At its brightest
        // the picture reaches 0.6 of the colour below, (0.18, 0.2, 0.36).
        const float light = std::pow(broad.At(x, y, 2), 3.0f) * (0.4f + 0.6f * fine.At(x, y, 3));
        return Colour{0.3f, 0.34f, 0.6f} * (0.6f * light);
    });
}

std::string Flash() {
    Streaks rays(207);
    return Paint256([&](int x, int y) {
        const float u = (float(x) + 0.5f) / 128 - 1, v = (float(y) + 0.5f) / 128 - 1, r = std::hypot(u, v);
        // Once round the middle is 0 to 1. It jumps at the left side, where the rays still join
        // because row 255 of the streaks goes on at row 0.
        const float angle = std::atan2(v, u) / (2 * std::numbers::pi_v<float>)+0.5f;
        const float ray = std::pow(rays.At(20, int(angle * 255.9f), 1), 2.0f);
        // The last factor fades from r = 0.75 to nothing at r = 1, so the corners are black and no
        // square edge shows.
        const float light =
            (std::exp(-r * r * 14) + 0.75f * ray * std::exp(-r * 2.4f)) * std::clamp((1 - r) * 4, 0.0f, 1.0f);
        return Mix({0.35f, 0.6f, 1}, {1, 1, 1}, std::min(light, 1.0f)) * std::min(light, 1.0f);
    });
}

// How far the picture moves: round and round, less towards the edges.
std::string Whirl() {
    return Paint256([](int x, int y) {
        const float u = (float(x) + 0.5f) / 128 - 1, v = (float(y) + 0.5f) / 128 - 1;
        // Is 1 in the middle and 0 from r = 1 outwards. Red and green are scaled by it whole, so
        // they are about 0.5 in the middle and 0 in the corners.
        const float strength = std::clamp(1 - std::hypot(u, v), 0.0f, 1.0f);
        return Colour{strength * (0.5f + 0.5f * u), strength * (0.5f + 0.5f * v), 1};
    });
}

// Seen from inside, along z; it closes where the light is. The first texture coordinate runs along it.
Shape Tube() {
    // The length of 17.5 is 7 tiles of 2.5, and each step is 0.625 long.
    constexpr int sides = 32, steps = 28;
    constexpr float from = -3, to = 14.5f, tile = 2.5f, radius = 0.55f;
    const auto corner = [&](int step, int side) {
        const float part = static_cast<float>(step) / steps, z = from + (to - from) * part;
        const float angle = 2 * std::numbers::pi_v<float> * static_cast<float>(side) / sides;
        // Narrows over the last 1.5 before the end: 0.55 at z = 13, about 0.46 at 13.25, and 0 at
        // 14.5.
        const float wide = radius * std::min(1.0f, (to - z) / 1.5f);
        return Corner{{wide * std::cos(angle), wide * std::sin(angle), z},
                      z / tile,
                      2 * static_cast<float>(side) / sides};
    };
    Shape tube;
    for (int step = 0; step < steps; ++step)
        for (int side = 0; side < sides; ++side) {
            const Corner a = corner(step, side), b = corner(step, side + 1), c = corner(step + 1, side + 1),
                         d = corner(step + 1, side);
            tube.triangles.push_back({a, b, c});
            // In the last step c and d both lie on the axis, so this triangle would have no area.
            if (step + 1 < steps)
                tube.triangles.push_back({a, c, d});
        }
    return tube;
}

// It swells and falls in whole waves, so it goes on at its end.
Sound Rush() {
    // Each frequency below must make a whole number of waves in this time, or the loop clicks:
    // 61.5 * 6 = 369, and the slow swell of 1/3 makes 2.
    constexpr float length = 6;
    Sound sound(length, true);
    std::vector<float> hum(static_cast<std::size_t>(length) * SampleRate);
    for (std::size_t i = 0; i < hum.size(); ++i) {
        const float time = static_cast<float>(i) / SampleRate;
        const auto wave = [time](float hertz) {
            // Only the broken part of the turns goes into the sine, which keeps float precision
            // late in the sound.
            return std::sin(2 * std::numbers::pi_v<float> * std::fmod(hertz * time, 1.0f));
        };
        hum[i] = 0.8f * wave(41) + 0.5f * wave(61.5f) * (0.7f + 0.3f * wave(1.0f / 3)) +
                 0.25f * wave(123) * (0.5f + 0.5f * wave(0.5f));
    }
    sound.Add(0, 0, hum);
    sound.Blow(300, 1000, 0.9f);
    sound.SetPeak(0.6f);
    return sound;
}

} // namespace

void MakeHyperspace(const Path& game) {
    const Path folder = game / "Models" / "HyperJump";
    const Surface walls{"DEFAULT", {"hyperspace.tga"}, 180};
    WriteBytes(game / "Models" / "Textures" / "hyperspace.tga", Walls());
    WriteBytes(folder / "tunnel.n5t",
               WriteParts({{"Cylinder02_OBJT", {{walls, Tube()}}, {}, Box(1, 1, 1, 1), {}}}));
    WriteBytes(folder / "cloud_02.tga", Drift());
    WriteBytes(folder / "flash.tga", Flash());
    WriteBytes(folder / "whirl.tga", Whirl());
    WriteBytes(game / "Sound" / "FX" / "hyperspace.ogg", Rush().OggFile(0.25f));
}
