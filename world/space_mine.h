#pragma once

#include "world/location_object.h"

class dmSpaceMine : public dmLocationObject {
public:
    dmSpaceMine()
        : dmLocationObject(ObjectKind::SpaceMine) {}

    void ApplyTypeRecord() override;

    float Armor = 0;
    double ElapsedTime = 0; // seconds
    N5String TargetName;
};
