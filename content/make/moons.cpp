/*
 * Paints one moon's pictures and writes them as TGA files: maps of its colours and heights, two
 * more height pictures, four grounds and a pole's frost. Height fields start as noise, are dug
 * with craters or strewn with stones, and become colours only at the end. Craters of chosen sizes
 * go from large to small, since each levels the ground it covers. The map is stretched towards its
 * poles, so there craters are dug wider, rows are smoothed and the ground is made even, in this
 * order. Fixed seeds make each run repeat the last.
 */
#include "content/make/globe_maps.h"
#include "content/make/noise.h"
#include "content/make/steps.h"

#include <numeric>
#include <random>

// Pebble, a moon: the heights and the colours of its land, craters and stones that are repeated finer and
// finer, and four kinds of ground.

namespace {

// What was dug out lies round a crater; its floor is flat.
float CraterShape(float distance) { // in radii of it, from 0 to 1.8
    // The middle lies at -0.2 radii, and the sixth power keeps the floor level almost to the wall.
    // Both halves give 0.32 - 0.2 = 0.12 at the rim, and the outer slope ends at 0, so there is no
    // step. Beyond 1.8 it would sink below zero, hence the same number in CraterReach.
    return distance < 1 ? 0.32f * std::pow(distance, 6.0f) - 0.2f
                        : 0.12f * std::pow((1.8f - distance) / 0.8f, 3.0f);
}
constexpr float CraterReach = 1.8f;

// Towards the poles the map is stretched: there a crater is narrow in it.
void Dig(Heights& heights, float x, float y, float radius, float narrow = 1) {
    // Radius 11 reaches 20 rows, and with narrow 0.5 it takes 40 columns. The limit allows 2 * 255
    // + 1 = 511 columns on a map of 512, so a crater can't go right round it and dig a column
    // twice.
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
            // Within 0.7 radii nine tenths of the old relief vanish, at the rim none, so older
            // ground runs on outside. The level was read before the loop, for the middle itself
            // changes on the way.
            height =
                std::lerp(height, level, 0.9f * Ramp(1, 0.7f, distance)) + radius * CraterShape(distance);
        }
}

class Chances {
public:
    explicit Chances(std::uint32_t seed)
        : random(seed) {}
    // The upper 24 bits fit a float exactly, so the result runs from 0 to just below 1 and is
    // never rounded up to it.
    float operator()() { return static_cast<float>(random() >> 8) / float(1 << 24); }

private:
    std::mt19937 random;
};

// Large ones first: the small ones lie in them.
template <class Size>
std::vector<float> ChooseSizes(std::size_t count, Size size) {
    // All sizes are drawn before the caller draws the first place, so another count also moves the
    // craters.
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
    // The middle of the row is taken, so the cosine isn't zero even in the first one: of 512 rows
    // it is stretched about 326 times, those at the equator hardly at all.
    return std::min(1 / std::cos(((static_cast<float>(y) + 0.5f) / static_cast<float>(size) - 0.5f) * pi),
                    static_cast<float>(size));
}

// From 0 at the poles to 1: round them everything is the same, for there a map shows nothing but rays.
float FarFromPoles(int size, int x, int y) {
    // Of 512 rows, the change runs from about the 15th to the 41st from either pole. Roughness
    // frays this border, or it would show as a ring.
    const float distance = static_cast<float>(std::min(y, size - 1 - y)) / static_cast<float>(size);
    return Ramp(0.03f, 0.08f, distance + 0.025f * Roughness(SpotOf(size, x, y).place * 5, 5));
}

// Nothing is finer across than it is upwards.
void SmoothStretchedRows(Heights& heights) {
    // The sums need the old heights; in the same field they would take in neighbours that are
    // already smoothed.
    Heights sharp = heights;
    for (int y = 0; y < heights.size; ++y) {
        // A stretch of 3.2 gives a reach of 2, a mean of five pixels. Below 1.5 the reach is 0 and
        // the row stays as it is.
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

// Heights of a landscape that is as deep as it would be in nature when its range is this part of its width.
constexpr float Depth = 0.055f;
// Heights count in pixels, so the range grows with the size: 0.055 * 512 = 28.16 pixels. The mean
// is put at 0.6, which leaves about 11 pixels above it and 17 below, for craters go deeper than
// their rims rise.
Picture HeightPicture(const Heights& heights) {
    const float sum = std::accumulate(heights.values.begin(), heights.values.end(), 0.0f),
                middle = sum / static_cast<float>(heights.values.size()),
                range = Depth * static_cast<float>(heights.size);
    Picture picture(heights.size);
    for (std::size_t i = 0; i < picture.values.size(); ++i)
        picture.values[i] = HeightColour(0.6f + (heights.values[i] - middle) / range);
    return picture;
}

// Young craters threw bright dust over half the moon.
struct YoungCrater {
    // MakeMap digs at these numbers as they are, and RaysAt divides them by 512, so they hold for
    // a map of that size only.
    float x, y, radius; // on a map of 512 points
};
constexpr YoungCrater YoungCraters[] = {{140, 205, 11}, {395, 300, 8}, {300, 150, 5},
                                        {60, 330, 6},   {480, 190, 4}, {232, 372, 4}};

N5mVector DirectionOf(float x, float y) { // on a map of size 1
    // The poles are on Y, and x from 0 to 1 is half a turn. The map thus covers half the globe,
    // and x + 1 is the point opposite on the same latitude.
    const float around = pi * x, up = pi * (y - 0.5f);
    return {std::cos(up) * std::cos(around), std::sin(up), std::cos(up) * std::sin(around)};
}

float RaysAt(float x, float y) {
    const N5mVector place = DirectionOf(x, y);
    float light = 0;
    for (const YoungCrater& crater : YoungCraters)
        for (const float copy : {-1.0f, 0.0f, 1.0f}) { // the other half of the globe has it, too
            const N5mVector middle = DirectionOf(crater.x / 512 + copy, crater.y / 512);
            // The crater's radius as an angle, so that distances are in radii. Rounding can bring
            // the product of two directions just above 1, where acos has no result; hence the
            // clamp.
            const float size = crater.radius / 512 * pi,
                        distance = std::acos(std::clamp(place.DotWith(middle), -1.0f, 1.0f)) / size;
            if (distance > 16)
                continue;
            N5mVector east, north;
            // This would have no direction for a crater on a pole, so none may lie there.
            N5mVector{0, 1, 0}.Cross(east, middle);
            NormalizeFloatVector(east, east);
            middle.Cross(north, east);
            const float angle = std::atan2(place.DotWith(north), place.DotWith(east));
            // Noise is read on a circle of radius 4 round the crater's own numbers, so it closes
            // where the angle jumps from pi to -pi. Distance moves it by less than 1 over all 16
            // radii: it changes quickly with the angle and slowly outwards, which makes rays.
            const N5mVector at{std::cos(angle) * 4 + crater.x, std::sin(angle) * 4 + crater.y,
                               distance * 0.06f};
            const float streaks = std::pow(std::clamp(0.5f + 0.62f * Roughness(at, 3), 0.0f, 1.0f), 3.0f);
            const float reach = 9 + 7 * Noise(at * 0.5f);
            light = std::max(light,
                             std::max(1.5f * streaks * Ramp(reach, 1, distance), Ramp(2.2f, 0.9f, distance)));
        }
    return std::min(light, 1.0f);
}

void MakeMap(const Path& folder) {
    constexpr int size = 512;
    Heights heights(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            heights.At(x, y) = 6 * Roughness(SpotOf(size, x, y).place * 2.1f, 8);
    Chances chance(5);
    const auto dig = [&](float x, float y, float radius) {
        Dig(heights, x, y, radius, std::max(std::cos((y / size - 0.5f) * pi), 0.14f));
    };
    // The 11th power keeps large ones rare: a chance of 0.5 gives a radius of 1.31, one of 0.9
    // gives 10.7.
    for (const float radius : ChooseSizes(1100, [&] { return 1.3f + 30 * std::pow(chance(), 11.0f); })) {
        // An even spread of the sine of the latitude is an even spread over a sphere; rows chosen
        // evenly would crowd the poles. A sine of 0.5 is 30 degrees, or row 341.
        const float x = chance() * size, sine = 2 * chance() - 1;
        // None lies over the edge of the map.
        dig(x, std::clamp((std::asin(sine) / pi + 0.5f) * size, radius * 2, size - 1 - radius * 2), radius);
    }
    for (const YoungCrater& crater : YoungCraters)
        dig(crater.x, crater.y, crater.radius);

    SmoothStretchedRows(heights);
    SmoothStretchedRows(heights);
    FlattenPoles(heights);
    Picture colours(size), info(size);
    // Only now are the heights final; found earlier, the range wouldn't fit what is painted below.
    const auto [low, high] = FindRange(heights);
    const Colour highland{0.52f, 0.52f, 0.515f}, sea{0.305f, 0.30f, 0.31f}, rust{0.49f, 0.45f, 0.41f},
        fresh{0.74f, 0.75f, 0.76f};
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const N5mVector place = SpotOf(size, x, y).place;
            const float far = FarFromPoles(size, x, y), rough = Roughness(place * 5, 5),
                        height = (heights.At(x, y) - low) / (high - low);
            // Low land is more likely to be sea: the lowest adds 0.25 to the noise, the highest
            // takes 0.25 off.
            const float seas =
                Ramp(0.02f, 0.3f,
                     Noise(place * 1.2f + N5mVector{8, 1, 1}) + 0.16f * rough - 0.5f * (height - 0.5f));
            Colour colour =
                Mix(highland, rust, 0.6f * Ramp(0.1f, 0.6f, Noise(place * 1.7f + N5mVector{3, 9, 4})));
            colour = Mix(colour, sea, 0.85f * seas) * (1 + 0.16f * rough);
            colour = Mix(
                colour, fresh,
                0.75f * RaysAt((static_cast<float>(x) + 0.5f) / size, (static_cast<float>(y) + 0.5f) / size));
            colours.At(x, y) = Mix(highland, colour, far);
            info.At(x, y) = HeightColour(height);
        }
    WriteBytes(folder / "globe.tga", TgaFile(colours));
    WriteBytes(folder / "GlobalInfoMap.tga", TgaFile(info));
}

// The smaller, the more of them.
void MakeCraters(const Path& folder) {
    constexpr int size = 512;
    Heights heights = Clouds(size, 7, 64);
    for (float& height : heights.values)
        height *= 9;
    Chances chance(9);
    // About a quarter of them are larger than 3.4, a sixteenth larger than 6.8. The 0.001 prevents
    // a division by zero. Unlike on the globe, they may lie over the edges.
    for (const float radius :
         ChooseSizes(2400, [&] { return std::min(1.7f / std::sqrt(chance() + 0.001f), 36.0f); }))
        Dig(heights, chance() * size, chance() * size, radius);
    WriteBytes(folder / "craters.tga", TgaFile(HeightPicture(heights)));
}

// Round ones, half in the ground.
void LayStones(Heights& heights, Chances& chance, int count, float least, float most) {
    for (int i = 0; i < count; ++i) {
        // Half a turn is enough for an oval, as the tilt goes either way. It is never longer than
        // the radius, since flat stays below 1, so the reach below covers it.
        const float x = chance() * static_cast<float>(heights.size),
                    y = chance() * static_cast<float>(heights.size),
                    radius = std::lerp(least, most, std::pow(chance(), 5.0f)), turn = chance() * pi,
                    flat = 0.6f + 0.4f * chance(), tilt = chance() - 0.5f;
        const int reach = static_cast<int>(radius) + 1;
        const float level = heights.At(static_cast<int>(x), static_cast<int>(y));
        for (int dy = -reach; dy <= reach; ++dy)
            for (int dx = -reach; dx <= reach; ++dx) {
                const auto u = static_cast<float>(dx), v = static_cast<float>(dy);
                const float across = (u * std::cos(turn) + v * std::sin(turn)) / radius,
                            along = (v * std::cos(turn) - u * std::sin(turn)) / (radius * flat),
                            square = across * across + along * along;
                if (square >= 1)
                    continue;
                float& height = heights.At(static_cast<int>(x) + dx, static_cast<int>(y) + dy);
                // Stones only raise the ground: where it is higher than their edge they stay
                // buried. An untilted top is 0.8 * 0.8 = 0.64 radii above the level.
                height =
                    std::max(height, level + radius * 0.8f * (std::sqrt(1 - square) - 0.2f + tilt * across));
            }
    }
}

void MakeStones(const Path& folder) {
    constexpr int size = 512;
    Heights heights = Clouds(size, 9, 71);
    for (float& height : heights.values)
        height *= 7;
    Chances chance(12);
    for (const float radius :
         ChooseSizes(420, [&] { return std::min(2.2f / std::sqrt(chance() + 0.002f), 34.0f); }))
        Dig(heights, chance() * size, chance() * size, radius);
    LayStones(heights, chance, 900, 1.2f, 9);
    WriteBytes(folder / "stones.tga", TgaFile(HeightPicture(heights)));
}

// ---- Four kinds of ground

void MakeGrounds(const Path& folder) {
    constexpr int size = 512;
    Heights coarse = Clouds(size, 6, 72), fine = Clouds(size, 48, 73), grains = Clouds(size, 160, 74),
            rubble(size), layers(size);
    Chances chance(15);
    LayStones(rubble, chance, 5200, 2, 15);
    const float highest = FindRange(rubble).second;
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) { // bent, as rock is that was under a blow
            const float bend = coarse.At(x, y) * 3.2f + fine.At(x, y) * 0.8f;
            // Nine whole waves fit the height, so the layers meet when the picture is repeated;
            // the bend is counted in waves, too.
            layers.At(x, y) = 0.5f + 0.5f * std::sin((static_cast<float>(y) / size * 9 + bend) * 2 * pi);
        }
    Picture pictures[4]{Picture(size), Picture(size), Picture(size), Picture(size)};
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float wide = coarse.At(x, y) - 0.5f, narrow = fine.At(x, y) - 0.5f,
                        grain = grains.At(x, y) - 0.5f, stone = rubble.At(x, y) / highest,
                        layer = layers.At(x, y);
            pictures[0].At(x, y) =
                Colour{0.50f, 0.49f, 0.475f} * (1 + 0.5f * wide + 0.45f * narrow + 0.5f * grain);
            pictures[1].At(x, y) = Mix({0.27f, 0.255f, 0.24f}, {0.60f, 0.575f, 0.54f},
                                       std::clamp(0.15f + 1.3f * stone + 0.5f * grain, 0.0f, 1.0f));
            pictures[2].At(x, y) =
                Mix({0.20f, 0.185f, 0.175f}, {0.50f, 0.45f, 0.40f},
                    std::clamp(0.2f + 0.5f * layer + 1.1f * narrow + 0.6f * grain, 0.0f, 1.0f));
            pictures[3].At(x, y) =
                Colour{0.50f, 0.51f, 0.52f} * (1 + 0.25f * wide + 0.3f * narrow + 0.3f * grain);
        }
    // In the order of the pictures above, which are matched by index.
    const char* const names[] = {"dust.tga", "rubble.tga", "rock.tga", "fresh.tga"};
    for (int i = 0; i < 4; ++i)
        WriteBytes(folder / names[i], TgaFile(pictures[i]));
}

// Frost in the shadows round the poles, seen from above.
void MakePole(const Path& folder) {
    constexpr int size = 256;
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const N5mVector at{(static_cast<float>(x) + 0.5f) / size * 2 - 1,
                               (static_cast<float>(y) + 0.5f) / size * 2 - 1, 5};
            const float rough = Roughness(at * 4, 6), distance = std::hypot(at.x, at.y);
            // A solid cap, and fainter patches farther out that end at 0.95, before the picture's
            // edge, so no square border shows. Together they can exceed 1, hence the limit below.
            const float frost = Ramp(0.52f, 0.08f, distance + 0.22f * rough) +
                                0.35f * Ramp(0.2f, 0.5f, rough) * Ramp(0.95f, 0.5f, distance);
            picture.At(x, y) = WithAlpha(Colour{0.84f, 0.88f, 0.94f} * (0.92f + 0.1f * rough),
                                         std::min(frost, 1.0f) * 0.85f);
        }
    WriteBytes(folder / "pole.tga", TgaFile(picture));
}

} // namespace

void MakeMoons(const Path& game) {
    const Path pebble = game / "Universe" / "Alba" / "Pebble";
    MakeMap(pebble);
    MakeCraters(pebble);
    MakeStones(pebble);
    MakeGrounds(pebble);
    MakePole(pebble);
}
