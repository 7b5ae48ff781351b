/*
 * Checks that the cells found round a place on a globe come once each, cover what lies within
 * reach, and are found again from a point inside them.
 */
#include "planets/globe_cells.h"

#include "engine/core/random.h"
#include "engine/core/spherical.h"

#include <gtest/gtest.h>

#include <numbers>
#include <set>

TEST(GlobeCells, AreFoundOnAllSides) {
    constexpr double size = 100, radius = 6000;
    constexpr int reach = 8;
    const GlobeCells cells(size, radius);
    Random random(3);
    // Between -1 and 1.
    const auto chance = [&] { return static_cast<double>(random.Next()) / Random::Max * 2 - 1; };
    // Both poles, near by them, and where the columns begin anew.
    for (const double polar : {0.0, 0.02, 0.1, 1.0, 1.57, 3.05, std::numbers::pi})
        for (const double azimuth : {0.7, std::numbers::pi}) {
            const TVector<double> place = SphericalToDirection({polar, azimuth}) * radius;
            const auto found = cells.FindRound(place, reach);
            const std::set<GlobeCells::Cell> round(found.begin(), found.end());
            EXPECT_EQ(round.size(), found.size()) << "none comes twice";
            for (int i = 0; i < 500; ++i) {
                TVector<double> aside{chance(), chance(), chance()};
                aside.Normalize();
                // 700 away, one cell less than the reach of 8. Aside may point up or down as well,
                // so Find also gets points off the sphere.
                EXPECT_TRUE(round.contains(cells.Find(place + aside * ((reach - 1) * size))))
                    << polar << " " << azimuth;
            }
            // Neither 0.3 nor 0.7 is on a cell's edge, where rounding could choose the neighbour.
            for (const GlobeCells::Cell& cell : found)
                EXPECT_EQ(cells.Find(cells.WayTo(cell, 0.3, 0.7)), cell);
        }
}
