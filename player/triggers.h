#pragma once

#include "weaponry/weapon.h"
#include "world/selection.h"

#include <vector>

class ShipTarn;
class Sight;
struct Candidate;

// The player's hands on the weapons: which are chosen and which fire.
class Triggers final : SelectionListener {
public:
    explicit Triggers(ShipTarn& ship)
        : ship(ship) {}

    // ---- Keys

    void Hold(Weapon::Kind kind, bool held); // primary or secondary
    void LetGo();
    bool IsHeld() const { return primary || secondary; }
    bool IsLaunching() const { return secondary; }

    // One class of primary weapons fires, chosen or not.
    bool allLasers = false, allKinetics = false, allEnergy = false;

    // Primary weapons are chosen in pairs of neighbouring ports, secondary ones one by one.
    void ChoosePrimary(int step); // 1 or -1
    void ChooseSecondary(int step);
    void ChooseAtStart();      // after the weapons were loaded, or an autopilot fought with them
    bool FireCounterMissile(); // false without one

    // With which the player aims: the first chosen one, or that of his turret; null without one.
    const Weapon* GetGun() const;
    std::vector<const Weapon*> ListWeapons() const; // that he fires where he sits, each sort once
    const Weapon* GetLauncher() const;              // the chosen one; null without one
    // The chosen one, whose missiles need a lock; null without one.
    const Weapon* GetGuidedLauncher() const;
    bool IsMadeFor(const LiveObject& target) const; // the chosen secondary weapon

    // ---- Weapons that run dry

    void OnEmptied(const Weapon& weapon);

    // Missiles lock on to the selected enemy, or the part of it at which the player aims, as long as it is
    // ahead and in reach. Once in each picture that shows what is round the ship.
    void LockOn(const std::vector<Candidate>& surroundings);

    // ---- Steps of a frame

    void Change(); // what has run dry
    void Fire(const Sight& sight);

private:
    void OnTargetSelected() override;
    bool CanChoose() const;
    bool MayFireUnchosen(const Weapon& weapon) const;
    ShotTarget GetSecondaryTarget(const Sight& sight) const;

    ShipTarn& ship;
    bool primary = false, secondary = false;
    bool primaryRanDry = false, secondaryRanDry = false;
};
