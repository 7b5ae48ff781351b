#pragma once

#include "engine/core/vector.h"

// Effects with the render mask 16 are drawn in two passes: by the location those that are far from the
// camera, by the frame those that are near. Whoever runs one of the passes says so first.
struct NearFarSplit {
    float radius = 0; // metres
    bool inner = false;
    // Clouds part the far ones once more: they leave in sight what is so far below the camera. The direction
    // is that which the eye sees.
    N5mVector down{};
    float from = 0, to = 0;
    bool hidden = false; // those that they hide are meant

    bool Takes(const N5mVector& seen) const {
        const float below = seen.DotWith(down);
        return (seen.LengthSquared() <= radius * radius) == inner && (below < from || below > to) == hidden;
    }
};
inline NearFarSplit nearFarSplit;
