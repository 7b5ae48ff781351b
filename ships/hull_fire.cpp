/*
 * Lets the hull's fire burn down and drives its flame particles, which follow the fire's strength
 * slowly; the player's ship has only the burning state.
 */
#include "ships/hull_fire.h"

#include <algorithm>

void HullFire::Load(const Ship::Prototype& type) {
    const auto& fire = type.hullFire;
    flames =
        fire.count > 0 && !ship.IsPlayer()
            ? std::make_unique<FlameParticles>(fire.position, N5mVector{0, 0, -1}, fire.radius1, fire.radius2,
                                               fire.length, static_cast<unsigned>(fire.count))
            : nullptr;
}

void HullFire::Update(float time) {
    constexpr float duration = 30, fade = 3; // seconds
    // Burns down from 1 in 30 seconds, the player's too; a faked fire halts that.
    if (fake <= 0.0001f)
        burning = std::max(burning - time / duration, 0.0f);
    if (!flames) // the player's; in a session others see them
        return;
    const float target = fake > 0.0001f ? fake : burning;
    // Moves by at most a third in a second, so the flames neither jump up nor vanish.
    intensity = std::clamp(target, intensity - time / fade, intensity + time / fade);
    flames->intensity = intensity;
    if (intensity <= 0 && flames->IsBurntOut())
        return;
    constexpr float fast = 200; // metres per second
    flames->bend = ship.GetAngularVelocity() * -0.7f;
    flames->Update(time, {0, 0, -std::min(ship.GetSpeed() / fast, 1.0f)}, ship.GetPosition(),
                   ship.GetOrientation());
}

void HullFire::Render() {
    if (flames)
        flames->Render();
}
