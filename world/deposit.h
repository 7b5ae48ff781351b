#pragma once

#include "engine/core/arrays.h"
#include "world/location_object.h"
#include "world/ship_weapon.h"

class dmDepositObject;

// A deposit of metal.
class dmDeposit : public dmLocationObject {
public:
    dmDeposit()
        : dmLocationObject(ObjectKind::Deposit) {}

    // Notes what has just been installed here. The object itself belongs to the location.
    void AddObject(dmDepositObject& object);

    N5String Owner;
    int ShieldActive = 0;
    float ShieldRadius = 0;
    TArray<WeakReference<dmDepositObject>> depositObjects;
};

// A drill or a weapon tower that stands on a deposit.
class dmDepositObject : public dmLocationObject {
public:
    dmDepositObject()
        : dmLocationObject(ObjectKind::DepositObject) {}

    void ApplyTypeRecord() override;

    double Resources = 0;               // mined so far
    dmEquipmentInfo* upgrade = nullptr; // built in
    ShipWeapons Weapons;
    bool Active = true;
    float MissFactor = 0;
    float Armor = 1;
    float ShieldArmor = 0;
    N5String DepositName;
    double LastVisit = 0; // game time
};
