#pragma once

#include "content/make/shapes.h"

class ModelWriter;

// Fewer triangles for what is seen from far away.

using MeshTriangles = std::vector<std::array<std::uint16_t, 3>>;

// Whatever lies in one cell of a grid meets in one of the mesh's own vertices.
MeshTriangles Coarsened(const MeshShape& mesh, float cell);
// Between some of the mesh's own vertices. None of its surfaces moves by more than the error, and none
// closes: for round things of which many pixels are seen.
MeshTriangles Simplified(const MeshShape& mesh, float error);

struct LevelledMesh {
    std::vector<MeshVertex> vertices;
    std::vector<MeshTriangles> levels; // the finest first
    // Where the second level and the last one begin, as the game measures them; the others lie between.
    float nearDistance = 0, farDistance = 0;
};

// When a level is good enough: a cell is hardly wider than a pixel.
struct LevelSteps {
    LevelSteps(float nearest, float farthest); // metres from the eye

    static float CellAt(float metres) { return metres / 800; }

    std::vector<float> cells; // of all levels but the finest
    float nearDistance, farDistance;
};

// The scale is that of the mesh's node: the game measures how far it is in metres of the location.
LevelledMesh WithLevels(const MeshShape& mesh, float radius, float scale = 1);

// ---- In the file

const char* ChunkOf(const LevelledMesh& mesh);
int CountIndices(const LevelledMesh& mesh);
void WriteLevels(ModelWriter& file, const LevelledMesh& mesh); // behind the vertices
