/*
 * Computes a square height map of mountains and writes it as a coloured picture. Scatter fills
 * grids with repeatable random points; Hills and Gullies turn them into heights that also carry
 * their slope. Mountains adds these up from coarse to fine, and needs the slope so far to lay the
 * next gullies down the hillside. Raise samples it for each pixel and stretches the result to 0 to
 * 1, which MakeRelief colours.
 */
#include "content/make/globe_maps.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <random>

// Terna's mountains: a piece of land that goes on at its edges and is repeated on the map. Water has run down
// its slopes: gullies lead away from the ridges, and smaller ones into them.

namespace {

constexpr int Size = 1024;

struct Slope {
    float height = 0, x = 0, y = 0; // and how much it rises along the whole picture
};
Slope& operator+=(Slope& sum, const Slope& other) {
    return sum = {sum.height + other.height, sum.x + other.x, sum.y + other.y};
}
// The factor counts as constant: where it changes over the land, that change does not enter the
// slope.
Slope operator*(const Slope& slope, float factor) {
    return {slope.height * factor, slope.x * factor, slope.y * factor};
}

struct Point {
    float x, y;
};

Grid<Point> Scatter(int cells, std::uint32_t seed) {
    std::mt19937 random(seed);
    // The upper 24 bits fit a float exactly, so the result stays below 1. A plain division of all
    // 32 bits could round up to 1.
    const auto chance = [&] { return static_cast<float>(random() >> 8) / float(1 << 24); };
    Grid<Point> points(cells);
    for (Point& point : points.values) {
        point.x = chance();
        point.y = chance();
    }
    return points;
}

// Round hills, from -1 to 1 or so.
class Hills {
public:
    Hills(int cells, std::uint32_t seed)
        : ways(Scatter(cells, seed)) {
        // Only x of the scattered point is used, as an angle; the point becomes a direction of
        // length 1.
        for (Point& way : ways.values) {
            const float angle = way.x * 2 * std::numbers::pi_v<float>;
            way = {std::cos(angle), std::sin(angle)};
        }
    }

    // Expects u and v from 0 to below 1. The neighbours reach column and row number cells, so the
    // grid has to go round there for the edges to meet.
    Slope At(float u, float v) {
        const auto cells = static_cast<float>(ways.size);
        const int column = static_cast<int>(u * cells), row = static_cast<int>(v * cells);
        const float x = u * cells - static_cast<float>(column), y = v * cells - static_cast<float>(row);
        const auto smooth = [](float t) { return t * t * t * (t * (t * 6 - 15) + 10); };
        // The derivative of smooth, 30 t² (1 - t)²: 0 at both ends, so neighbouring cells join
        // without a crease, and 1.875 in the middle. Change both together.
        const auto rise = [](float t) { return 30 * t * t * (t * (t - 2) + 1); };
        Slope sum;
        for (int j = 0; j < 2; ++j)
            for (int i = 0; i < 2; ++i) {
                const Point& way = ways.At(column + i, row + j);
                const float height =
                    way.x * (x - static_cast<float>(i)) + way.y * (y - static_cast<float>(j));
                const float across = i ? smooth(x) : 1 - smooth(x), up = j ? smooth(y) : 1 - smooth(y);
                // The product rule: the first term is the rise of the height itself, the second
                // that of its weight.
                sum += {height * across * up, way.x * across * up + height * (i ? rise(x) : -rise(x)) * up,
                        way.y * across * up + height * across * (j ? rise(y) : -rise(y))};
            }
        // x runs through cells units while u runs from 0 to 1, so the slope is multiplied by
        // cells.
        return {sum.height * 1.5f, sum.x * 1.5f * cells, sum.y * 1.5f * cells};
    }

private:
    Grid<Point> ways;
};

// Waves that run across a slope. Each cell has its own, and they melt into each other.
class Gullies {
public:
    Gullies(int cells, std::uint32_t seed)
        : points(Scatter(cells, seed)) {}

    // The way leads along the slope, as long as there are waves in a cell.
    Slope At(float u, float v, const Point& way) {
        const auto cells = static_cast<float>(points.size);
        const int column = static_cast<int>(u * cells), row = static_cast<int>(v * cells);
        const float x = u * cells - static_cast<float>(column), y = v * cells - static_cast<float>(row);
        constexpr float turn = 2 * std::numbers::pi_v<float>;
        Slope sum;
        float weights = 0;
        for (int j = -1; j < 3; ++j)
            for (int i = -1; i < 3; ++i) {
                const Point& point = points.At(column + i, row + j);
                // The point of a cell stands up to half a cell off its corner. Its weight reaches
                // 0 at a distance of 2.
                const float dx = x - static_cast<float>(i) + 0.5f - point.x,
                            dy = y - static_cast<float>(j) + 0.5f - point.y;
                const float near = std::max(1 - (dx * dx + dy * dy) / 4, 0.0f),
                            weight = near * near * near * near;
                const float phase = turn * (dx * way.x + dy * way.y),
                            falling = -turn * std::sin(phase) * weight;
                sum += {std::cos(phase) * weight, falling * way.x, falling * way.y};
                weights += weight;
            }
        // The weights cannot add up to 0: some point is less than 1 away along both axes, which
        // alone gives more than 0.5⁴ = 0.0625.
        return {sum.height / weights, sum.x / weights * cells, sum.y / weights * cells};
    }

private:
    Grid<Point> points;
};

class Mountains {
public:
    float HeightAt(float u, float v) {
        Slope land{0.14f, 0, 0};
        land += Fold(hills[0].At(u, v)) * 0.46f;
        land += hills[1].At(u, v) * 0.16f;
        land += hills[2].At(u, v) * 0.07f;
        // Valleys have a floor.
        float strength = 0.072f * Ramp(0.16f, 0.42f, land.height);
        for (Gullies& part : gullies) {
            // The way is the slope turned by a right angle, so the waves follow each other across
            // the hillside and their furrows run down it. Its length is about 1.1 waves to a cell.
            // On flat land the small number prevents a division by 0, and full is 0 there.
            const float steep = std::hypot(land.x, land.y), full = std::min(steep / 2.4f, 1.0f),
                        waves = 1.1f / (steep + 1e-6f);
            // The next, finer gullies see the slope with these already in it, and so bend towards
            // them. The order of the array matters.
            land += part.At(u, v, {-land.y * waves, land.x * waves}) * (strength * full);
            strength *= 0.5f;
        }
        return land.height;
    }

private:
    // Chains of mountains stand where hills pass into hollows.
    static Slope Fold(const Slope& hill) {
        // A rounded absolute value: a height of 0 gives 0.88, the crest, and 1 or -1 gives about
        // -0.9. Without the 0.004 the crest would be a sharp edge with no slope of its own.
        const float away = std::sqrt(hill.height * hill.height + 0.004f), turned = -1.9f * hill.height / away;
        return {1 - 1.9f * away, hill.x * turned, hill.y * turned};
    }

    // Whole numbers of cells, so that each pattern closes at the edges; the second number is the
    // seed.
    Hills hills[3] = {{5, 91}, {11, 92}, {23, 93}};
    Gullies gullies[4] = {{18, 94}, {37, 95}, {75, 96}, {150, 97}};
};

Heights Raise() {
    constexpr float aside = 0.261f, ahead = 0.524f; // so that the landing site lies in a valley
    Mountains mountains;
    Heights heights(Size);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x) {
            const float u = (static_cast<float>(x) + 0.5f) / Size + aside,
                        v = (static_cast<float>(y) + 0.5f) / Size + ahead;
            // The shift can push u past 1, as 1.26 at the right edge; taking off the whole part
            // brings it back to 0.26, and the land goes on there.
            heights.At(x, y) = mountains.HeightAt(u - std::floor(u), v - std::floor(v));
        }
    const auto [low, high] = std::minmax_element(heights.values.begin(), heights.values.end());
    const float bottom = *low, range = *high - *low;
    // After the stretch a height of 0.5 becomes 0.27, while 0 and 1 stay. Taking off the bottom
    // first keeps negative numbers out of the power.
    for (float& height : heights.values) // most of the land lies low
        height = std::pow((height - bottom) / range, 1.9f);
    return heights;
}

} // namespace

void MakeRelief(const Path& game) {
    const Heights heights = Raise();
    Picture picture(Size);
    for (std::size_t i = 0; i < heights.values.size(); ++i)
        picture.values[i] = HeightColour(heights.values[i]);
    WriteBytes(game / "Universe" / "Alba" / "Terna" / "relief.tga", TgaFile(picture));
}
