/*
 * Holds the state of one kind of placed object, which Visit passes on, together with the one value
 * that stays outside it. ApplyTypeRecord fills that value and also replaces Armor and Weapons.
 */
#pragma once

#include "world/location_object.h"
#include "world/ship_weapon.h"

struct dmGroundMaterielState {
    float Armor = 0;
    double ElapsedTime = 0; // seconds
    N5String TargetName;
    ShipWeapons Weapons;
    int Order = 0; // see GroundMateriel
    TVector<double> OrderPoint;
    TArray<N5String> Targets;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [Armor, ElapsedTime, TargetName, Weapons, Order, OrderPoint, Targets] = state;
        visit("Armor", Armor);
        visit("ElapsedTime", ElapsedTime);
        visit("TargetName", TargetName);
        visit("Weapons", Weapons);
        visit.Rare("Order", Order);
        visit.Rare("OrderPoint", OrderPoint);
        visit.Rare("Targets", Targets);
    }
};

// An armed vehicle.
class dmGroundMateriel : public dmLocationObject, public dmGroundMaterielState {
public:
    dmGroundMateriel()
        : dmLocationObject(ObjectKind::GroundMateriel) {}

    void ApplyTypeRecord() override;

    // Not part of the state, so Visit doesn't pass it on. It stays 0 until ApplyTypeRecord finds a
    // matching type.
    float MissFactor = 0;
};
