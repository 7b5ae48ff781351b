#pragma once

#include "planets/globe_cells.h"
#include "planets/ground_map.h"

#include <array>

// The ground on which a grove stands: a cell of the globe. Places in it go from 0 to 1, to the north and to
// the east.
class Plot {
public:
    static constexpr double Size = 150; // metres

    Plot(const GroundMap& map, const GlobeCells& cells, const GlobeCells::Cell& cell);

    // From the planet's centre, of unit length.
    TVector<double> WayTo(double toNorth, double toEast) const { return cells.WayTo(cell, toNorth, toEast); }
    struct Spot {
        double height;    // metres above the sea
        double density;   // how many of the trees that have room stand there, 0 to 1
        N5mVector normal; // of the ground
    };
    Spot SpotAt(double toNorth, double toEast) const;
    bool IsBare() const { return isBare; }

private:
    static constexpr int Points = 14; // on each side, where the ground was looked at
    struct Point {
        GroundMap::Surface ground;
        double density;
        double slopeEast, slopeNorth; // metres a metre
    };
    static double BuildForestDensity(const GroundMap& map, const GroundMap::Place& place, const Point& point);
    void FindSlopes();

    const GlobeCells& cells;
    const GlobeCells::Cell cell;
    TVector<double> up, east, north; // in its middle
    std::array<std::array<Point, Points>, Points> points;
    bool isBare = true;
};
