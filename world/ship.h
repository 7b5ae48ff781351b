#pragma once

#include "engine/core/arrays.h"
#include "engine/script/handle.h"
#include "world/damage_node.h"
#include "world/item.h"
#include "world/location_object.h"
#include "world/record_list.h"
#include "world/ship_info.h"
#include "world/ship_weapon.h"

// A task of the ship's pilot. Copies share the parameters.
struct dmShipTask {
    N5String Type;
    N5cHandle Parameters; // may be empty

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [Type, Parameters] = state;
        visit("Type", Type);
        visit.Rare("Parameters", Parameters);
    }
};

struct dmShipEmblem {
    TArray<dmShipInfo::EmblemHandle> emblems; // empty where the name was unknown
    int Place = 0;
    float Number = 0;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [emblems, Place, Number] = state;
        visit.Emblems("Name", emblems);
        visit.Required("Place", Place);
        visit("Number", Number);
    }
};

// A file that changes the look of the cockpit.
struct dmCabinaElement {
    N5String FileName;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [FileName] = state;
        visit("FileName", FileName);
    }
};

struct dmShipState {
    static constexpr std::uint32_t EngineCount = 14;

    bool AdvancedAutopilot = false;
    float Energy = 1;
    int TowerAIEnabled = 1;
    bool RelaxedNoFuel = false;
    bool OverridePhysics = false;
    bool Physics = true; // off: it stays where it is put
    bool Hovers = false; // until its pilot flies on
    float BoosterCharge = 1;
    int Disguise = 0;
    bool Hidden = false;
    bool Cloaked = false; // without an upgrade for it
    int AlwaysInPlayerWorld = 0;
    bool Burning = false;
    bool DefenceShield = false;
    float Hull = 0; // damage
    float FakeFire = 0;
    TArray<dmCabinaElement> CabinaRenderElements;
    TArray<DamageNode> DamageNodes;
    TArray<char> Systems;      // 1 for each that is switched off
    TArray<float> SystemTimes; // seconds
    int Level = 3;             // of the pilot
    int LeaderWaitPlayer = 0;
    N5String DockingObjectName; // where it docks; at most DockingNameLength letters
    int DockingCheckPoint = -1;
    N5String StandsOn; // a port, or whatever else floats in space
    float Overheat = 0;
    float Engines[EngineCount] = {};
    N5mVector LinearVelocity;
    N5mVector AngularVelocity;
    int GodsMode = 0;
    int FullGM = 0;
    int FakeAtmoFire = 0;
    float FakeAtmoFireIntensity = 0;
    N5String Owner;
    TArray<dmShipTask> AI;
    TArray<TArray<dmShipTask>> AIQueue;
    float Fuel = 1;
    ShipWeapons Weapons;
    RecordList<dmItem> Upgrades;
    RecordList<dmItem> Cargo;
    TArray<dmShipEmblem> Emblems;

    template <class Self, class Visitor>
    static void Visit(Self& state, Visitor& visit) {
        auto& [AdvancedAutopilot, Energy, TowerAIEnabled, RelaxedNoFuel, OverridePhysics, Physics, Hovers,
               BoosterCharge, Disguise, Hidden, Cloaked, AlwaysInPlayerWorld, Burning, DefenceShield, Hull,
               FakeFire, CabinaRenderElements, DamageNodes, Systems, SystemTimes, Level, LeaderWaitPlayer,
               DockingObjectName, DockingCheckPoint, StandsOn, Overheat, Engines, LinearVelocity,
               AngularVelocity, GodsMode, FullGM, FakeAtmoFire, FakeAtmoFireIntensity, Owner, AI, AIQueue,
               Fuel, Weapons, Upgrades, Cargo, Emblems] = state;
        visit.Rare("AdvancedAutopilot", AdvancedAutopilot);
        visit("Energy", Energy);
        visit("TowerAIEnabled", TowerAIEnabled);
        visit.Rare("RelaxedNoFuel", RelaxedNoFuel);
        visit.Rare("OverridePhysics", OverridePhysics);
        visit.Rare("Physics", Physics, true);
        visit.Rare("Hovers", Hovers);
        visit.Rare("BoosterCharge", BoosterCharge, 1.0f);
        visit.Rare("Disguise", Disguise);
        visit.Rare("Hidden", Hidden);
        visit.Rare("Cloaked", Cloaked);
        visit.Rare("AlwaysInPlayerWorld", AlwaysInPlayerWorld);
        visit.Rare("Burning", Burning);
        visit("DefenceShield", DefenceShield);
        visit.Required("Hull", Hull);
        visit.Rare("FakeFire", FakeFire);
        visit.Rare("CabinaRenderElements", CabinaRenderElements);
        visit("DamageNodes", DamageNodes);
        visit("Systems", Systems);
        visit("SystemTimes", SystemTimes);
        visit("Level", Level);
        visit.Rare("LeaderWaitPlayer", LeaderWaitPlayer);
        visit.Rare("DockingObjectName", DockingObjectName);
        visit("DockingCheckPoint", DockingCheckPoint);
        visit.Rare("StandsOn", StandsOn);
        visit.Rare("Overheat", Overheat);
        visit("Engines", Engines);
        visit("LinearVelocity", LinearVelocity);
        visit("AngularVelocity", AngularVelocity);
        visit.Rare("GodsMode", GodsMode);
        visit.Rare("FullGM", FullGM);
        visit.Rare("FakeAtmoFire", FakeAtmoFire);
        visit.Rare("FakeAtmoFireIntensity", FakeAtmoFireIntensity);
        visit("Owner", Owner);
        visit("AI", AI);
        visit.Rare("AIQueue", AIQueue);
        visit("Fuel", Fuel);
        visit("Weapons", Weapons);
        visit.Rare("Upgrades", Upgrades);
        visit.Rare("Cargo", Cargo);
        visit.Rare("Emblems", Emblems);
    }
};

// Everything about a ship that outlives its flight through one location.
class dmShip : public dmLocationObject, public dmShipState {
public:
    using DamageNode = ::DamageNode;
    using AI_Element = dmShipTask;
    using Emblem = dmShipEmblem;

    static constexpr std::uint32_t DockingNameLength = 15;

    dmShip()
        : dmLocationObject(ObjectKind::Ship) {
        Shield = 1;
    }

    void ApplyTypeRecord() override;

    // Another ship, as new, with a full tank. What was on board stays there: the caller decides about that.
    void ChangeType(dmEquipmentInfo& type);

    // The first upgrade of the class answers; all of them are set.
    bool HasUpgrade(std::string_view upgradeClass) const override;
    void SetUpgrade(std::string_view upgradeClass, bool works) override;
};
