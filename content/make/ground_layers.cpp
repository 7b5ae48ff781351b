/*
 * Computes height fields for four kinds of ground from scattered cells and cloud noise, then
 * colours each one twice, as summer and as winter. The path is always the same: a recipe raises
 * the heights, the light turns them into the summer picture, and snow is laid over that picture by
 * comparing the heights with their surroundings. Lookups run past the borders and come in again on
 * the other side, so the pictures can be laid edge to edge. Seeds are fixed, so the same files
 * come out each time.
 */
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <utility>

// What lies on Terna's ground: grass, the floor of woods, dry earth and rock, in summer and under the first
// snow. They are repeated often, so none of them has anything large that one would find again.

namespace {

constexpr int Size = 512;

// Keeps the upper 24 of 32 bits, which a float holds exactly, so the result is at least 0 and
// always below 1; with all 32 bits it could round up to 1 and leave its cell.
float Chance(std::mt19937& random) { return static_cast<float>(random() >> 8) / float(1 << 24); }

// Cells of a scattered net that goes on at the edges.
class Net {
public:
    // One point to a cell, anywhere within it. The seed alone decides the net.
    Net(int cells, std::uint32_t seed)
        : points(cells) {
        std::mt19937 random(seed);
        for (Point& point : points.values) {
            point.x = Chance(random);
            point.y = Chance(random);
            point.shade = Chance(random);
        }
    }

    struct Cell {
        float middle; // how far it is, in cells
        float edge;   // and the border to the next one
        float shade;  // 0 to 1, of its own
    };
    // Finds the nearest and second nearest point. Pixels must not be negative, as the casts below
    // round towards zero. With 86 cells, pixel 100 is at 16.8, so columns 15 to 17 are searched.
    Cell At(int x, int y) {
        const float scale = static_cast<float>(points.size) / Size, u = static_cast<float>(x) * scale,
                    v = static_cast<float>(y) * scale;
        const int column = static_cast<int>(u), row = static_cast<int>(v);
        // Farther than any point in the nine cells can be, which is under 2.9, so the first one
        // found always replaces it.
        float first = 9, second = 9, shade = 0;
        for (int j = row - 1; j <= row + 1; ++j)
            for (int i = column - 1; i <= column + 1; ++i) {
                const Point& point = points.At(i, j);
                const float away =
                    std::hypot(static_cast<float>(i) + point.x - u, static_cast<float>(j) + point.y - v);
                if (away < first) {
                    // The former nearest becomes the second. Setting first without keeping it
                    // would lose the true second and with it the border.
                    second = std::exchange(first, away);
                    shade = point.shade;
                } else {
                    second = std::min(second, away);
                }
            }
        // On a border two points are equally far, so the difference is 0 there and grows inwards.
        return {first, second - first, shade};
    }

private:
    struct Point {
        float x, y, shade;
    };
    // The search asks for column -1 and for the one after the last, so this has to go on at the
    // edges.
    Grid<Point> points;
};

// What is high catches the light, and so does what faces it.
Picture Light(Heights& heights, float steepness, const Colour& low, const Colour& high) {
    Picture picture(Size);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x) {
            // A slope along the diagonal: positive where the ground rises towards larger x and
            // smaller y. One pixel to each side is read, across the border too.
            const float slope = heights.At(x + 1, y - 1) - heights.At(x - 1, y + 1);
            const float light = std::clamp(heights.At(x, y) + steepness * slope, 0.0f, 1.0f);
            picture.At(x, y) = Mix(low, high, light);
        }
    return picture;
}

// Calls the recipe once for each pixel, before it returns, so recipes may hold their nets and
// clouds by reference.
template <class Height>
Heights Raise(Height height) {
    Heights heights(Size);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x)
            heights.At(x, y) = height(x, y);
    return heights;
}

// How much higher it is than what lies round it.
Heights AboveNeighbours(Heights& heights) {
    constexpr int reach = 10; // pixels
    // Mean of 21 pixels along one direction. Run across and then up, it gives the mean of a square
    // with 42 reads a pixel instead of 441.
    const auto average = [](Heights& from, int right, int up) {
        Heights mean(Size);
        for (int y = 0; y < Size; ++y)
            for (int x = 0; x < Size; ++x) {
                float sum = 0;
                for (int i = -reach; i <= reach; ++i)
                    sum += from.At(x + i * right, y + i * up);
                mean.At(x, y) = sum / (2 * reach + 1);
            }
        return mean;
    };
    Heights across = average(heights, 1, 0), mean = average(across, 0, 1);
    // Around 0: positive on bumps, negative in hollows, whatever the large patches do.
    return Raise([&](int x, int y) { return heights.At(x, y) - mean.At(x, y); });
}

// Snow covers what is low; the deeper it is, the less looks out. From some kilometres above one sees many
// repeats of it: larger patches, or dark ones, would look like wallpaper.
Picture UnderSnow(const Picture& ground, Heights& heights, float depth) {
    Picture picture(Size);
    Heights drifts = Clouds(Size, 48, 88), rises = AboveNeighbours(heights);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x) {
            const float rise = rises.At(x, y), drift = drifts.At(x, y);
            const Colour snow =
                Mix({0.60f, 0.67f, 0.77f}, {0.86f, 0.89f, 0.93f}, 0.35f + 0.9f * (drift - 0.1f));
            // Rows lie one after another, so pixel (3, 2) is value 2 * 512 + 3 = 1027. The picture
            // must have the same size as this one.
            const Colour bare = ground.values[static_cast<std::size_t>(y * Size + x)];
            // Ground shows from a rise of depth on and is clearest 0.22 above that, at most four
            // fifths of it. With depth 0.06 and a drift of 0.5, a rise of 0.17 is halfway.
            picture.At(x, y) =
                Mix(snow, bare * 0.8f, 0.8f * Ramp(depth, depth + 0.22f, rise + 0.2f * (drift - 0.5f)));
        }
    return picture;
}

// The heights come by value, since the recipes hand over temporaries and the helpers want
// something they can refer to. Winter starts from the finished summer picture, so both share their
// light.
void Write(const Path& folder, const std::string& name, Heights heights, float steepness, const Colour& low,
           const Colour& high, float snow) {
    const Picture summer = Light(heights, steepness, low, high);
    WriteBytes(folder / (name + ".tga"), TgaFile(summer));
    WriteBytes(folder / (name + "_winter.tga"), TgaFile(UnderSnow(summer, heights, snow)));
}

Heights Grass() {
    Net tufts(86, 71), stalks(150, 72);
    Heights rough = Clouds(Size, 40, 73), patches = Clouds(Size, 9, 74);
    return Raise([&](int x, int y) {
        const Net::Cell tuft = tufts.At(x, y), stalk = stalks.At(x, y);
        // The nearest point can be more than a cell away, hence the limit: a dome ends at 0 and
        // doesn't dip below.
        const float dome = 1 - std::min(tuft.middle, 1.0f);
        // About one stalk cell in seven has a shade over 0.86 and gets a stalk, full within 0.1 of
        // a cell and gone at 0.34.
        return 0.10f + 0.34f * dome * (0.5f + tuft.shade) + 0.42f * (rough.At(x, y) - 0.2f) +
               0.22f * (patches.At(x, y) - 0.5f) +
               (stalk.shade > 0.86f ? 0.35f * Ramp(0.34f, 0.1f, stalk.middle) : 0);
    });
}

Heights WoodFloor() {
    Net leaves(120, 75), bushes(30, 76);
    Heights rough = Clouds(Size, 30, 77);
    return Raise([&](int x, int y) {
        const Net::Cell leaf = leaves.At(x, y), bush = bushes.At(x, y);
        // A leaf has one height, its shade, and falls to nothing at its border, so that neighbours
        // stay apart.
        return 0.12f + 0.42f * leaf.shade * Ramp(0, 0.16f, leaf.edge) + 0.45f * (rough.At(x, y) - 0.25f) +
               0.26f * (0.4f + bush.shade) * Ramp(0.75f, 0.1f, bush.middle);
    });
}

Heights DryEarth() {
    Net plates(26, 78), stones(74, 79);
    Heights rough = Clouds(Size, 24, 80);
    return Raise([&](int x, int y) {
        const float bend = 9 * (rough.At(x, y) - 0.5f);
        // The bend may be negative, so Size is added before the remainder: x = 2 bent by -4 gives
        // 510, not -2.
        const Net::Cell plate = plates.At((x + static_cast<int>(bend) + Size) % Size, y),
                        stone = stones.At(x, y);
        // The shade both picks the stones, about four cells in ten, and sizes them: their radius
        // runs from about 0.35 to 0.5 of a cell.
        const float gravel = stone.shade > 0.62f ? Ramp(0.1f + 0.4f * stone.shade, 0.1f, stone.middle) : 0;
        return 0.26f + 0.22f * Ramp(0, 0.09f, plate.edge) + 0.10f * plate.shade +
               0.5f * (rough.At(x, y) - 0.4f) + 0.30f * gravel;
    });
}

Heights Rock() {
    Net blocks(15, 81), chips(52, 82);
    Heights rough = Clouds(Size, 10, 83), layers = Clouds(Size, 6, 84);
    return Raise([&](int x, int y) {
        const int bent = (x + static_cast<int>(30 * layers.At(x, y))) % Size;
        const Net::Cell block = blocks.At(bent, y), chip = chips.At(bent, y);
        // Folds the fraction into a zigzag, 1 at 0, 0 at a half and 1 again at the end, so there
        // is no jump where it starts anew. The shade shifts the ledges from block to block.
        const float ledges = std::abs(2 * std::fmod(7 * rough.At(x, y) + 0.3f * block.shade, 1.0f) - 1);
        return 0.06f + 0.20f * Ramp(0, 0.10f, block.edge) + 0.16f * block.shade + 0.14f * chip.shade +
               0.12f * Ramp(0, 0.2f, chip.edge) + 0.28f * ledges + 0.25f * (rough.At(x, y) - 0.4f);
    });
}

} // namespace

void MakeGroundLayers(const Path& game) {
    const Path folder = game / "Universe" / "Alba" / "Terna";
    // The last number is the snow's depth. A negative one, as for woods and rock, lets even ground
    // that lies a little below its surroundings look out.
    Write(folder, "tert", Grass(), 0.9f, {0.120f, 0.170f, 0.040f}, {0.580f, 0.610f, 0.260f}, 0.06f);
    Write(folder, "terd", WoodFloor(), 0.8f, {0.075f, 0.105f, 0.040f}, {0.380f, 0.425f, 0.180f}, -0.10f);
    Write(folder, "terd1", DryEarth(), 1.1f, {0.260f, 0.200f, 0.120f}, {0.780f, 0.660f, 0.470f}, 0.08f);
    Write(folder, "ters", Rock(), 1.3f, {0.140f, 0.130f, 0.125f}, {0.720f, 0.685f, 0.630f}, -0.15f);
}
