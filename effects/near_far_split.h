#pragma once

#include "engine/core/vector.h"

#include <cstdint>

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

// The render mask of what stands among ships and buildings. In a field of asteroids it isn't divided: the
// rocks would not cover the near half any more.
std::uint32_t ChooseLocationMask();
