#pragma once

#include <cstdint>
#include <functional>
#include <random>
#include <string>
#include <vector>

// Square pictures that go on at their edges, for textures. The first row is the lowest.

struct Colour {
    float r = 0, g = 0, b = 0, a = 1; // 0 to 1
};
inline Colour operator*(const Colour& colour, float light) {
    return {colour.r * light, colour.g * light, colour.b * light, colour.a};
}
Colour Mix(const Colour& from, const Colour& to, float part);

template <class Value>
struct Grid {
    explicit Grid(int size)
        : size(size)
        , values(static_cast<std::size_t>(size) * static_cast<std::size_t>(size)) {}

    Value& At(int x, int y) {
        const auto wrap = [&](int i) { return static_cast<std::size_t>((i % size + size) % size); };
        return values[wrap(y) * static_cast<std::size_t>(size) + wrap(x)];
    }

    const int size;
    std::vector<Value> values;
};
using Picture = Grid<Colour>;
using Heights = Grid<float>; // in pixels

std::string TgaFile(const Picture& picture);
std::string BmpFile(const Picture& picture); // without the alpha; the width is a multiple of 4
std::string TgaFile(int width, int height, const std::vector<Colour>& pixels);

// The same picture with smaller ones for the distance, or only these: so many are left out.
std::string TxbFile(const std::string& tga, std::uint32_t leftOut = 0);

// The normals of a landscape of bumps, as colours.
Picture NormalsOf(Heights& heights);

// Clouds from 0 to 1, the coarsest of so many to a side.
Heights Clouds(int size, int coarsest, std::uint32_t seed);

// Plates of different sizes that cover a hull, with gaps, rivets and slots.
struct Plate {
    int x, y, width, height;
    float shade; // 0 to 1
    enum Kind { Plain, Slotted, Hatch } kind;
};
std::vector<Plate> LayPlates(int size, int smallest, std::uint32_t seed);
Heights PlateHeights(int size, const std::vector<Plate>& plates);
// Gloss is the alpha.
Picture PaintPlates(int size, const std::vector<Plate>& plates, const Colour& paint, float wear);
// Rows of windows, of which some are lit: their light, on black.
Picture LitWindows(int size, const std::vector<Plate>& plates, std::uint32_t seed);
