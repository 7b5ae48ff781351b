#pragma once

#include "world/location_object.h"
#include "world/ship_weapon.h"

struct dmGroundMaterielState {
    float Armor = 0;
    double ElapsedTime = 0; // seconds
    N5String TargetName;
    ShipWeapons Weapons;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [Armor, ElapsedTime, TargetName, Weapons] = state;
        visit("Armor", Armor);
        visit("ElapsedTime", ElapsedTime);
        visit("TargetName", TargetName);
        visit("Weapons", Weapons);
    }
};

// An armed vehicle.
class dmGroundMateriel : public dmLocationObject, public dmGroundMaterielState {
public:
    dmGroundMateriel()
        : dmLocationObject(ObjectKind::GroundMateriel) {}

    void ApplyTypeRecord() override;

    float MissFactor = 0;
};
