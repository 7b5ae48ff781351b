#pragma once

#include "effects/silhouettes.h"

// Objects too far away for an outline, drawn together as points.
class PointSiluettes : public SilhouettePoints {
public:
    virtual ~PointSiluettes() = default;

    virtual void Flush() = 0;
};
