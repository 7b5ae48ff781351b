#pragma once

#include "content/make/shapes.h"

// Fewer triangles for what is seen from far away.

using MeshTriangles = std::vector<std::array<std::uint16_t, 3>>;

// Whatever lies in one cell of a grid meets in one of the mesh's own vertices.
MeshTriangles Coarsened(const MeshShape& mesh, float cell);

struct LevelledMesh {
    std::vector<MeshVertex> vertices;
    std::vector<MeshTriangles> levels; // the finest first
    // Where the second level and the last one begin, as the game measures them; the others lie between.
    float nearDistance = 0, farDistance = 0;
};

// In metres from the eye. A cell of a thousandth of the distance is hardly a pixel wide.
float LevelDistance(float metres);

LevelledMesh WithLevels(const MeshShape& mesh, float radius);
