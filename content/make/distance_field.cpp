/*
 * Turns a distance field into a mesh, and offers the distances to build such fields from.
 * FieldGrid samples the field at the corners of a grid; MeshField then puts one vertex into each
 * cell that the surface crosses, pulls it onto the surface, and joins the vertices of the four
 * cells around each crossed edge. Both passes rest on the same signs in the grid, so the vertices
 * must all be there before the first triangle.
 */
#include "content/make/distance_field.h"

#include "engine/core/cross.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

namespace {

// The field in the corners of cells, x first.
class FieldGrid {
public:
    // The field is kept as a reference and must outlive the grid.
    FieldGrid(const DistanceField& field, const FieldBox& box, float cell)
        : field(field)
        , low(box.low)
        , cell(cell) {
        const N5mVector size = box.high - box.low;
        // Rounded up, and one more corner than cells: a length of 1 with cells of 0.3 gives 4
        // cells and 5 corners, which reach to 1.2.
        const auto corners = [cell](float length) { return static_cast<int>(std::ceil(length / cell)) + 1; };
        counts = {corners(size.x), corners(size.y), corners(size.z)};
        values.resize(static_cast<std::size_t>(counts[0]) * static_cast<std::size_t>(counts[1]) *
                      static_cast<std::size_t>(counts[2]));
        for (int z = 0; z < counts[2]; z += Block)
            for (int y = 0; y < counts[1]; y += Block)
                for (int x = 0; x < counts[0]; x += Block)
                    FillBlock({x, y, z});
    }

    using Corner = std::array<int, 3>;
    N5mVector PlaceOf(const Corner& at) const {
        return low +
               N5mVector{static_cast<float>(at[0]), static_cast<float>(at[1]), static_cast<float>(at[2])} *
                   cell;
    }
    // With counts of 5, 4 and 3 the corner {2, 1, 1} is at (1 * 4 + 1) * 5 + 2 = 27.
    std::size_t IndexOf(const Corner& at) const {
        return (static_cast<std::size_t>(at[2]) * static_cast<std::size_t>(counts[1]) +
                static_cast<std::size_t>(at[1])) *
                   static_cast<std::size_t>(counts[0]) +
               static_cast<std::size_t>(at[0]);
    }
    // Exactly 0 counts as outside. FindCrossing splits the signs in the same way, and has to:
    // otherwise a crossed edge could have a cell without a vertex beside it.
    bool IsInside(const Corner& at) const { return values[IndexOf(at)] < 0; }

    Corner counts;
    std::vector<float> values;

private:
    static constexpr int Block = 6;

    // Most blocks are far from the surface: their middle speaks for them.
    void FillBlock(const Corner& first) {
        // The middle of corners 0 to 5 is at 2.5, and the farthest corner is 4.33 cells away from
        // it. The doubt makes that 6.93, so a field may overstate its distances by up to 1.6 times
        // before a block could hide a piece of surface. With true distances the corners of a far
        // block stay about 2.6 cells from the surface, so no crossed edge ends in one.
        constexpr float half = (Block - 1) / 2.0f, doubt = 1.6f;
        const float middle = field(PlaceOf(first) + N5mVector{half, half, half} * cell);
        const bool isFar = std::abs(middle) > doubt * std::sqrt(3.0f) * half * cell;
        for (int z = first[2]; z < std::min(first[2] + Block, counts[2]); ++z)
            for (int y = first[1]; y < std::min(first[1] + Block, counts[1]); ++y)
                for (int x = first[0]; x < std::min(first[0] + Block, counts[0]); ++x)
                    values[IndexOf({x, y, z})] = isFar ? middle : field(PlaceOf({x, y, z}));
    }

    const DistanceField& field;
    N5mVector low;
    float cell;
};

using FieldCorner = FieldGrid::Corner;

FieldCorner Beside(FieldCorner at, int axis, int steps = 1) {
    at[static_cast<std::size_t>(axis)] += steps;
    return at;
}

// The middle of where the surface crosses a cell's edges; the same as the origin without any.
bool FindCrossing(const FieldGrid& grid, const FieldCorner& cell, N5mVector& middle) {
    int count = 0;
    middle = {};
    for (int axis = 0; axis < 3; ++axis)
        for (int edge = 0; edge < 4; ++edge) {
            // The two bits of the edge choose its place on the other two axes: axis 0 with edge 3
            // runs along x at y + 1 and z + 1.
            const FieldCorner from =
                                  Beside(Beside(cell, (axis + 1) % 3, edge & 1), (axis + 2) % 3, edge >> 1),
                              to = Beside(from, axis);
            const float a = grid.values[grid.IndexOf(from)], b = grid.values[grid.IndexOf(to)];
            if ((a < 0) == (b < 0))
                continue;
            const N5mVector start = grid.PlaceOf(from);
            // Where a straight line between the two values is 0: -1 and 3 give a quarter of the
            // way. The signs differ, so a - b is not 0.
            middle += start + (grid.PlaceOf(to) - start) * (a / (a - b));
            ++count;
        }
    if (count > 0)
        middle *= 1 / static_cast<float>(count);
    return count > 0;
}

} // namespace

N5mVector SlopeOf(const DistanceField& field, const N5mVector& at) {
    constexpr float step = 0.0005f;
    // Differences over the same step to both sides. Nothing divides them by its length, because
    // Unit takes the length away in the end.
    const auto along = [&](const N5mVector& way) { return field(at + way) - field(at - way); };
    return Unit({along({step, 0, 0}), along({0, step, 0}), along({0, 0, step})});
}

MeshShape MeshField(const DistanceField& field, const FieldBox& box, float cell) {
    const FieldGrid grid(field, box, cell);
    MeshShape mesh;
    // Cells go by their lowest corner, and -1 means that the surface does not cross the cell.
    std::vector<int> vertexOf(grid.values.size(), -1);
    const FieldCorner& counts = grid.counts;
    for (int z = 0; z + 1 < counts[2]; ++z)
        for (int y = 0; y + 1 < counts[1]; ++y)
            for (int x = 0; x + 1 < counts[0]; ++x) {
                N5mVector at;
                if (!FindCrossing(grid, {x, y, z}, at))
                    continue;
                constexpr int corrections = 3;
                N5mVector slope;
                // The average of the crossings lies only near the surface. Each round goes along
                // the slope by the distance that is left, but by no more than half a cell, so a
                // field that is wrong here cannot throw a vertex farther than 1.5 cells in all.
                for (int i = 0; i < corrections; ++i) {
                    slope = SlopeOf(field, at);
                    at -= slope * std::clamp(field(at), -cell / 2, cell / 2);
                }
                vertexOf[grid.IndexOf({x, y, z})] = static_cast<int>(mesh.vertices.size());
                mesh.vertices.push_back({at, SlopeOf(field, at), 0, 0, {}, {}});
            }
    // Triangles hold their corners in 16 bits, so this has to come before any index is narrowed.
    if (mesh.vertices.size() > 65535)
        throw std::runtime_error("a field has too many corners: take larger cells, or make two of it");

    const auto add = [&](int a, int b, int c) {
        const std::array corners{static_cast<std::uint16_t>(a), static_cast<std::uint16_t>(b),
                                 static_cast<std::uint16_t>(c)};
        mesh.triangles.push_back(corners);
    };
    // Each edge that the surface crosses is in the middle of four cells.
    for (int z = 1; z + 1 < counts[2]; ++z)
        for (int y = 1; y + 1 < counts[1]; ++y)
            for (int x = 1; x + 1 < counts[0]; ++x)
                for (int axis = 0; axis < 3; ++axis) {
                    const FieldCorner from{x, y, z};
                    const bool isInside = grid.IsInside(from);
                    if (isInside == grid.IsInside(Beside(from, axis)))
                        continue;
                    const int next = (axis + 1) % 3, other = (axis + 2) % 3;
                    // The four cells go round the edge in order. Each of them has this crossed
                    // edge as its own, so none of them gives -1.
                    std::array<int, 4> corners{
                        vertexOf[grid.IndexOf(from)], vertexOf[grid.IndexOf(Beside(from, next, -1))],
                        vertexOf[grid.IndexOf(Beside(Beside(from, next, -1), other, -1))],
                        vertexOf[grid.IndexOf(Beside(from, other, -1))]};
                    if (isInside) // triangles run the other way round than the axis
                        std::ranges::reverse(corners);
                    const auto [a, b, c, d] = corners;
                    const auto between = [&](int one, int two) {
                        return (mesh.vertices[static_cast<std::size_t>(one)].position -
                                mesh.vertices[static_cast<std::size_t>(two)].position)
                            .LengthSquared();
                    };
                    // The four corners seldom lie in one plane. The shorter diagonal splits them,
                    // and both ways keep the direction in which the corners run.
                    if (between(a, c) < between(b, d)) {
                        add(a, b, c);
                        add(a, c, d);
                    } else {
                        add(a, b, d);
                        add(b, c, d);
                    }
                }
    return mesh;
}

// An estimate for unequal radii, exact for a ball: with a radius of 2, a place 3 from the centre
// gives 1.5 * 0.5 / 0.75 = 1. In the centre the slope is 0, and the smallest radius stands in. No
// radius may be 0.
float FromBall(const N5mVector& at, const N5mVector& centre, const N5mVector& radii) {
    const N5mVector away = at - centre, part{away.x / radii.x, away.y / radii.y, away.z / radii.z},
                    steep{part.x / radii.x, part.y / radii.y, part.z / radii.z};
    const float length = part.Length(), slope = steep.Length();
    return slope > 0 ? length * (length - 1) / slope : -std::min({radii.x, radii.y, radii.z});
}

// The nearest place on the line decides how thick the limb is there; the clamp makes the round
// ends. The two ends must differ, as their distance divides.
float FromLimb(const N5mVector& at, const N5mVector& from, const N5mVector& to, float thick, float thin) {
    const N5mVector way = to - from, away = at - from;
    const float part = std::clamp(away.DotWith(way) / way.LengthSquared(), 0.0f, 1.0f);
    return (away - way * part).Length() - std::lerp(thick, thin, part);
}

// Only where the two differ by less than the width does it go below the smaller one. Two zeros
// with a width of 0.4 give -0.1, a quarter of the width. The width must be above 0.
float Blend(float one, float other, float width) {
    const float near = std::max(width - std::abs(one - other), 0.0f);
    return std::min(one, other) - near * near / (4 * width);
}

// Turning the signs makes the larger of from and -away out of the smaller one: a place 1 deep in
// the body and 0.5 deep in what is taken away gets 0.5, outside.
float Carve(float from, float away, float width) { return -Blend(-from, away, width); }
