#pragma once

#include "engine/core/text.h"

#include <cstdint>
#include <string_view>
#include <vector>

class dmShip;
class Ship;

// The numbers of a ship's systems, as scripts and records know them.
enum ShipSystem : int {
    NoSystem = -1,
    EnergySystem = 1,
    FuelSystem = 2,
    AutopilotSystem = 3,
    NavigationSystem = 4,
    LifeSystem = 5,
    ShassiSystem = 6,
    OrbitalEngines = 7,
    PlanetaryEngines = 8,
    FirstManoeuvreEngine = 9, // the channels from PitchUp to EngineRight in their order
    LastNamedSystem = 18,
    FirstWeaponSlot = 20, // for each port of the ship
};
constexpr int MostWeaponSlots = 1000;

int SystemNameToId(std::string_view name); // "life", "weaponslot3"; NoSystem for an unknown name
N5String SystemIdToKey(int id);            // "LifeSystem"; "WeaponSlot" for all others

// What works on board. A system stops when something that carries it is destroyed, or when it is switched
// off. What follows from that is looked up by those whom it concerns; weapons are told.
class ShipSystems {
public:
    explicit ShipSystems(Ship& ship)
        : ship(ship) {}

    void Load(const dmShip* record, std::size_t weaponPorts);
    void Save(dmShip& record) const;

    // One that the ship doesn't have always works.
    bool IsWorking(int id) const;
    float GetTime(int id) const; // seconds, kept for scripts

    void SetDamaged(int id, bool damaged); // counted: each damage needs its repair
    void SetSwitchedOff(int id, bool off);

private:
    struct State {
        int damages = 0;
        bool switchedOff = false;
        float time = 0;

        bool IsWorking() const { return damages == 0 && !switchedOff; }
    };
    bool Has(int id) const { return id >= 0 && id < static_cast<int>(states.size()); }
    void Change(int id, const State& next);

    Ship& ship;
    std::vector<State> states;
};
