/*
 * Describes the types of weapon towers and of armed ground vehicles. Both carry a list of weapons
 * and a list of the ports that hold them, and both limit how far they may turn. A tower type also
 * lists tower positions, while a vehicle type adds its armor and how it moves.
 */
#pragma once

#include "engine/core/arrays.h"
#include "engine/core/vector.h"
#include "world/equipment.h"
#include "world/ship_weapon.h"

// Where a tower or a vehicle carries a weapon.
struct TowerWeaponPort {
    enum Class { Other = 0, Primary = 1, Secondary = 2, Special = 3 };

    N5mVector Position;
    N5mVector Direction;
    N5String Type;
    float MaxAngleX = 0;
    float MaxAngleY = 0;
    int PortType = Other;
    int SpecialIndex = 0;
};

struct dmWeaponTowerInfo : dmEquipmentInfo {
    using WeaponPort = TowerWeaponPort;
    struct Tower {
        N5mVector Position;
    };

    dmWeaponTowerInfo()
        : dmEquipmentInfo(EquipmentKind::WeaponTower) {}

    float MissFactor = 0;
    ShipWeapons Weapons;
    // The third component allows 3 pi, one and a half turns, to either side; the second goes from
    // level to a quarter turn.
    N5mVector MinRotationLimit{0, 0, -9.424778f}; // radians
    N5mVector MaxRotationLimit{0, 1.5707964f, 9.424778f};
    TArray<WeaponPort> WeaponPorts;
    TArray<Tower> Towers;
};

struct dmGroundMaterielInfo : dmEquipmentInfo {
    using WeaponPort = TowerWeaponPort;

    dmGroundMaterielInfo()
        : dmEquipmentInfo(EquipmentKind::GroundMateriel) {}

    // Radians, with the same limits as a tower has.
    N5mVector MinRotationLimit{0, 0, -9.424778f};
    N5mVector MaxRotationLimit{0, 1.5707964f, 9.424778f};
    float Armor = 0;
    double Velocity = 0;
    double Acceleration = 0;
    double EffectiveDistance = 0;
    bool OnGroundTargets = false;
    float MissFactor = 0;
    ShipWeapons Weapons;
    TArray<WeaponPort> WeaponPorts;
};
