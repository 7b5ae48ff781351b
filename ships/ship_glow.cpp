#include "ships/ship_glow.h"

#include "objects/physics/body_frame.h"
#include "world/ship.h"

#include <algorithm>

void ShipGlow::Load(const Ship::Prototype& type) {
    isNew = true;
    air.reset();
    shield.reset();
    disguise.reset();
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
    Disguise(time);
    isNew = false;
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

// One that is taken off goes for good: whoever wants it back meanwhile has to ask again.
void ShipGlow::Disguise(float time) {
    dmShip* const record = ship.GetShipRecord();
    const Ship::Prototype* const type = ship.GetType();
    if (!record || !type || !type->shieldGlow.scene || (!disguise && !record->Disguise))
        return;
    if (!disguise) {
        disguise = std::make_unique<DisguiseGlow>();
        disguise->Init(type->shieldGlow);
        disguise->direction = {0, 0, -1};
        disguise->intensity = isNew; // whoever comes disguised, from a saved game, say, is never seen without
    }
    if (!isUncovering && !record->Disguise && disguise->intensity < 1)
        disguise->intensity = 0; // it hadn't closed yet: it is gone at once
    isUncovering |= !record->Disguise;
    if (isUncovering)
        record->Disguise = 0;
    constexpr float change = 4; // seconds
    disguise->intensity =
        std::clamp(disguise->intensity + (isUncovering ? -time : time) / change, 0.0f, 1.0f);
    if (disguise->intensity > 0)
        return;
    disguise.reset();
    isUncovering = false;
}

void ShipGlow::Render() {
    constexpr float seen = 0.1f;
    if (disguise)
        disguise->Render();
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
