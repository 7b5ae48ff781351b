/*
 * Grows a plant for each kind in the table, paints it from two sides and from above, and packs
 * cards that show those pictures into a forest file. MakeTrees runs both halves: PaintTrees fills
 * two texture sheets, ForestFile writes the geometry for each entry of wood. What ties them
 * together is the cell index, i for a kind's first picture in a sheet and Count + i for its
 * second, which PaintAll and FrameOf turn into the same place. If only one side changes its order,
 * trees show the wrong pictures.
 */
#include "content/make/plants.h"
#include "content/make/steps.h"

#include <algorithm>
#include <bit>
#include <cmath>

// What grows on Terna: pictures from two sides and from above, tufts of leaves, and the file that puts them
// together.

namespace {

enum Shape { Leafy, Fir, Pine, Bare };

struct Kind {
    Shape shape;
    float height, width; // metres
    float low;           // where the crown begins, in heights
    Colour leaves, bark;
};
// From the edges of woods to the hills.
constexpr Kind kinds[] = {
    {Leafy, 2.4f, 3.6f, 0.00f, {0.180f, 0.260f, 0.095f}, {0.20f, 0.15f, 0.11f}}, // gorse
    {Leafy, 4.5f, 5.4f, 0.02f, {0.165f, 0.285f, 0.090f}, {0.20f, 0.15f, 0.11f}}, // hazel
    {Leafy, 9, 4.6f, 0.18f, {0.215f, 0.320f, 0.105f}, {0.60f, 0.58f, 0.53f}},    // young birches
    {Leafy, 16, 7.5f, 0.25f, {0.200f, 0.305f, 0.100f}, {0.66f, 0.64f, 0.58f}},   // birch
    {Leafy, 15, 11, 0.16f, {0.150f, 0.265f, 0.082f}, {0.20f, 0.15f, 0.11f}},     // lime
    {Leafy, 17, 14, 0.14f, {0.135f, 0.235f, 0.074f}, {0.19f, 0.15f, 0.11f}},     // oak
    {Leafy, 21, 11.5f, 0.20f, {0.145f, 0.248f, 0.072f}, {0.30f, 0.27f, 0.25f}},  // beech
    {Bare, 12, 8, 0.30f, {0.20f, 0.19f, 0.17f}, {0.21f, 0.20f, 0.18f}},          // a dead one
    {Pine, 20, 9, 0.55f, {0.125f, 0.215f, 0.100f}, {0.42f, 0.24f, 0.14f}},       // pine
    {Fir, 9, 4.6f, 0.03f, {0.125f, 0.240f, 0.115f}, {0.20f, 0.15f, 0.11f}},      // young fir
    {Fir, 20, 8, 0.07f, {0.105f, 0.205f, 0.108f}, {0.21f, 0.16f, 0.12f}},        // fir
    {Fir, 24, 7.4f, 0.10f, {0.096f, 0.188f, 0.110f}, {0.22f, 0.16f, 0.12f}},     // spruce
};
// A kind's place in the table is its number in wood and in both sheets, so moving a row means
// renumbering wood.
constexpr int Count = std::size(kinds);
// In this order, and as often.
constexpr int wood[] = {0, 1, 0, 1, 2, 1, 2, 3,  4, 5,  3,  6, 5,  4,  6, 7,
                        5, 6, 4, 3, 6, 8, 9, 10, 8, 11, 10, 9, 11, 10, 11};
// The first two follow the tallest and the widest kind above, and Sprite leaves room for the
// biggest tuft. AppendCorner packs lengths against them and clamps whatever is larger, so a bigger
// kind needs bigger numbers here.
constexpr float Tallest = 24, Widest = 14, Sprite = 8; // metres

Plant Grow(const Kind& kind, std::uint32_t seed) {
    Plant plant(seed);
    const float half = kind.width / 2, from = kind.low * kind.height, middle = (from + kind.height) / 2,
                tall = (kind.height - from) / 2, thick = 0.012f * kind.height + 0.05f;
    constexpr float inside = 0.78f; // tufts stand out of the ball that they are on: none is cut off
    switch (kind.shape) {
    case Leafy:
        plant.AddWood({}, {0, middle + tall * 0.5f, 0}, thick, thick * 0.4f, kind.bark);
        for (int i = 0; i < 7; ++i) {
            const N5mVector way = plant.Direction();
            plant.AddWood({0, from + 0.2f * tall, 0},
                          {way.x * half * 0.7f, middle + way.y * tall * 0.6f, way.z * half * 0.7f},
                          thick * 0.5f, thick * 0.2f, kind.bark);
        }
        plant.AddCrown({0, middle, 0}, N5mVector{half, tall, half} * inside, 70, 0.012f * kind.height + 0.05f,
                       kind.leaves);
        break;
    case Fir:
        plant.AddWood({}, {0, kind.height * 0.97f, 0}, thick, 0.03f, kind.bark);
        plant.AddTiers(from + 0.1f * half, kind.height, half, 12 + static_cast<int>(kind.height * 0.7f),
                       kind.leaves);
        break;
    case Pine:
        plant.AddWood({}, {0.3f, kind.height * 0.92f, 0}, thick, thick * 0.35f, kind.bark);
        for (int i = 0; i < 9; ++i) {
            // Nine boughs, so i / 8 runs from 0 to exactly 1. Each turns 2.4 radians, about 137.5
            // degrees, from the one before, so that none stands right above its neighbour, while
            // the reach shrinks from 0.62 to 0.12 of half the width.
            const float up = static_cast<float>(i) / 8, angle = 2.4f * static_cast<float>(i),
                        away = half * (0.62f - 0.5f * up);
            const N5mVector at{std::cos(angle) * away, std::lerp(from, kind.height * 0.93f, up),
                               std::sin(angle) * away};
            plant.AddWood({0.2f, at.y - 0.5f, 0}, at, thick * 0.35f, thick * 0.2f, kind.bark);
            plant.AddCrown(at, {half * 0.5f, 1.1f, half * 0.5f}, 9, 0.15f, kind.leaves);
        }
        break;
    case Bare:
        plant.AddBareCrown({}, {0.2f, kind.height * 0.3f, 0}, thick * 1.3f, 4, kind.bark);
        break;
    }
    return plant;
}

// What a near tree is made of, besides its pictures.
Plant GrowTuft(const Kind& kind, std::uint32_t seed) {
    // The sizes stay under a metre because PaintTrees looks at a tuft through a window from -1 to
    // 1. How big it is in the forest is up to AppendTufts.
    Plant plant(seed);
    if (kind.shape == Fir)
        plant.AddTiers(-0.2f, 0.7f, 0.85f, 7, kind.leaves);
    else if (kind.shape == Bare)
        plant.AddBareCrown({0, -0.9f, 0}, {0, 0.8f, 0}, 0.05f, 3, kind.bark);
    else
        plant.AddCrown({}, {0.68f, 0.6f, 0.68f}, 16, 0.075f, kind.leaves * 1.08f);
    return plant;
}

// ---- Pictures: each has a cell of 128 pixels, trees are twice as high

constexpr int Cell = 128, Columns = 8;

struct Frame {
    int left, low, right, high; // in 256ths of the texture
};
// With four rows a cell is 32 wide and 64 high: index 12 is column 4, row 1, which gives 128, 64,
// 160, 128. The far edge of the last column or row would be 256, too much for the single byte in
// AppendCorner, hence 255.
Frame FrameOf(int index, int rows) {
    const int column = index % Columns, row = index / Columns, wide = 256 / Columns, tall = 256 / rows;
    const auto last = [](int value) { return std::min(value, 255); };
    return {column * wide, row * tall, last((column + 1) * wide), last((row + 1) * tall)};
}

// Splits the index into column and row just as FrameOf does. There must be at least plants.size()
// cells in rows * Columns, or the last pictures would lie outside pixels; cells without a plant
// keep their zeros.
std::string PaintAll(int rows, int height, const std::vector<std::pair<Plant, Plant::View>>& plants) {
    const int width = Cell * Columns;
    std::vector<Colour> pixels(static_cast<std::size_t>(width * rows * height), Colour{0, 0, 0, 0});
    for (std::size_t i = 0; i < plants.size(); ++i) {
        const int index = static_cast<int>(i);
        plants[i].first.Paint(plants[i].second, {pixels, width, index % Columns * Cell,
                                                 index / Columns * height, Cell, height});
    }
    return TgaFile(width, rows * height, pixels);
}

constexpr N5mVector X{1, 0, 0}, Y{0, 1, 0}, Z{0, 0, 1};
constexpr int TreeRows = 4, SpriteRows = 4;

void PaintTrees(const Path& folder) {
    std::vector<std::pair<Plant, Plant::View>> trees, sprites;
    // All kinds from one side come first and then all from the other, which is what makes the
    // second picture Count + i.
    for (int side = 0; side < 2; ++side)
        for (int i = 0; i < Count; ++i) {
            const Kind& kind = kinds[i];
            // The seed depends on the kind alone, so that every view of a kind is of the same
            // plant.
            const Plant plant = Grow(kind, static_cast<std::uint32_t>(40 + i));
            const float half = kind.width / 2;
            trees.push_back({plant, {side ? Z : X, Y, side ? X : Z, -half, 0, kind.width, kind.height}});
            if (side == 0)
                sprites.push_back({plant, {X, Z, Y, -half, -half, kind.width, kind.width}});
            else
                sprites.push_back(
                    {GrowTuft(kind, static_cast<std::uint32_t>(70 + i)), {X, Y, Z, -1, -1, 2, 2}});
        }
    WriteBytes(folder / "trees.tga", PaintAll(TreeRows, 2 * Cell, trees));
    WriteBytes(folder / "sprites.tga", PaintAll(SpriteRows, Cell, sprites));
}

// ---- The file

struct Corner {
    N5mVector place; // metres from the foot, Y up
    int u, v;
    float aside = 0, top = 0; // metres, as the camera sees them
};

// Eight bytes: x, z, y, a zero, u, v, aside, top. Lengths that may be negative are centred on 128:
// 3.5 m of 14 gives 128 + 64 = 192, and the rim at 7 m would be 256 and becomes 255. Heights start
// at 0, so 17 m of 24 gives 181.
void AppendCorner(std::string& file, const Corner& corner) {
    const auto byte = [](float part) { return static_cast<char>(std::clamp(std::lround(part), 0l, 255l)); };
    const auto signedByte = [&](float value, float whole) { return byte(128 + 256 * value / whole); };
    file += signedByte(corner.place.x, Widest);
    file += signedByte(corner.place.z, Widest);
    file += byte(corner.place.y / Tallest * 255);
    file += '\0';
    file += static_cast<char>(corner.u);
    file += static_cast<char>(corner.v);
    file += signedByte(corner.aside, Sprite);
    file += signedByte(corner.top, Sprite);
}

// From a corner along two sides.
void AppendCard(std::string& file, const Frame& frame, const N5mVector& corner, const N5mVector& right,
                const N5mVector& up) {
    AppendCorner(file, {corner, frame.left, frame.low});
    AppendCorner(file, {corner + right, frame.right, frame.low});
    AppendCorner(file, {corner + right + up, frame.right, frame.high});
    AppendCorner(file, {corner + up, frame.left, frame.high});
}

// All four corners share one place and differ only in aside and top, so a tuft has no direction of
// its own.
void AppendTuft(std::string& file, const Frame& frame, const N5mVector& place, float half) {
    AppendCorner(file, {place, frame.left, frame.low, -half, -half});
    AppendCorner(file, {place, frame.right, frame.low, half, -half});
    AppendCorner(file, {place, frame.right, frame.high, half, half});
    AppendCorner(file, {place, frame.left, frame.high, -half, half});
}

// Tufts of leaves where the crown is: round a ball, or in rings that get narrower.
void AppendTufts(std::string& file, const Kind& kind, const Frame& frame) {
    const float half = kind.width / 2, from = kind.low * kind.height, tall = kind.height - from;
    for (int i = 0; i < 9; ++i) {
        // The half step keeps part between 1/18 and 17/18, so the root below stays above zero at
        // both ends.
        const float part = (static_cast<float>(i) + 0.5f) / 9, angle = 2.4f * static_cast<float>(i);
        const float away =
            kind.shape == Fir ? 0.62f * (1 - part) : 0.58f * std::sqrt(1 - std::pow(2 * part - 1, 2.0f));
        // The oak has the largest: 0.46 * 7 + 0.03 * 14.62 is about 3.66 m, still under the 4 m to
        // either side that Sprite allows.
        const float size =
            kind.shape == Fir ? 0.62f * half * (1.05f - part) + 0.25f : 0.46f * half + 0.03f * tall;
        const float up = kind.shape == Fir ? 0.10f + 0.82f * part : 0.17f + 0.66f * part;
        AppendTuft(file, frame,
                   {std::cos(angle) * away * half, from + up * tall, std::sin(angle) * away * half}, size);
    }
}

std::string ForestFile() {
    std::string file = "GTFD";
    AppendWord(file, std::size(wood));
    for (const char* texture : {"sprites.tga", "trees.tga"})
        file.append(texture).push_back('\0');
    AppendWord(file, 0);
    AppendWord(file, 0);
    // Tallest, Widest and Sprite are what AppendCorner divided by, so they go along for turning
    // bytes back into metres.
    for (const float size : {Tallest, Widest, 255.0f, Sprite, Sprite})
        AppendWord(file, std::bit_cast<std::uint32_t>(size));
    for (const int i : wood) {
        const Kind& kind = kinds[i];
        const float half = kind.width / 2;
        const N5mVector tall = Y * kind.height;
        AppendCard(file, FrameOf(i, TreeRows), X * -half, X * kind.width, tall);
        // Four corners of eight bytes are 32, so this number has to follow AppendCorner if a
        // corner changes its size.
        file.append(32, '\0'); // nobody draws this one
        AppendCard(file, FrameOf(Count + i, TreeRows), Z * -half, Z * kind.width, tall);
        const bool hasLeaves = kind.shape != Bare;
        // One card seen from above, and the nine tufts that AppendTufts writes; the loop there and
        // this number change together.
        AppendWord(file, hasLeaves ? 10 : 1);
        const float crown = 0.85f * half; // within what is seen from aside
        // Lies flat, along X and Z like the view from above. For the oak that is 9.1 m up and 11.9
        // m wide, with the picture of all 14 m shrunk onto it.
        AppendCard(file, FrameOf(i, SpriteRows),
                   N5mVector{-crown, (0.5f + 0.25f * kind.low) * kind.height, -crown}, X * (2 * crown),
                   Z * (2 * crown));
        if (hasLeaves)
            AppendTufts(file, kind, FrameOf(Count + i, SpriteRows));
    }
    return file;
}

} // namespace

void MakeTrees(const Path& game) {
    const Path folder = game / "Universe" / "Alba" / "Terna" / "forest";
    PaintTrees(folder);
    WriteBytes(folder / "forest.ftd", ForestFile());
}
