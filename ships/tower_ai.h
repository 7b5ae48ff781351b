#pragma once

#include "ships/ship.h"

// The gunner of one cannon. He chooses a ship of the other side, turns the barrel there and fires the special
// weapon that sits on it.
class ShipTowerAI {
public:
    ShipTowerAI(Ship& ship, int cannon)
        : ship(ship)
        , cannon(cannon)
        , enabled(ship.IsPlayer()) {}

    void Enable(bool on); // off: his gun stops
    void Update(float time);

private:
    bool HasWeapon() const;
    bool IsEnemy(const LiveObject& object) const;
    void ChooseTarget();
    bool Aim(Ship::Cannon& gun, float time) const; // true: he may fire
    void Fire();
    void HoldFire();
    static void Relax(Ship::Cannon& gun, float time);

    Ship& ship;
    const int cannon;
    bool enabled; // from the start on the player's ship
    bool fires = false;
    float sinceChoice = 0; // seconds
    LiveObjectPointer target;
};
