#pragma once

#include "content/make/shapes.h"

#include <functional>

// Round things of one piece, such as a body: how far a place is from the surface, less than 0 inside. It may
// be a little wrong far from the surface, where only its sign and its size count.
using DistanceField = std::function<float(const N5mVector& at)>;

struct FieldBox {
    N5mVector low, high; // the whole surface lies between them
};
// Its surface, with corners so far from each other. Texture coordinates and their directions are left empty.
MeshShape MeshField(const DistanceField& field, const FieldBox& box, float cell);
N5mVector SlopeOf(const DistanceField& field, const N5mVector& at); // away from the surface, of length 1

// ---- Distances to put together

float FromBall(const N5mVector& at, const N5mVector& centre, const N5mVector& radii);
// From one place to another, with round ends.
float FromLimb(const N5mVector& at, const N5mVector& from, const N5mVector& to, float thick, float thin);
// Both as one, with a hollow as wide as the blend instead of the edge between them.
float Blend(float one, float other, float width);
// The one without the other, with an edge as round as the blend.
float Carve(float from, float away, float width);
