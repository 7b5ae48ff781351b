#pragma once

#include "world/location_object.h"
#include "world/ship_weapon.h"

// An armed vehicle.
class dmGroundMateriel : public dmLocationObject {
public:
    dmGroundMateriel()
        : dmLocationObject(ObjectKind::GroundMateriel) {}

    void ApplyTypeRecord() override;

    float MissFactor = 0;
    float Armor = 0;
    double ElapsedTime = 0; // seconds
    N5String TargetName;
    ShipWeapons Weapons;
};
