#pragma once

#include "planets/ground_map.h"

#include <array>

// The ground on which a grove stands: a cell of a lattice along the latitudes. Places in it go from 0 to 1,
// to the north and to the east.
class Plot {
public:
    static constexpr double Size = 150; // metres
    static int CountColumns(int ring,
                            double radius); // in a ring, of which the first one is at the south pole

    Plot(const GroundMap& map, double radius, int ring, int column);

    TVector<double> WayTo(double toNorth, double toEast) const; // from the planet's centre, of unit length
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

    const double radius; // metres
    const int ring, column, columns;
    TVector<double> up, east, north; // in its middle
    std::array<std::array<Point, Points>, Points> points;
    bool isBare = true;
};
