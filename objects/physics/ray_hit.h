#pragma once

#include "engine/core/vector.h"

class Collidable;

// The question and the answer of a segment test.
struct RayHit {
    enum Query : int { NoQuery = 0, SolverQuery = 1, ShotQuery = 2 };

    // In: the asker's own, or the one to leave out. Out: what was hit, if it has one.
    Collidable* collidable = nullptr;
    TVector<double> point;
    N5mVector normal;          // of unit length, out of what was hit
    N5mVector surfaceVelocity; // of what was hit
    float restitution = 0.025f;
    float friction = 0.1f;
    float impactFactor = 1;
    int queryKind = NoQuery;
    float duration = 0; // in: seconds that a shot took for the way; what flies was elsewhere when it began
};
