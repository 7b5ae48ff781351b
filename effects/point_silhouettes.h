#pragma once

#include "effects/silhouettes.h"

#include <memory>

// Objects too far away for an outline, drawn together as points.
class PointSiluettes : public SilhouettePoints {
public:
    virtual ~PointSiluettes() = default;

    virtual void Flush() = 0; // draws them all and forgets them
};

std::unique_ptr<PointSiluettes> MakePointSiluettes();
