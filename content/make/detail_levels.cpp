/*
 * Thins out a mesh for the distance while its vertices stay one shared list. WithLevels turns the
 * radius into distances, LevelSteps turns these into cell sizes, and Coarsened makes one list of
 * triangles for each size, so a level is just another set of indices. WriteLevels then puts out
 * the indices and, for several levels, the table that tells them apart; ChunkOf names the chunk by
 * the same test.
 */
#include "content/make/detail_levels.h"

#include "content/make/model_writer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <map>
#include <set>

namespace {

using Cell = std::array<int, 3>;

// Floor and not a bare cast, which would send -0.5 and 0.5 both to cell 0 and make the cells
// around the origin twice as wide.
Cell CellOf(const N5mVector& place, float size) {
    const auto part = [size](float value) { return static_cast<int>(std::floor(value / size)); };
    return {part(place.x), part(place.y), part(place.z)};
}

// The vertices of a cell that lie nearest to its middle. They differ in their normals.
std::vector<std::uint16_t> FindMeeting(const MeshShape& mesh, const std::vector<std::uint16_t>& members) {
    N5mVector middle;
    for (const std::uint16_t member : members)
        middle += mesh.vertices[member].position;
    // There is at least one member, as a cell comes into the map together with its first vertex.
    middle *= 1 / static_cast<float>(members.size());
    const auto place = [&](std::uint16_t member) { return mesh.vertices[member].position; };
    const N5mVector nearest = place(*std::ranges::min_element(
        members, {}, [&](std::uint16_t member) { return (place(member) - middle).LengthSquared(); }));
    std::vector<std::uint16_t> meeting;
    std::ranges::copy_if(members, std::back_inserter(meeting),
                         [&](std::uint16_t member) { return place(member) == nearest; });
    return meeting;
}

} // namespace

MeshTriangles Coarsened(const MeshShape& mesh, float size) {
    std::map<Cell, std::vector<std::uint16_t>> cells;
    const auto cellOf = [&](std::uint16_t vertex) { return CellOf(mesh.vertices[vertex].position, size); };
    for (std::size_t i = 0; i < mesh.vertices.size(); ++i)
        cells[cellOf(static_cast<std::uint16_t>(i))].push_back(static_cast<std::uint16_t>(i));
    // From here on a cell holds just its meeting vertices, which all lie at one place.
    for (auto& [cell, members] : cells)
        members = FindMeeting(mesh, members);

    MeshTriangles coarse;
    std::set<std::array<Cell, 3>> known;
    for (const auto& triangle : mesh.triangles) {
        std::array<Cell, 3> corners{cellOf(triangle[0]), cellOf(triangle[1]), cellOf(triangle[2])};
        // Two corners in one cell would meet in one place, and nothing would be left of the
        // triangle's area.
        if (corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0])
            continue;
        // With the smallest cell first, BCA and ABC are one key, while ACB, which is seen from
        // behind, stays another.
        std::ranges::rotate(corners, std::ranges::min_element(corners)); // the side that is seen stays
        if (!known.insert(corners).second)
            continue;
        auto& made = coarse.emplace_back();
        std::ranges::transform(triangle, made.begin(), [&](std::uint16_t vertex) {
            // Of the vertices at the meeting place it takes the one whose normal is most like the
            // old one, so that a hard edge stays hard.
            return *std::ranges::max_element(cells[cellOf(vertex)], {}, [&](std::uint16_t meeting) {
                return mesh.vertices[meeting].normal.DotWith(mesh.vertices[vertex].normal);
            });
        });
    }
    return coarse;
}

LevelSteps::LevelSteps(float nearest, float farthest) {
    constexpr int count = 7;
    // Both ends are included: 25 and 130 metres give steps of 17.5 metres and cells from 0.03125
    // to 0.1625.
    for (int i = 0; i < count; ++i)
        cells.push_back(CellAt(std::lerp(nearest, farthest, static_cast<float>(i) / (count - 1))));
    constexpr float finest = 0.005f; // of the game's detail factors
    nearDistance = nearest * finest;
    farDistance = farthest * finest;
}

// The middle one of the three sides of the box around the mesh: 10 by 2 by 1 gives 2. There must
// be at least one vertex.
static float GetGirth(const MeshShape& mesh) {
    N5mVector least = mesh.vertices[0].position, most = least;
    for (const MeshVertex& vertex : mesh.vertices) {
        const N5mVector& at = vertex.position;
        least = {std::min(least.x, at.x), std::min(least.y, at.y), std::min(least.z, at.z)};
        most = {std::max(most.x, at.x), std::max(most.y, at.y), std::max(most.z, at.z)};
    }
    std::array sides{most.x - least.x, most.y - least.y, most.z - least.z};
    std::ranges::sort(sides);
    return sides[1];
}

LevelledMesh WithLevels(const MeshShape& mesh, float radius, float scale) {
    constexpr std::size_t few = 100; // triangles, which cost nothing
    if (mesh.triangles.size() < few)
        return {mesh.vertices, {mesh.triangles}};
    constexpr float mast = 8; // times its girth, from the middle to an end
    // A radius of 20 with a girth of 2 is over the limit of 16, so it counts as 4.
    if (const float girth = GetGirth(mesh); radius > mast * girth)
        radius = 2 * girth; // it looks as small as it is thick
    const LevelSteps steps(25 * radius * scale, 130 * radius * scale);
    LevelledMesh made{mesh.vertices, {mesh.triangles}, steps.nearDistance, steps.farDistance};
    // The cells are in metres of the location and the mesh is in its own units, hence the
    // division. The scale cancels out here: the first cell is a 32nd of the radius at any scale,
    // and only the distances grow with it.
    for (const float cell : steps.cells)
        made.levels.push_back(Coarsened(mesh, cell / scale));
    return made;
}

// ---- In the file

const char* ChunkOf(const LevelledMesh& mesh) { return mesh.levels.size() > 1 ? "OBJR" : "OBJI"; }

int CountIndices(const LevelledMesh& mesh) {
    std::size_t triangles = 0;
    for (const MeshTriangles& level : mesh.levels)
        triangles += level.size();
    return static_cast<int>(3 * triangles);
}

void WriteLevels(ModelWriter& file, const LevelledMesh& mesh) {
    for (const MeshTriangles& level : mesh.levels)
        for (const auto& triangle : level)
            for (const std::uint16_t index : triangle)
                file.Add(static_cast<std::int16_t>(index));
    if (mesh.levels.size() < 2)
        return;
    // The table has a start and a number of triangles for each level. The start counts indices:
    // levels of 200 and 50 triangles give 0, 200 and 600, 50.
    file.Add(mesh.nearDistance, mesh.farDistance, static_cast<int>(mesh.levels.size()));
    int start = 0;
    for (const MeshTriangles& level : mesh.levels) {
        file.Add(start, static_cast<int>(level.size()));
        start += static_cast<int>(3 * level.size());
    }
}
