#pragma once

#include "engine/core/arrays.h"
#include "world/location_object.h"
#include "world/ship_weapon.h"

class dmDepositObject;

struct dmDepositState {
    N5String Owner;
    int ShieldActive = 0;
    float ShieldRadius = 0;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [Owner, ShieldActive, ShieldRadius] = state;
        visit("Owner", Owner);
        visit.Required("ShieldActive", ShieldActive);
        visit.Required("ShieldRadius", ShieldRadius);
    }
};

// A deposit of metal.
class dmDeposit : public dmLocationObject, public dmDepositState {
public:
    dmDeposit()
        : dmLocationObject(ObjectKind::Deposit) {}

    // Notes what has just been installed here. The object itself belongs to the location.
    void AddObject(dmDepositObject& object);

    TArray<WeakReference<dmDepositObject>> depositObjects;
};

struct dmDepositObjectState {
    N5String DepositName;
    ShipWeapons Weapons;
    bool Active = true;
    float Armor = 1;
    float ShieldArmor = 0;
    float MissFactor = 0;
    double Resources = 0; // mined so far
    double LastVisit = 0; // game time

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [DepositName, Weapons, Active, Armor, ShieldArmor, MissFactor, Resources, LastVisit] = state;
        visit("DepositName", DepositName);
        visit("Weapons", Weapons);
        visit("Active", Active);
        visit("Armor", Armor);
        visit("ShieldArmor", ShieldArmor);
        visit("MissFactor", MissFactor);
        visit("Resources", Resources);
        visit("LastVisit", LastVisit);
    }
};

// A drill or a weapon tower that stands on a deposit.
class dmDepositObject : public dmLocationObject, public dmDepositObjectState {
public:
    dmDepositObject()
        : dmLocationObject(ObjectKind::DepositObject) {}

    void ApplyTypeRecord() override;

    dmEquipmentInfo* upgrade = nullptr; // built in
};
