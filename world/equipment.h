#pragma once

#include "engine/core/text.h"
#include "engine/core/weak.h"

class IDirect3DTexture9;

enum class EquipmentKind {
    None = 0,
    Drill = 1,
    Weapon = 2,
    Ship = 3,
    Upgrade = 4,
    Resources = 5,
    WeaponTower = 6,
    Station = 7,
    Domna = 8,
    SmokingObject = 9,
    SpaceMine = 10,
    GroundMateriel = 11,
    Port = 12,
};

// What all things of one type have in common. The kind tells the class of the record.
struct dmEquipmentInfo : WeakTarget {
    explicit dmEquipmentInfo(EquipmentKind kind)
        : kind(kind) {}
    dmEquipmentInfo(const dmEquipmentInfo&) = delete;
    dmEquipmentInfo& operator=(const dmEquipmentInfo&) = delete;
    virtual ~dmEquipmentInfo();

    // The picture in `Icon`. The first menu that shows it loads it, the last one releases it.
    IDirect3DTexture9* AcquireIcon(); // null when it can't be loaded
    void ReleaseIcon();

    const EquipmentKind kind;
    N5String Name; // placed objects, items and weapons refer to it
    N5String ShortName;
    N5String Description;
    N5String Icon;
    N5String Builder;
    double ProducerPrice = 0;
    N5String Instalation;
    N5String MenuModel;
    N5String Model; // a file
    N5String HUDType;
    float LoadDistance = 50;
    float Mass = 0;
    float ItemMass = 0;
    IDirect3DTexture9* iconTexture = nullptr;

private:
    unsigned iconUses = 0;
};

struct dmResourcesInfo : dmEquipmentInfo {
    dmResourcesInfo()
        : dmEquipmentInfo(EquipmentKind::Resources) {}
};

struct dmDomnaInfo : dmEquipmentInfo {
    dmDomnaInfo()
        : dmEquipmentInfo(EquipmentKind::Domna) {}
};

struct dmDrillInfo : dmEquipmentInfo {
    dmDrillInfo()
        : dmEquipmentInfo(EquipmentKind::Drill) {}

    double Productiveness = 0;
    double MaxCapacity = 0;
};

struct dmUpgradeInfo : dmEquipmentInfo {
    dmUpgradeInfo()
        : dmEquipmentInfo(EquipmentKind::Upgrade) {}

    N5String UpgradeClass; // what it does: "Stealth", "SuperRadar" ...
    double UpProductivenessCoefficient = 1;
    double UpCapacity = 1;
};

struct dmSpaceMineInfo : dmEquipmentInfo {
    dmSpaceMineInfo()
        : dmEquipmentInfo(EquipmentKind::SpaceMine) {}

    float Armor = 0;
    float Damage = 0;
    double Velocity = 0;
    double Acceleration = 0;
    double EffectiveDistance = 0;
    double ResponseTime = 0;
    double DetonationDistance = 0;
};
