#include "ships/ship_glow.h"

#include "objects/physics/body_frame.h"

#include <algorithm>

void ShipGlow::Load(const Ship::Prototype& type) {
    air.reset();
    shield.reset();
    if (type.airGlow.scene) {
        air = std::make_unique<AtmosphereFire>();
        air->Init(type.airGlow);
    }
    if (type.shieldGlow.scene) {
        shield = std::make_unique<PullEffect>();
        shield->Init(type.shieldGlow);
        shield->radii = {20, 15, 35};
        shield->drawPlane = false;
    }
}

void ShipGlow::Update(float time) {
    hit = std::max(hit - 0.4f * time, 0.0f);
    if (shield)
        shield->intensity = hit;
    if (!air)
        return;
    constexpr float slow = 1; // metres per second: only scripts let it burn then
    air->direction =
        ship.GetSpeed() > slow ? ToBody(ship.GetOrientation(), -ship.GetVelocity()) : N5mVector{0, 0, -1};
    air->intensity = ship.GetAtmosphereHeat();
}

void ShipGlow::Render() {
    constexpr float seen = 0.1f;
    if (shield && shield->intensity > seen)
        shield->Render();
    if (air && air->intensity > seen)
        air->Render();
}

void ShipGlow::ShowPull(float strength, const N5mVector& direction) {
    hit = std::max(hit, strength);
    if (shield)
        shield->direction = direction;
}

void ShipGlow::ShowShieldHit(const N5mVector& point) {
    hit = 1;
    if (shield)
        N5mVector::Normalize(shield->direction, -point);
}
