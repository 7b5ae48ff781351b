#pragma once

#include "engine/core/vector.h"
#include "platform/graphics.h"

// A corner of a globe's grid.
struct GlobeVertex {
    N5mVector position; // of unit length: the normal, too
    float u, v;         // once round half the globe; up to the north
};
