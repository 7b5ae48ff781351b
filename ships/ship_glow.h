#pragma once

#include "effects/sheath.h"
#include "ships/ship_type.h"

#include <memory>

// What shines around the whole ship: burning air, and the shield where it is hit.
class ShipGlow {
public:
    explicit ShipGlow(Ship& ship)
        : ship(ship) {}

    void Load(const Ship::Prototype& type); // on the loader thread
    void Update(float time);
    void Render(); // with the ship's world matrix
    void ShowShieldHit(const N5mVector& point);
    void ShowPull(float strength, const N5mVector& direction); // of a field that holds the ship, 0 to 1

private:
    Ship& ship;
    std::unique_ptr<AtmosphereFire> air;
    std::unique_ptr<PullEffect> shield;
    float hit = 0; // 1 at the moment of one
};
