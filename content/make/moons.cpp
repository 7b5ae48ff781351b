#include "content/make/globe_maps.h"
#include "content/make/noise.h"
#include "content/make/steps.h"

#include <numeric>
#include <random>

// Pebble, a moon. Two pictures hold the slopes of its ground: a map, whose alpha is how bright it is, and
// craters that are repeated finer and finer, whose alpha is their height.

namespace {

// What was dug out lies round a crater; its floor is flat.
float CraterShape(float distance) { // in radii of it, from 0 to 1.8
    return distance < 1 ? 0.32f * std::pow(distance, 6.0f) - 0.2f
                        : 0.12f * std::pow((1.8f - distance) / 0.8f, 3.0f);
}
constexpr float CraterReach = 1.8f;

// Towards the poles the map is stretched: there a crater is narrow in it.
void Dig(Heights& heights, float x, float y, float radius, float narrow = 1) {
    const int reach = static_cast<int>(radius * CraterReach) + 1,
              wide = std::min(static_cast<int>(radius * CraterReach / narrow) + 1, heights.size / 2 - 1);
    const int column = static_cast<int>(x), row = static_cast<int>(y);
    const float level = heights.At(column, row);
    for (int dy = -reach; dy <= reach; ++dy)
        for (int dx = -wide; dx <= wide; ++dx) {
            const float distance =
                std::hypot(static_cast<float>(dx) * narrow, static_cast<float>(dy)) / radius;
            if (distance >= CraterReach)
                continue;
            float& height = heights.At(column + dx, row + dy);
            height =
                std::lerp(height, level, 0.9f * Ramp(1, 0.7f, distance)) + radius * CraterShape(distance);
        }
}

class Chances {
public:
    explicit Chances(std::uint32_t seed)
        : random(seed) {}
    float operator()() { return static_cast<float>(random() >> 8) / float(1 << 24); }

private:
    std::mt19937 random;
};

// Large ones first: the small ones lie in them.
template <class Size>
std::vector<float> ChooseSizes(std::size_t count, Size size) {
    std::vector<float> sizes(count);
    for (float& radius : sizes)
        radius = size();
    std::sort(sizes.rbegin(), sizes.rend());
    return sizes;
}

std::pair<float, float> FindRange(const Heights& heights) {
    const auto [low, high] = std::minmax_element(heights.values.begin(), heights.values.end());
    return {*low, *high};
}

constexpr float pi = std::numbers::pi_v<float>;

// How much a row of the map is stretched: so many of its pixels are as wide as one is high.
float StretchOf(int size, int y) {
    return std::min(1 / std::cos(((static_cast<float>(y) + 0.5f) / static_cast<float>(size) - 0.5f) * pi),
                    static_cast<float>(size));
}

// From 0 at the poles to 1: round them everything is the same, for there a map shows nothing but rays.
float FarFromPoles(int size, int x, int y) {
    const float distance = static_cast<float>(std::min(y, size - 1 - y)) / static_cast<float>(size);
    return Ramp(0.03f, 0.08f, distance + 0.025f * Roughness(SpotOf(size, x, y).place * 5, 5));
}

// Nothing is finer across than it is upwards.
void SmoothStretchedRows(Heights& heights) {
    Heights sharp = heights;
    for (int y = 0; y < heights.size; ++y) {
        const int reach = static_cast<int>(StretchOf(heights.size, y) - 0.5f);
        for (int x = 0; x < heights.size; ++x) {
            float sum = 0;
            for (int i = -reach; i <= reach; ++i)
                sum += sharp.At(x + i, y);
            heights.At(x, y) = sum / static_cast<float>(2 * reach + 1);
        }
    }
}

void FlattenPoles(Heights& heights) {
    const float sum = std::accumulate(heights.values.begin(), heights.values.end(), 0.0f),
                level = sum / static_cast<float>(heights.values.size());
    for (int y = 0; y < heights.size; ++y)
        for (int x = 0; x < heights.size; ++x)
            heights.At(x, y) = std::lerp(level, heights.At(x, y), FarFromPoles(heights.size, x, y));
}

// To neighbours that are as far away across as upwards.
Picture SlopesOf(Heights& heights) {
    Picture slopes(heights.size);
    for (int y = 0; y < heights.size; ++y) {
        const int below = std::max(y - 1, 0), above = std::min(y + 1, heights.size - 1),
                  aside = static_cast<int>(std::lround(StretchOf(heights.size, y)));
        for (int x = 0; x < heights.size; ++x) {
            const float dx = (heights.At(x - aside, y) - heights.At(x + aside, y)) / 2,
                        dy = (heights.At(x, below) - heights.At(x, above)) / 2,
                        half = 0.5f / std::sqrt(dx * dx + dy * dy + 1);
            slopes.At(x, y) = {0.5f + dx * half, 0.5f + dy * half, 0.5f + half};
        }
    }
    return slopes;
}

void MakeMap(const Path& folder) {
    constexpr int size = 512;
    Heights heights(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            heights.At(x, y) = 6 * Roughness(SpotOf(size, x, y).place * 2.1f, 8);
    Chances chance(5);
    for (const float radius : ChooseSizes(1100, [&] { return 1.3f + 30 * std::pow(chance(), 11.0f); })) {
        const float x = chance() * size, sine = 2 * chance() - 1;
        // None lies over the edge of the map.
        const float y = std::clamp((std::asin(sine) / pi + 0.5f) * size, radius * 2, size - 1 - radius * 2);
        Dig(heights, x, y, radius, std::max(std::cos((y / size - 0.5f) * pi), 0.14f));
    }

    SmoothStretchedRows(heights);
    SmoothStretchedRows(heights);
    FlattenPoles(heights);
    Picture globe = SlopesOf(heights), info(size);
    const auto [low, high] = FindRange(heights);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const Spot spot = SpotOf(size, x, y);
            const float seas = Ramp(-0.1f, 0.35f, Noise(spot.place * 1.2f + N5mVector{8, 1, 1}));
            globe.At(x, y).a = std::lerp(0.55f, 0.62f - 0.24f * seas + 0.1f * Roughness(spot.place * 5, 5),
                                         FarFromPoles(size, x, y));
            info.At(x, y) = HeightColour((heights.At(x, y) - low) / (high - low), 0);
        }
    WriteBytes(folder / "globe.tga", TgaFile(globe));
    WriteBytes(folder / "GlobalInfoMap.tga", TgaFile(info));
}

// The smaller, the more of them.
void MakeCraters(const Path& folder) {
    constexpr int size = 512;
    Heights heights = Clouds(size, 7, 64);
    for (float& height : heights.values)
        height *= 9;
    Chances chance(9);
    for (const float radius :
         ChooseSizes(2400, [&] { return std::min(1.7f / std::sqrt(chance() + 0.001f), 36.0f); }))
        Dig(heights, chance() * size, chance() * size, radius);
    Picture picture = NormalsOf(heights);
    const auto [low, high] = FindRange(heights);
    for (std::size_t i = 0; i < picture.values.size(); ++i)
        picture.values[i].a = (heights.values[i] - low) / (high - low);
    WriteBytes(folder / "craters.tga", TgaFile(picture));
}

} // namespace

void MakeMoons(const Path& game) {
    const Path pebble = game / "Universe" / "Alba" / "Pebble";
    MakeMap(pebble);
    MakeCraters(pebble);
}
