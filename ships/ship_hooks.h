#pragma once

class Exterior;
class Weapon;

// Why a station sends a ship back to the first check point.
enum class DockingFault { None, LeftOut, TooFast, NotStraight, TiltedLeft, TiltedRight, Turning, TooSlow };

// What happens to a ship, as whoever sits in it learns of it: the player's ship says it, plays it and shows
// it. Called on the main thread, never while a ship is being loaded.
class ShipHooks {
public:
    virtual void OnTasksChanged() {}                // of the pilot
    virtual bool IsHunted() const { return false; } // others have chosen it as their target
    virtual void OnOrdersDone() {}                  // he has nothing more to do
    virtual void OnFormationReached() {}
    virtual void OnAttackOver() {} // his: he chose weapons for it

    // ---- Places
    virtual void OnAtmosphereEntered() {}
    virtual void OnDenseAtmosphereEntered() {}
    virtual void OnOverheating() {}
    virtual void OnOverheatDanger() {}

    // ---- Shield and energy
    virtual void OnShieldOn() {}
    virtual void OnShieldOff() {}
    virtual void OnShieldHit() {}
    virtual void OnPowerSystemLoaded() {} // after it was low

    // ---- Stations, see ship_docking.h
    virtual void OnStationNear(const Exterior& /*station*/) {} // that would let it in
    virtual void OnWayTaken(const Exterior& /*station*/) {}    // into it: somebody else docks
    virtual void OnWayFree(const Exterior& /*station*/) {}     // after that
    virtual void OnDockingRefused(DockingFault /*fault*/) {}
    virtual void OnDockingStarted() {}
    virtual void OnDocked() {}
    virtual void OnWaitingInDock() {} // no room has opened
    virtual void OnWaitingOnPad() {}  // of a port, to take off
    virtual void OnTakingOff() {}

    // ---- Landing gear
    virtual void OnLandingGearMoving() {}
    virtual void OnLandingGearDown() {}
    virtual void OnLandingGearUp() {}

    // ---- Damage. The hull's: as parts of what it can take.
    virtual void OnSoftContact() {}
    virtual void OnDamagePassed40() {}
    virtual void OnHeavyHit() {} // it passed the half
    virtual void OnDamagePassed80() {}
    virtual void OnFireInEngines() {}
    virtual void OnFireInCabin() {}
    virtual void OnFireInFuelLine() {}

    // ---- What stops working
    virtual void OnSystemDamaged(int /*system*/) {} // see ship_systems.h
    virtual void OnWeaponDamaged(const Weapon& /*weapon*/) {}

protected:
    ~ShipHooks() = default;
};
