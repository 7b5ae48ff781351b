#pragma once

#include "engine/core/arrays.h"
#include "world/location_object.h"

// A fence that tells who comes and goes.
class dmPerimeter : public dmLocationObject {
public:
    dmPerimeter()
        : dmLocationObject(ObjectKind::Perimeter) {}

    float Height = 0;
    TArray<N5mVector> Points;
    N5String Event;
    TArray<N5String> Insiders; // names of the objects inside
};
