/*
 * Turns orders to a ship into changes of its engines, physics mode and parts. Much of it only
 * passes a call on to the part concerned, and several calls first ask whether the ship is loaded
 * and otherwise do nothing or give a neutral answer. The larger piece of logic is who flies:
 * FlyAsComputer and FlyAsChosen switch between the arcade physics and the player's chosen model,
 * and the autopilot, script and loading calls decide which of the two runs.
 */
#include "objects/game_scene.h"
#include "ships/ship_parts.h"
#include "world/ship.h"

#include <algorithm>

// What pilots, scripts and the player's seat do with a ship.

// ---- Engines

void Ship::Accelerate(bool orbital) {
    // The two drives are asked for opposite things: orbital flight requests FwdOrbital and
    // RevPlanetary, planetary flight FwdPlanetary and RevOrbital. So one pushes while the other is
    // reversed.
    RequestEngine(FwdPlanetary, !orbital);
    RequestEngine(RevPlanetary, orbital);
    RequestEngine(FwdOrbital, orbital);
    RequestEngine(RevOrbital, !orbital);
}

void Ship::Decelerate() {
    // The forward requests are withdrawn first, or they would stand beside the reverse ones.
    for (const int channel : {FwdPlanetary, FwdOrbital})
        RequestEngine(channel, false);
    for (const int channel : {RevPlanetary, RevOrbital})
        RequestEngine(channel, true);
}

void Ship::Stop() {
    if (!IsLoaded())
        return;
    StandStill();
    for (int channel = 0; channel < EngineChannelCount; ++channel) {
        GetEngine(channel).current = 0;
        // Without this the channel would still follow its commanded value, which is left as it
        // was.
        GetEngine(channel).followsCommanded = false;
    }
}

// Fire in the hull weakens other ships but not the player's: an intensity of 0.5 leaves 1 - 0.4 =
// 0.6.
float Ship::GetEngineEfficiency() const { return IsPlayer() ? 1 : 1 - 0.8f * parts->hullFire.GetIntensity(); }

void Ship::AddAngularVelocity(const N5mVector& change) {
    SetAngularVelocity(GetAngularVelocity() + change * GetEngineEfficiency());
}

float Ship::GetAfterburnFraction() const {
    const float maximum = GetAfterburnerMaximum();
    // A ship without an afterburner has a maximum of 0 and gets 0 instead of a division by it.
    return maximum > 0 ? std::clamp(afterburnerLevel / maximum, 0.0f, 1.0f) : 0;
}

void Ship::SetManeuverThrust(const N5mVector& turn) { parts->flames.ShowTurning(turn); }
void Ship::OnOrbitalEngineIgnited() { parts->flames.Ignite(); }

// The strength is per second, so the sum doesn't depend on the frame rate.
void Ship::AccumulateAlert(float strength) { alert += strength * game.clock.frameTime; }

// ---- Who flies

bool Ship::IsComputerControlled() const { return !IsPlayer() || parts->pilot.GetTaskCount() > 0; }

void Ship::FlyAsComputer() {
    constexpr std::uint8_t kept = 0x04;
    SetPhysicsMode(PhysicsMode::Arcade);
    // Replaces the flags except for the one bit in kept, which survives from the present ones.
    SetPhysicsFlags(ComputerControlledFlags | (GetPhysicsFlags() & kept));
}

// What held its speed for the computer is a push by the simulator's rules. Where no air brakes the ship, it
// would go on for ever.
void Ship::FlyAsChosen() {
    // LookAround leaves gravity out while a computer flies, so it is put back here without waiting
    // for the next frame.
    if (game.starSystem) // a computer flies without weight
        GetEnvironment().gravity = game.starSystem->Gravity(GetPosition());
    // Has to be asked before the mode is changed below.
    const bool wasHeld = GetPhysicsMode() == PhysicsMode::Arcade;
    SetPhysicsMode(GetGlobalPhysicsMode());
    SetPhysicsFlags(GetGlobalPhysicsFlags());
    if (wasHeld && GetPhysicsMode() == PhysicsMode::Simulator && GetEnvironment().airDensity < 0.1f)
        for (const int channel : {FwdPlanetary, FwdOrbital})
            GetEngine(channel).current = 0;
}

// Switching the override off doesn't take the ship from a pilot who still has tasks.
void Ship::OverridePhysics(bool on) {
    if (on)
        FlyAsComputer();
    else if (parts->pilot.GetTaskCount() == 0)
        FlyAsChosen();
}

void Ship::OnAutopilotEngaged() { FlyAsComputer(); }

void Ship::OnAutopilotReleased() {
    const dmShip* record = GetShipRecord();
    // A record with OverridePhysics keeps the ship in the computer's mode after the autopilot lets
    // go.
    if (IsPlayer() && (!record || !record->OverridePhysics))
        FlyAsChosen();
}

// The simulator is for the player alone. He may have chosen another model since his game was saved.
void Ship::ChooseFlightModel() {
    if (!IsPlayer())
        return;
    const dmShip* record = GetShipRecord();
    const bool byComputer = IsComputerControlled() || (record && record->OverridePhysics);
    // Only the mode is compared. When it already fits, flags, gravity and engines stay as they
    // are.
    if (GetPhysicsMode() == (byComputer ? PhysicsMode::Arcade : GetGlobalPhysicsMode()))
        return;
    if (byComputer)
        FlyAsComputer();
    else
        FlyAsChosen();
}

// ---- Systems. A ship that is being loaded is told nothing.

bool Ship::IsSystemWorking(int id) const { return !IsLoaded() || parts->systems.IsWorking(id); }
// Until the ship is loaded, its systems count as working and their time is 0.
float Ship::GetSystemTime(int id) const { return IsLoaded() ? parts->systems.GetTime(id) : 0; }

void Ship::SetSystemDamaged(int id, bool damaged) {
    if (IsLoaded())
        parts->systems.SetDamaged(id, damaged);
}

void Ship::SetSystemSwitchedOff(int id, bool off) {
    if (IsLoaded())
        parts->systems.SetSwitchedOff(id, off);
}

// ---- Gunners

// The player's fight whoever flies, but for the one whose gun he has.
void Ship::EnableTowerAI(bool on) {
    if (!IsLoaded() || IsPlayer())
        return;
    for (ShipTowerAI& gunner : parts->gunners)
        gunner.Enable(on);
}

void Ship::EnableTowerAI(int cannon, bool on) {
    // GetCannon also guards the index into gunners. Unlike the call for all gunners, this one
    // reaches the player's ship too.
    if (GetCannon(cannon))
        parts->gunners[static_cast<std::size_t>(cannon)].Enable(on);
}

// ---- Shield, energy, fuel

void Ship::SetShieldOn(bool on) {
    // A ship without a shield can't switch one on, and asking for it counts as switching off.
    on &= hasShield;
    // The events below go out only on a real change, so repeated calls are harmless to listeners.
    if (std::exchange(shieldOn, on) == on)
        return;
    if (on)
        OnShieldOn();
    else
        OnShieldOff();
}

float Ship::GetWeaponEnergyRatio() const {
    const float capacity = parts->power.GetCapacity();
    // Guards against dividing by a capacity of 0.
    return capacity > 0 ? parts->power.energy / capacity : 0;
}

void Ship::FillWeaponEnergy() { parts->power.energy = parts->power.GetCapacity(); }

float Ship::GetFuel() const { return parts->power.fuel; }
void Ship::Refuel() { parts->power.fuel = 1; }

// ---- Air and gear

float Ship::GetAtmosphereHeat() const { return parts->air.heat; }

void Ship::SetAtmoFire(float intensity) {
    parts->air.fakeFire = intensity > 0;
    // Held to at most 1, and ShipAir burns the hull only above 1, so a glow made by a script does
    // no damage. An intensity of 0 or less ends it, after which the heat fades towards the real
    // one.
    parts->air.fakeFireIntensity = std::clamp(intensity, 0.0f, 1.0f);
}

float Ship::GetAtmoFire() const { return parts->air.fakeFire ? parts->air.fakeFireIntensity : 0; }

float Ship::GetRacingSpeed() const { return parts->air.GetRacingSpeed(); }
void Ship::SetExplosionTemperature(float temperature) { parts->air.explosionTemperature = temperature; }

void Ship::ToggleLandingGear() {
    if (IsLoaded())
        parts->gear.Toggle();
}

float Ship::GetGearPosition() const { return parts->gear.GetPosition(); }
void Ship::SetGearPosition(float position) { parts->gear.SetPosition(position); }
void Ship::PutGearDown() { parts->gear.PutDown(); }
bool Ship::IsGearLowered() const { return parts->gear.IsLowered(); }
void Ship::LookAround() { parts->air.LookAround(); }

// ---- For developers

std::string Ship::GetDebugText(std::string text) const {
    // IsLoaded is asked first in the condition, so the pilot isn't touched on a ship that is still
    // loading.
    for (int i = 0; IsLoaded() && i < parts->pilot.GetTaskCount(); ++i)
        text += parts->pilot.GetTask(i)->GetDebugText();
    return text;
}
