/*
 * Keeps, for each numbered system of a ship, its count of damages, its switch and its time, and
 * translates between the numbers and their names. The number of a system is its index in the
 * states, so Load must size them before anything else has an effect. SetDamaged and SetSwitchedOff
 * alter a copy and hand it to Change, which stores it and tells the ship or the weapon.
 */
#include "ships/ship_systems.h"

#include "ships/ship.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

#include <algorithm>
#include <cstdlib>

namespace {

// Counted from EnergySystem.
constexpr struct Row {
    const char *name, *key; // in descriptions, in events
} Rows[] = {
    {"energy", "EnergySystem"},
    {"fuel", "FuelSystem"},
    {"autopilot", "Autopilot"},
    {"navigation", "NavigationSystem"},
    {"life", "LifeSystem"},
    {"shassi", "Shassi"},
    {"orbitalengines", "OrbitalEngines"},
    {"planetaryengines", "PlanetaryEngines"},
    {"engine_pitchup", "Engine_PitchUp"},
    {"engine_pitchdown", "Engine_PitchDown"},
    {"engine_rollleft", "Engine_RollLeft"},
    {"engine_rollright", "Engine_RollRight"},
    {"engine_yawleft", "Engine_YawLeft"},
    {"engine_yawright", "Engine_YawRight"},
    {"engine_up", "Engine_Up"},
    {"engine_down", "Engine_Down"},
    {"engine_left", "Engine_Left"},
    {"engine_right", "Engine_Right"},
};
// Checks the count of rows but not their order, which must follow ShipSystem, since a row is found
// by its distance from EnergySystem.
static_assert(std::size(Rows) == LastNamedSystem);

// Null for weapon slots and for the unused numbers 0 and 19.
const Row* FindRow(int id) {
    return id >= EnergySystem && id <= LastNamedSystem ? &Rows[id - EnergySystem] : nullptr;
}

constexpr std::string_view SlotName = "weaponslot";

} // namespace

int SystemNameToId(std::string_view name) {
    const N5String text(name);
    for (const Row& row : Rows)
        if (text.CompareCString(row.name) == 0)
            return static_cast<int>(&row - Rows) + EnergySystem;
    // "weaponslot3" gives 20 + 3 = 23. Without digits atoi returns 0, so the bare word means the
    // first slot.
    if (text.Substring(0, SlotName.size()).CompareCString(SlotName.data()) == 0)
        return FirstWeaponSlot + std::clamp(std::atoi(text.CharPtr() + SlotName.size()), 0, MostWeaponSlots);
    return NoSystem;
}

N5String SystemIdToKey(int id) {
    const Row* row = FindRow(id);
    return row ? row->key : "WeaponSlot";
}

// ---- The record

void ShipSystems::Load(const dmShip* record, std::size_t weaponPorts) {
    // The vector runs from 0 so that a number needs no conversion: two ports make 22 states, with
    // the slots at 20 and 21. Without ports it ends at LastNamedSystem.
    states.assign(weaponPorts > 0 ? FirstWeaponSlot + weaponPorts : LastNamedSystem + 1, {});
    // A missing record, or one with shorter lists, leaves the rest switched on with time 0.
    // Damages are not in the record and start at none.
    for (std::uint32_t i = 0; record && i < states.size(); ++i) {
        states[i].switchedOff = i < record->Systems.Count() && record->Systems[i];
        states[i].time = i < record->SystemTimes.Count() ? record->SystemTimes[i] : 0;
    }
}

void ShipSystems::Save(dmShip& record) const {
    record.Systems.Clear();
    record.SystemTimes.Clear();
    for (const State& state : states) {
        record.Systems.Add(state.switchedOff);
        record.SystemTimes.Add(state.time);
    }
}

// ---- The state

bool ShipSystems::IsWorking(int id) const {
    return !Has(id) || states[static_cast<std::size_t>(id)].IsWorking();
}

float ShipSystems::GetTime(int id) const { return Has(id) ? states[static_cast<std::size_t>(id)].time : 0; }

void ShipSystems::SetDamaged(int id, bool damaged) {
    if (!Has(id))
        return;
    State next = states[static_cast<std::size_t>(id)];
    const bool wasDamaged = next.damages > 0;
    // Two damages need two repairs. A repair of something whole stays at 0 and isn't saved up
    // against the next damage.
    next.damages = std::max(next.damages + (damaged ? 1 : -1), 0);
    // The time starts anew only when the last damage is repaired and the system isn't switched
    // off.
    if (wasDamaged && next.IsWorking())
        next.time = 0;
    Change(id, next);
}

void ShipSystems::SetSwitchedOff(int id, bool off) {
    if (!Has(id))
        return;
    State next = states[static_cast<std::size_t>(id)];
    next.switchedOff = off;
    Change(id, next);
}

void ShipSystems::Change(int id, const State& next) {
    State& state = states[static_cast<std::size_t>(id)];
    const bool worked = state.IsWorking(), works = next.IsWorking();
    // Stored before anybody is told, so that whoever asks IsWorking during the calls below gets
    // the new answer.
    state = next;
    if (FindRow(id)) {
        if (worked && !works && ship.IsLoaded())
            ship.OnSystemDamaged(id);
    } else if (Weapon* weapon = ship.GetWeapons().FindByDescription(id - FirstWeaponSlot)) {
        // A weapon is set on each change, even while the ship loads, but the loss is reported only
        // for a loaded ship and only on the step from working to not working.
        weapon->SetEnabled(works);
        if (worked && !works && ship.IsLoaded())
            ship.OnWeaponDamaged(*weapon);
    }
}
