#pragma once

#include "world/location_object.h"

class dmGate : public dmLocationObject {
public:
    dmGate()
        : dmLocationObject(ObjectKind::Gate) {}

    N5String MirrorGroup;
    N5String MirrorAxis;
    float RingRadius = 0;
    bool Immortal = true;
    float Hull = 2500;
};
