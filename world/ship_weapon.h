#pragma once

#include "engine/core/text.h"
#include "engine/core/weak.h"
#include "world/record_list.h"

// A weapon on a port of a ship, a tower or a vehicle. The live weapon writes its state back here.
struct ShipWeapon : WeakTarget {
    int PortNumber = 0;
    N5String WeaponName;
    bool Enabled = true;
    int MissilesLeft = 0;
    bool Masked = true; // answers when weapons of its kind are fired

    template <class Self, class Visitor>
    static void Visit(Self& weapon, Visitor& visit) {
        visit.Required("PortNumber", weapon.PortNumber);
        visit.Required("WeaponName", weapon.WeaponName);
        visit.OffAtZero("Enabled", weapon.Enabled);
        visit("MissilesLeft", weapon.MissilesLeft);
        visit("Masked", weapon.Masked);
    }
};

using ShipWeapons = RecordList<ShipWeapon>;
