#pragma once

#include "effects/sheath.h"
#include "ships/ship_type.h"

#include <memory>

// What shines around the whole ship: burning air, the shield where it is hit, and what disguises it.
class ShipGlow {
public:
    explicit ShipGlow(Ship& ship)
        : ship(ship) {}

    void Load(const Ship::Prototype& type); // on the loader thread
    void Update(float time);
    void Render(); // with the ship's world matrix
    void ShowShieldHit(const N5mVector& point);
    float GetHit() const { return hit; } // what is left of its light, 0 to 1
    void SetHit(float light) { hit = light; }
    void ShowPull(float strength, const N5mVector& direction); // of a field that holds the ship, 0 to 1
    bool HidesShip() const { return disguise && disguise->intensity == 1; }

private:
    void Disguise(float time);

    Ship& ship;
    std::unique_ptr<AtmosphereFire> air;
    std::unique_ptr<PullEffect> shield;
    float hit = 0;                          // 1 at the moment of one
    bool isNew = true;                      // until its first frame
    std::unique_ptr<DisguiseGlow> disguise; // while there is one
    bool isUncovering = false;
};
