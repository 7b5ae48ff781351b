#pragma once

#include "engine/core/matrix.h"

#include <array>
#include <vector>

// Surfaces for models, in metres: x to the right, y up, z ahead. Every shape is closed, so its outside is
// known. Texture coordinates count tiles: one repeat of a texture for so many metres.

struct Corner {
    N5mVector position;
    float u = 0, v = 0;
};
using Triangle = std::array<Corner, 3>;
using Line = std::vector<N5mVector>;

N5mVector Unit(const N5mVector& vector); // the same direction, of length 1

struct Shape {
    std::vector<Triangle> triangles;

    Shape& Add(const Shape& other);
    Shape Placed(const N5mMatrix& matrix) const;
    Shape Moved(float x, float y, float z) const;
    Shape Turned(char axis, double degrees) const;
    Shape Mirrored() const; // left for right
};

// A skin over closed lines that follow each other, with flat ends.
Shape Skin(const std::vector<Line>& rings, float tile);

// Turned on a lathe round z. A profile of {z, radius} from end to end; it may go back inside, as a nozzle
// does.
struct Turning {
    float z, radius;
};
Shape Lathe(const std::vector<Turning>& profile, int sides, float tile);
// A ring round z whose section is a box with cut edges.
Shape Ring(float radius, float width, float depth, int sides, float tile);

Shape Box(float width, float height, float depth, float tile, float cutEdge = 0);

// Across two directions, which are half of its width and height. One repeat of a texture covers it.
Shape Sheet(const N5mVector& middle, const N5mVector& right, const N5mVector& up);

// So many of it round z, the first one turned by the start, in degrees.
Shape RoundIt(const Shape& shape, int count, double start = 0);

// Slices of a body along z, made smooth in between. A roundness of 2 is an ellipse, more is boxier.
struct Slice {
    float z, halfWidth, top, bottom;
    float y = 0, roundness = 2.4f;
};
Shape Body(const std::vector<Slice>& slices, float tile, int sides = 24, int steps = 5);

// Slices of a wing along x.
struct WingSlice {
    float x, y, front, back, thickness;
};
Shape Wing(const std::vector<WingSlice>& slices, float tile);

// ---- What a mesh needs of a shape

struct MeshVertex {
    N5mVector position, normal;
    float u, v;
    N5mVector tangent, binormal;
    bool operator==(const MeshVertex&) const = default;
};
struct MeshShape {
    std::vector<MeshVertex> vertices;
    std::vector<std::array<std::uint16_t, 3>> triangles;
};
// Faces that meet at less than the crease, in degrees, share their normals.
MeshShape MakeMesh(const Shape& shape, double crease);
