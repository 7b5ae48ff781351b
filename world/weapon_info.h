/*
 * Describes a weapon type: how it flies, reloads, does damage and looks when fired. The members
 * are plain values with defaults, so a type needs to set only what differs from them.
 */
#pragma once

#include "engine/core/vector.h"
#include "world/equipment.h"

struct dmWeaponInfo : dmEquipmentInfo {
    enum Class { Other = 0, Passive = 1, Active = 2 };
    // Bits, so that one weapon can have several kinds of target.
    enum Target : unsigned { Vantrels = 1, Stations = 2, Ground = 4 };

    dmWeaponInfo()
        : dmEquipmentInfo(EquipmentKind::Weapon) {}

    int weaponClass = Other;
    N5String SubType;
    float Speed = 0;
    float MaxLength = 0;
    float ReloadTime = 0;
    int PackSize = 1;
    float PackReload = 0;
    float LockTime = 1;
    N5String TextureName;
    N5String Sound;
    N5String Sound2;
    N5String PortType;
    N5String CanonModel;
    // The two angles of the canon are in radians, but MaxAngle below is in degrees.
    float CanonAngleHorizontal = 0; // radians
    float CanonAngleVertical = 0;
    float DamageFactor = 0;
    float AreaDamageMinRadius = 0;
    float AreaDamageMaxRadius = 0;
    float Maneuverability = 0.33333334f;
    float MaxAngle = 84.2608295f; // degrees; its cosine is 0.1
    float ArmourDamageFactor = 0;
    float ShieldDamageFactor = 0;
    float AirResistance = 0.1f;
    float ExplosionHeight = 700;
    float ExplosionStrength = 30;
    int PartCount = 30;
    bool Collidable = false;
    bool HudIgnore = false;
    N5mVector ShotScale{70, 5, 5};
    int NumberMissiles = 0;
    float EnergyUse = 0;
    // All three bits at first, 1 + 2 + 4 = 7: no kind of target is left out.
    unsigned TargetType = Vantrels | Stations | Ground;
};
