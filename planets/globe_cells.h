#pragma once

#include "engine/core/vector.h"

#include <cstdint>
#include <utility>
#include <vector>

// A globe in cells of about the same size, for what is scattered over it: that depends on its cell alone.
// They lie in rings along the latitudes, of which the first is at the south pole.
class GlobeCells {
public:
    using Cell = std::pair<int, int>;       // a ring, and a column along it
    GlobeCells(double size, double radius); // of a cell and of the globe

    double GetWidth(int ring) const; // of its cells
    // Of unit length, from the globe's centre. Places in a cell go from 0 to 1, to the north and to the east.
    TVector<double> WayTo(const Cell& cell, double toNorth, double toEast) const;
    Cell Find(const TVector<double>& place) const;
    // Those whose middle is so many cells away at most, the nearest first.
    std::vector<Cell> FindRound(const TVector<double>& place, int reach) const;

    static std::uint32_t SeedOf(const Cell& cell); // neighbours have nothing in common

private:
    double GetLength(int ring) const; // in its middle, all round the globe
    int CountColumns(int ring) const;
    int FindColumn(int ring, const TVector<double>& place) const;

    const double size, radius;
    const int rings;
};
