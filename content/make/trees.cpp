#include "content/make/noise.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>
#include <random>

// Eight trees in two rows, the first row at their feet: firs and pines below, others above.

namespace {

constexpr int Size = 512, Width = Size / 4, Height = Size / 2;
constexpr float Half = 0.32f; // of a picture's width, in heights of a tree

struct Kind {
    Colour leaves, bark;
    float low, high, reach; // of the crown
    float trunk;            // half of its width
    int tiers;              // of a fir's branches, 0 for a round crown
};
constexpr Kind kinds[] = {{{0.074f, 0.138f, 0.080f}, {0.15f, 0.11f, 0.08f}, 0.06f, 1.00f, 0.22f, 0.016f, 17},
                          {{0.098f, 0.152f, 0.074f}, {0.18f, 0.13f, 0.09f}, 0.12f, 0.98f, 0.16f, 0.014f, 20},
                          {{0.064f, 0.124f, 0.088f}, {0.15f, 0.11f, 0.08f}, 0.04f, 0.97f, 0.27f, 0.018f, 14},
                          {{0.108f, 0.148f, 0.068f}, {0.28f, 0.16f, 0.09f}, 0.52f, 0.98f, 0.22f, 0.018f, 0},
                          {{0.118f, 0.186f, 0.062f}, {0.14f, 0.11f, 0.08f}, 0.20f, 0.98f, 0.29f, 0.026f, 0},
                          {{0.156f, 0.208f, 0.070f}, {0.46f, 0.45f, 0.41f}, 0.28f, 0.99f, 0.17f, 0.012f, 0},
                          {{0.092f, 0.156f, 0.052f}, {0.13f, 0.11f, 0.09f}, 0.12f, 0.90f, 0.30f, 0.032f, 0},
                          {{0.160f, 0.196f, 0.066f}, {0.16f, 0.12f, 0.08f}, 0.05f, 0.72f, 0.27f, 0.020f, 0}};

struct Clump {
    float x, y, radius, light;
};

std::vector<Clump> Grow(const Kind& kind, std::uint32_t seed) {
    std::mt19937 random(seed);
    const auto chance = [&] { return static_cast<float>(random() >> 8) / float(1 << 24); };
    std::vector<Clump> clumps;
    for (int tier = 0; tier < kind.tiers; ++tier) {
        const float up = static_cast<float>(tier) / static_cast<float>(kind.tiers - 1),
                    reach = kind.reach * std::pow(1 - up, 0.85f) * (0.8f + 0.35f * chance());
        const int count = 2 + static_cast<int>(reach * 70);
        for (int i = 0; i < count; ++i) {
            const float aside = 2 * (static_cast<float>(i) + chance()) / static_cast<float>(count) - 1;
            const float hangs = 0.05f * std::abs(aside) * (1 - up);
            clumps.push_back({aside * reach, std::lerp(kind.low + 0.03f, kind.high - 0.02f, up) - hangs,
                              0.022f + 0.020f * (1 - up), 0.62f + 0.3f * up + 0.25f * chance()});
        }
    }
    const float middle = (kind.low + kind.high) / 2, tall = (kind.high - kind.low) / 2;
    for (int i = 0; kind.tiers == 0 && i < 70; ++i) {
        const float angle = 6.2832f * chance(), away = std::sqrt(chance()) * (0.72f + 0.2f * chance()),
                    up = std::sin(angle) * away;
        clumps.push_back({std::cos(angle) * away * kind.reach, middle + up * tall,
                          (0.035f + 0.03f * chance()) * (kind.reach + tall) / 0.6f,
                          0.72f + 0.3f * up + 0.25f * chance()});
    }
    // Higher ones lie over those below.
    std::stable_sort(clumps.begin(), clumps.end(),
                     [](const Clump& a, const Clump& b) { return a.y - a.radius < b.y - b.radius; });
    return clumps;
}

Colour TreeAt(const Kind& kind, const std::vector<Clump>& clumps, float x, float y) {
    Colour colour{kind.leaves.r, kind.leaves.g, kind.leaves.b, 0};
    const float top = kind.tiers ? kind.high : (kind.low + kind.high) / 2;
    if (std::abs(x) < kind.trunk * (1.2f - y) && y < top) {
        const Colour bark = kind.bark * (0.8f + 0.3f * Noise({x * 90, y * 40, 1}));
        colour = {bark.r, bark.g, bark.b, 1};
    }
    const float ragged = 0.35f * Noise({x * 70, y * 70, 3}) + 0.25f * Noise({x * 150, y * 150, 5});
    for (const Clump& clump : clumps) {
        const float aside = (x - clump.x) / clump.radius, up = (y - clump.y) / clump.radius;
        const float away = aside * aside + up * up;
        if (away > 1 + ragged)
            continue;
        const float front = std::sqrt(std::max(1 - away, 0.0f));
        const float light = clump.light * (0.72f + 0.5f * (0.8f * up - 0.3f * aside + 0.5f * front)) +
                            0.3f * Noise({x * 220, y * 220, 7});
        const Colour leaves = kind.leaves * std::max(light, 0.2f);
        colour = {leaves.r, leaves.g, leaves.b, 1};
    }
    return colour;
}

} // namespace

void MakeTrees(const Path& game) {
    Picture picture(Size);
    for (int i = 0; i < 8; ++i) {
        const std::vector<Clump> clumps = Grow(kinds[i], static_cast<std::uint32_t>(40 + i));
        for (int y = 0; y < Height; ++y)
            for (int x = 0; x < Width; ++x)
                picture.At(i % 4 * Width + x, i / 4 * Height + y) =
                    TreeAt(kinds[i], clumps, ((static_cast<float>(x) + 0.5f) / Width * 2 - 1) * Half,
                           (static_cast<float>(y) + 0.5f) / Height);
    }
    WriteBytes(game / "Universe" / "Alba" / "Terna" / "trees.tga", TgaFile(picture));
}
