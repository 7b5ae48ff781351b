#pragma once

#include "engine/core/arrays.h"
#include "world/location_object.h"

// The course of a race.
class dmTrack : public dmLocationObject {
public:
    struct Flag {
        N5mVector Position;
        float Radius = 0;
        int WayPoints = 0;
        float DeadZone = 0;
        N5String Color;
        float FadeZone = 0.1f;
    };

    dmTrack()
        : dmLocationObject(ObjectKind::Track) {}

    N5String StartModel;
    N5String FinishModel;
    N5String CheckPointModel;
    TArray<Flag> Flags;
};
