#pragma once

#include "engine/core/arrays.h"
#include "engine/script/handle.h"
#include "world/damage_node.h"
#include "world/item.h"
#include "world/location_object.h"
#include "world/record_list.h"
#include "world/ship_info.h"
#include "world/ship_weapon.h"

// Everything about a ship that outlives its flight through one location.
class dmShip : public dmLocationObject {
public:
    using DamageNode = ::DamageNode;

    // A task of the ship's pilot. Copies share the parameters.
    struct AI_Element {
        N5String Type;
        N5cHandle Parameters; // may be empty
    };

    struct Emblem {
        TArray<dmShipInfo::EmblemHandle> emblems; // empty where the name was unknown
        int Place = 0;
        float Number = 0;
    };

    static constexpr std::uint32_t EngineCount = 14;
    static constexpr std::uint32_t DockingNameLength = 15;

    dmShip()
        : dmLocationObject(ObjectKind::Ship) {
        Shield = 1;
    }

    void ApplyTypeRecord() override;

    // The first upgrade of the class answers; all of them are set.
    bool HasUpgrade(std::string_view upgradeClass) const override;
    void SetUpgrade(std::string_view upgradeClass, bool works) override;

    RecordList<dmItem> Cargo;
    N5String DockingObjectName; // where it docks; at most DockingNameLength letters
    int DockingCheckPoint = -1;
    float Engines[EngineCount] = {};
    N5mVector LinearVelocity;
    N5mVector AngularVelocity;
    int AlwaysInPlayerWorld = 0;
    int LeaderWaitPlayer = 0;
    N5String Owner;
    float Fuel = 1;
    float Energy = 1;
    int FakeAtmoFire = 0;
    float FakeAtmoFireIntensity = 0;
    RecordList<dmItem> Upgrades;
    TArray<N5String> CabinaRenderElements; // files
    int Disguise = 0;
    int TowerAIEnabled = 1;
    ShipWeapons Weapons;
    int GodsMode = 0;
    int FullGM = 0;
    TArray<AI_Element> AI;
    TArray<TArray<AI_Element>> AIQueue;
    bool AdvancedAutopilot = false;
    int Level = 3; // of the pilot
    float Overheat = 0;
    bool DefenceShield = false;
    float Hull = 0; // damage
    TArray<DamageNode> DamageNodes;
    TArray<char> Systems;      // 1 for each that is switched off
    TArray<float> SystemTimes; // seconds
    TArray<Emblem> Emblems;
    float FakeFire = 0;
    bool RelaxedNoFuel = false;
    bool Burning = false;
    bool OverridePhysics = false;
};
