#pragma once

class ShipTarn;

// What makes the cockpit tremble: heat, explosions near by, meteors, its own guns, and engines that get
// louder.
class Strain {
public:
    explicit Strain(const ShipTarn& ship)
        : ship(ship) {}

    void Update(float time);
    void OnWeaponFired() { weapons = 0.002f; }
    float GetStrength() const; // radians

private:
    const ShipTarn& ship;
    float weapons = 0, engines = 0;
    float thrust = 0; // of all engines, in the last frame
};
