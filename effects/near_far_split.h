#pragma once

#include "engine/core/vector.h"

#include <functional>

// Effects with the render mask 16 are drawn in two passes: by the location those that are far from the
// camera, by the frame those that are near. To be set before each pass.
struct NearFarSplit {
    float radius = 0; // metres
    bool inner = false;
    // Clouds part the far ones once more. The place is where the eye sees it.
    std::function<bool(const N5mVector& seen)> isBehindClouds = {};
    bool behindClouds = false; // those are meant

    bool Takes(const N5mVector& seen) const {
        return (seen.LengthSquared() <= radius * radius) == inner &&
               (isBehindClouds && isBehindClouds(seen)) == behindClouds;
    }
};
inline NearFarSplit nearFarSplit;
