#pragma once

#include <array>
#include <bitset>
#include <cstdint>
#include <map>
#include <span>
#include <vector>

struct LandVertex;

// How a grid of the ground is divided into triangles. Where nobody would see the difference, cells are drawn
// together as larger squares. These have corners wherever their neighbours have some: so there are no gaps.
class LandSquares {
public:
    static constexpr int Cells = 64, Points = Cells + 1; // along a side of the grid
    using OwnCorners = std::map<int, std::uint16_t>; // of some cells, from which they have four of their own

    LandSquares() = default;
    // For a camera above the middle, or a few cells beside it. Lengths are metres.
    LandSquares(std::span<const LandVertex> vertices, double cell, OwnCorners ownCorners);
    explicit LandSquares(OwnCorners ownCorners); // as large as they can be, for small pictures

    // The place of a finer grid, which is half as wide, is left out.
    void LeaveOut(int left, int low);
    // Of a part that begins there and is so many cells wide; only for squares with one of those cells, if
    // some are given.
    void AddTriangles(int x, int y, int width, std::vector<std::uint16_t>& indices,
                      const std::vector<bool>* cells = nullptr) const;

    // Along its edge a grid uses only the points that the next one has, too: between others the ground would
    // have cracks.
    static std::uint16_t CornerAt(int x, int y);

private:
    static constexpr int Largest = 4;
    std::uint8_t& MostAt(int x, int y) { return most[std::size_t(y / 2 * (Cells / 2) + x / 2)]; }
    template <class MayBe>
    void Join(MayBe mayBe);
    void Divide(int x, int y, int size, int left, int low);
    void AddSquare(int x, int y, int size, std::vector<std::uint16_t>& indices) const;

    OwnCorners ownCorners;
    std::array<std::uint8_t, Cells * Cells / 4> most{}; // how large a square may be, for each pair of cells
    std::array<std::uint8_t, Cells * Cells> sizes{};    // of those that begin in a cell
    std::bitset<Points * Points> corners;
};
