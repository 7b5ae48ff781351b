#include "planets/land_squares.h"

#include "planets/land_shader.h"

#include <gtest/gtest.h>

#include <cmath>
#include <set>

// Hills keep their cells and level ground takes few triangles. Between them no gap may open: each side of a
// triangle is that of another, too, but round the whole and round what is left out.
TEST(LandSquares, FitTogetherWhereverTheyAreLarge) {
    constexpr int cells = LandSquares::Cells, points = LandSquares::Points, hillsFrom = 48;
    constexpr int left = 14, low = 17; // of the finer grid
    std::vector<LandVertex> vertices;
    for (int i = 0; i < points * points; ++i) {
        const auto x = static_cast<float>(i % points), y = static_cast<float>(i / points);
        const float height = x > hillsFrom ? 100 + 9 * std::sin(2 * x + y) : 100;
        vertices.push_back({{10 * x, height, 10 * y}, {0, 1, 0}, 0, 0, 0, 0, height});
    }
    LandSquares squares(vertices, 10, {});
    squares.LeaveOut(left, low);
    std::vector<std::uint16_t> triangles;
    squares.AddTriangles(0, 0, cells, triangles);

    std::set<std::pair<int, int>> sides;
    int level = 0;
    for (std::size_t i = 0; i < triangles.size(); ++i) {
        const int from = triangles[i], to = triangles[i % 3 == 2 ? i - 2 : i + 1];
        EXPECT_TRUE(sides.insert({from, to}).second) << from << ' ' << to;
        level += i % 3 == 0 && from % points < hillsFrom;
    }
    const auto isEdge = [](int from, int to) {
        const auto lie = [&](int column, int row, int width) { // on the sides of such a square
            const auto on = [width](int a, int b, int begin) {
                return a == b && (a == begin || a == begin + width);
            };
            return on(from % points, to % points, column) || on(from / points, to / points, row);
        };
        return lie(0, 0, cells) || lie(left, low, cells / 2);
    };
    for (const auto& [from, to] : sides)
        EXPECT_TRUE(sides.contains({to, from}) || isEdge(from, to)) << from << ' ' << to;
    EXPECT_LT(level, cells * hillsFrom / 2);
    EXPECT_GE(static_cast<int>(triangles.size()) / 3 - level, 2 * cells * (cells - hillsFrom) - 2 * cells);
}
