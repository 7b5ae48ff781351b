/*
 * Describes an equipment type that gives off smoke, as a list of elements. An element has its own
 * texture, placement and motion numbers, and the numbers stay zero until they are set.
 */
#pragma once

#include "engine/core/arrays.h"
#include "engine/core/vector.h"
#include "world/equipment.h"

struct dmSmokingObjectInfo : dmEquipmentInfo {
    struct SmokeElement {
        float LifeTime = 0;
        float Velocity = 0;
        float Size = 0;
        float AngularVelocity = 0;
        float Radius = 0;
        float Angle = 0;
        float VelocityRandRange = 0;
        float Freq = 0;
        N5String Texture;
        N5mVector Axis;
        N5mVector Position;
        N5mVector Normal;
    };

    dmSmokingObjectInfo()
        : dmEquipmentInfo(EquipmentKind::SmokingObject) {}

    TArray<SmokeElement> Smokes;
};
