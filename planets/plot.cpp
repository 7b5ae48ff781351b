/*
 * Looks at the ground of one cell on a grid of 14 by 14 places, and answers for any place between
 * them. The constructor has to keep its order: all heights first, then the slopes, which need the
 * neighbours' heights, then the forest, which needs the slopes. Afterwards nothing changes, and
 * SpotAt only blends what is stored.
 */
#include "planets/plot.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr double Shore = 5; // metres above the sea

}

Plot::Plot(const GroundMap& map, const GlobeCells& cells, const GlobeCells::Cell& cell)
    : cells(cells)
    , cell(cell)
    , up(WayTo(0.5, 0.5))
    , east(WayTo(0.5, 1) - WayTo(0.5, 0))
    , north(WayTo(1, 0.5) - WayTo(0, 0.5)) {
    // Differences of unit vectors are very short across a cell. They need length 1, as slopes in
    // metres a metre are multiplied by them and taken from up.
    east.Normalize();
    north.Normalize();
    const auto placeOf = [&](std::size_t j, std::size_t i) {
        constexpr double apart = 1.0 / (Points - 1);
        return GroundMap::PlaceOf(WayTo(static_cast<double>(j) * apart, static_cast<double>(i) * apart));
    };
    for (std::size_t j = 0; j < Points; ++j)
        for (std::size_t i = 0; i < Points; ++i)
            points[j][i].ground = map.SurfaceAt(placeOf(j, i));
    FindSlopes();
    for (std::size_t j = 0; j < Points; ++j)
        for (std::size_t i = 0; i < Points; ++i) {
            points[j][i].density = BuildForestDensity(map, placeOf(j, i), points[j][i]);
            // It stays true only if no point has trees. As SpotAt blends between points, there
            // can't be any between them either.
            isBare = isBare && points[j][i].density <= 0;
        }
}

void Plot::FindSlopes() {
    // Points to the north are 150 / 13, about 11.5 metres apart. To the east it depends on the
    // cell's row.
    const double apart = Size / (Points - 1), apartEast = cells.GetWidth(cell.first) / (Points - 1);
    for (std::size_t j = 0; j < Points; ++j)
        for (std::size_t i = 0; i < Points; ++i) {
            // Inside the grid the slope is taken over two steps, at its edges over one: for i = 0
            // left is 0 and right is 1. Dividing by right - left keeps both right.
            const std::size_t left = i - (i > 0), right = i + (i + 1 < Points), low = j - (j > 0),
                              high = j + (j + 1 < Points);
            points[j][i].slopeEast = (points[j][right].ground.height - points[j][left].ground.height) /
                                     (static_cast<double>(right - left) * apartEast);
            points[j][i].slopeNorth = (points[high][i].ground.height - points[low][i].ground.height) /
                                      (static_cast<double>(high - low) * apart);
        }
}

// None stand on beaches and high hills, where the ground is steep, and in special areas.
double Plot::BuildForestDensity(const GroundMap& map, const GroundMap::Place& place, const Point& point) {
    if (point.ground.height < Shore)
        return 0;
    const double steepness = point.slopeEast * point.slopeEast + point.slopeNorth * point.slopeNorth,
                 flatness = std::pow(1 + steepness, -9); // the upward part of the normal, to the 18th
    // Trees thin out over the last 400 metres below the tree line, and end where own reaches a
    // third. Slopes up to about 0.2 cost nothing; at 0.3 flatness is 0.46, which leaves 0.42 of
    // them.
    return map.ForestAt(place) * std::clamp((map.GetTreeLine() - point.ground.height) / 400, 0.0, 1.0) *
           std::min(2 * flatness * flatness, 1.0) * std::max(1 - 3 * point.ground.own, 0.0);
}

Plot::Spot Plot::SpotAt(double toNorth, double toEast) const {
    const double y = toNorth * (Points - 1), x = toEast * (Points - 1);
    // At the far edge, 1, y is 13: j is held at 12 and v becomes 1, so j + 1 stays in the grid.
    const std::size_t j = std::min(static_cast<std::size_t>(y), std::size_t(Points - 2)),
                      i = std::min(static_cast<std::size_t>(x), std::size_t(Points - 2));
    const double v = y - static_cast<double>(j), u = x - static_cast<double>(i);
    const auto between = [&](auto value) {
        return std::lerp(std::lerp(value(points[j][i]), value(points[j][i + 1]), u),
                         std::lerp(value(points[j + 1][i]), value(points[j + 1][i + 1]), u), v);
    };
    // Height and density are blended, but the normal is that of the lower corner point alone.
    Spot spot{between([](const Point& point) { return point.ground.height; }),
              between([](const Point& point) { return point.density; }),
              (up - east * points[j][i].slopeEast - north * points[j][i].slopeNorth).ToFloat()};
    NormalizeFloatVector(spot.normal, spot.normal);
    return spot;
}
