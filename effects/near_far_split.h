#pragma once

#include "engine/core/vector.h"

// Effects with the render mask 16 are drawn in two passes: by the location those that are far from the
// camera, by the frame those that are near. Whoever runs one of the passes says so first.
struct NearFarSplit {
    float radius = 0; // metres
    bool inner = false;

    bool Takes(const N5mVector& fromCamera) const {
        return (fromCamera.LengthSquared() <= radius * radius) == inner;
    }
};
inline NearFarSplit nearFarSplit;
