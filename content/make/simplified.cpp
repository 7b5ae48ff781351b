/*
 * Makes a coarser list of triangles for a mesh by moving places onto their neighbours; the result
 * refers to vertices of the given mesh and adds none. The constructor joins vertices at the same
 * position into places, gathers the planes around each and marks the places that must stay. Run
 * then goes over them in rounds: FindTarget picks a neighbour that KeepsSides accepts, and Move
 * carries it out. At the end VertexAt chooses a mesh vertex for each remaining corner.
 */
#include "content/make/detail_levels.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <set>

namespace {

struct Plane {
    N5mVector normal;
    float away; // from the origin

    float DistanceOf(const N5mVector& place) const { return std::abs(normal.DotWith(place) - away); }
};

// Moves one place after the other onto a neighbour. Each keeps the planes of all surfaces that it stands for.
class Simplifier {
public:
    explicit Simplifier(const MeshShape& mesh)
        : mesh(mesh) {
        // Only exactly equal positions become one place; the rounding in MakeMesh helps them to be
        // equal.
        std::map<std::array<float, 3>, int> known;
        for (const MeshVertex& vertex : mesh.vertices) {
            const N5mVector& at = vertex.position;
            const auto [entry, isNew] = known.try_emplace({at.x, at.y, at.z}, static_cast<int>(known.size()));
            if (isNew)
                places.push_back({at, vertex.u, vertex.v});
            Place& place = places[Index(entry->second)];
            // Different texture coordinates in one place mean a seam of the picture, which would
            // be dragged along if the place moved. Different normals alone do not hold it.
            place.stays |= std::abs(vertex.u - place.u) + std::abs(vertex.v - place.v) > 0.001f;
            placeOf.push_back(entry->second);
            place.vertices.push_back(static_cast<std::uint16_t>(placeOf.size() - 1));
        }
        std::map<std::pair<int, int>, int> edges; // how many triangles have them
        for (const auto& triangle : mesh.triangles) {
            const std::array<int, 3> corners{placeOf[triangle[0]], placeOf[triangle[1]],
                                             placeOf[triangle[2]]};
            if (IsFlat(corners))
                continue;
            const Plane plane = PlaneOf(corners);
            for (const std::size_t i : {0, 1, 2}) {
                places[Index(corners[i])].planes.push_back(plane);
                places[Index(corners[i])].triangles.push_back(static_cast<int>(triangles.size()));
                // Sorted, so that an edge is the same in whichever direction a triangle runs along
                // it.
                ++edges[std::minmax(corners[i], corners[(i + 1) % 3])];
            }
            triangles.push_back({corners, triangle});
        }
        // Inside a closed surface an edge has two triangles; one means a border, more a branching.
        // Both ends stay, though others may still move onto them.
        for (const auto& [edge, count] : edges)
            if (count != 2)
                places[Index(edge.first)].stays = places[Index(edge.second)].stays = true;
    }

    MeshTriangles Run(float error) {
        constexpr int rounds = 6; // those that matter least go first
        for (int round = 1; round <= rounds; ++round) {
            // An error of 0.06 allows 0.01 in the first round and all of it in the sixth.
            const float allowed = error * static_cast<float>(round) / rounds;
            for (int place = 0; place < static_cast<int>(places.size()); ++place)
                if (const int target = FindTarget(place, allowed); target >= 0)
                    Move(place, target);
        }
        MeshTriangles made;
        for (const Face& face : triangles)
            if (!IsFlat(face.corners))
                made.push_back({VertexAt(face, 0), VertexAt(face, 1), VertexAt(face, 2)});
        return made;
    }

private:
    struct Place {
        N5mVector at;
        float u, v;
        bool stays = false; // at an edge of the surface, or of its picture
        std::vector<std::uint16_t> vertices{};
        std::vector<Plane> planes{};
        std::vector<int> triangles{};
    };
    struct Face {
        std::array<int, 3> corners;
        std::array<std::uint16_t, 3> vertices; // that it had in the mesh
    };

    static std::size_t Index(int number) { return static_cast<std::size_t>(number); }
    // Asks whether corners have become the same place, not whether the area is small.
    static bool IsFlat(const std::array<int, 3>& corners) {
        return corners[0] == corners[1] || corners[1] == corners[2] || corners[2] == corners[0];
    }

    N5mVector NormalOf(const std::array<int, 3>& corners) const {
        const N5mVector &a = places[Index(corners[0])].at, &b = places[Index(corners[1])].at,
                        &c = places[Index(corners[2])].at;
        N5mVector normal;
        (b - a).Cross(normal, c - a);
        const float length = normal.Length();
        // Without an area the normal stays zero, and so does its cosine with any other. KeepsSides
        // therefore refuses a move that squashes a triangle to a line.
        return length > 0 ? normal * (1 / length) : normal;
    }
    Plane PlaneOf(const std::array<int, 3>& corners) const {
        const N5mVector normal = NormalOf(corners);
        return {normal, normal.DotWith(places[Index(corners[0])].at)};
    }

    // The neighbour that changes least; below 0 without one that is good enough.
    int FindTarget(int from, float allowed) const {
        const Place& place = places[Index(from)];
        if (place.stays || place.triangles.empty())
            return -1;
        std::set<int> neighbours;
        for (const int triangle : place.triangles)
            for (const int corner : triangles[Index(triangle)].corners)
                if (corner != from)
                    neighbours.insert(corner);
        int best = -1;
        for (const int neighbour : neighbours) {
            float error = 0;
            // These include the planes taken over from places that moved here before, so the
            // distance is measured from the original surfaces and small errors do not add up
            // unnoticed.
            for (const Plane& plane : place.planes)
                error = std::max(error, plane.DistanceOf(places[Index(neighbour)].at));
            if (error > allowed || !KeepsSides(from, neighbour, neighbours))
                continue;
            // Another neighbour now has to be at least as good; with equal errors the later one
            // wins.
            allowed = error;
            best = neighbour;
        }
        return best;
    }

    // No triangle turns over, and the surface stays one: both have only two neighbours in common.
    bool KeepsSides(int from, int target, const std::set<int>& neighbours) const {
        constexpr float leastCosine = 0.5f;
        std::set<int> common;
        for (const int triangle : places[Index(target)].triangles)
            for (const int corner : triangles[Index(triangle)].corners)
                if (corner != target && neighbours.contains(corner))
                    common.insert(corner);
        // The ends of an edge share the far corners of its two triangles; a third common neighbour
        // would let the move fold two parts of the surface together. Triangles that hold both
        // places vanish and need no test, while the others must turn by less than 60 degrees.
        return common.size() == 2 && std::ranges::all_of(places[Index(from)].triangles, [&](int triangle) {
                   std::array<int, 3> corners = triangles[Index(triangle)].corners;
                   const N5mVector before = NormalOf(corners);
                   std::ranges::replace(corners, from, target);
                   return IsFlat(corners) || before.DotWith(NormalOf(corners)) > leastCosine;
               });
    }

    void Move(int from, int to) {
        Place &place = places[Index(from)], &target = places[Index(to)];
        for (const int triangle : place.triangles) {
            std::array<int, 3>& corners = triangles[Index(triangle)].corners;
            // After this the corners no longer name the old place, so the erase below cannot touch
            // the list that the loop walks through.
            std::ranges::replace(corners, from, to);
            if (IsFlat(corners))
                for (const int corner : corners)
                    std::erase(places[Index(corner)].triangles, triangle);
            else
                target.triangles.push_back(triangle);
        }
        target.planes.insert(target.planes.end(), place.planes.begin(), place.planes.end());
        // An empty list marks the place as gone, and FindTarget passes over it from then on.
        place.triangles.clear();
    }

    // Of all vertices there, the one that is most like what the corner had.
    std::uint16_t VertexAt(const Face& face, std::size_t corner) const {
        const MeshVertex& had = mesh.vertices[face.vertices[corner]];
        std::uint16_t best = 0;
        float least = 0;
        bool any = false;
        // Move hands no vertices over, so all candidates lie exactly where the corner is now. One
        // with the same normal and u off by 0.1 scores 0.1 and beats one with the same texture but
        // a cosine of 0.8, which scores 0.2.
        for (const std::uint16_t i : places[Index(face.corners[corner])].vertices) {
            const MeshVertex& vertex = mesh.vertices[i];
            const float difference = 1 - vertex.normal.DotWith(had.normal) + std::abs(vertex.u - had.u) +
                                     std::abs(vertex.v - had.v);
            if (any && difference >= least)
                continue;
            any = true;
            least = difference;
            best = i;
        }
        return best;
    }

    // Not a copy: the mesh must outlive this object.
    const MeshShape& mesh;
    std::vector<int> placeOf; // by vertex
    std::vector<Place> places;
    std::vector<Face> triangles;
};

} // namespace

// Run uses up the places and triangles, so each call builds its own Simplifier.
MeshTriangles Simplified(const MeshShape& mesh, float error) { return Simplifier(mesh).Run(error); }
