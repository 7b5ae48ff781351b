#pragma once

#include "engine/core/vector.h"

// Effects with the render mask 16 are drawn in two passes: by the location those that are far from the
// camera, by the frame those that are near. Whoever runs one of the passes says so first.
struct NearFarSplit {
    float radius = 0; // metres
    bool inner = false;
    // Clouds part the far ones once more: only what is so far away in this direction, as the eye sees it.
    N5mVector towards{};
    float from = 0;

    bool Takes(const N5mVector& seen) const {
        return (seen.LengthSquared() <= radius * radius) == inner && seen.DotWith(towards) >= from;
    }
};
inline NearFarSplit nearFarSplit;
