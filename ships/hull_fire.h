#pragma once

#include "effects/flame_particles.h"
#include "ships/ship_type.h"

#include <memory>

// Flames over the hull of a ship that computers fly: for half a minute after a hit went through its armour.
class HullFire {
public:
    explicit HullFire(Ship& ship)
        : ship(ship) {}

    void Load(const Ship::Prototype& type); // on the loader thread

    void Ignite() { burning = 1; }
    void PutOut() { burning = intensity = 0; }
    void Update(float time);
    void Render(); // with the ship's world matrix

    bool IsPresent() const { return flames != nullptr; }
    bool IsBurning() const { return burning >= 0.001f; }
    float GetIntensity() const { return intensity; } // 0 to 1

    float fake = 0; // burns so strongly without damage

private:
    Ship& ship;
    std::unique_ptr<FlameParticles> flames;
    float burning = 0;
    float intensity = 0;
};
