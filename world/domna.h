#pragma once

#include "world/location_object.h"

class dmDomna : public dmLocationObject {
public:
    dmDomna()
        : dmLocationObject(ObjectKind::Domna) {}

    N5mVector DamagePosition;
    N5mQuaternion DamageOrientation;
    int State = 0;
    float AnimationPosition = 0;
    float Armor = 1;
};
