/*
 * Moves the gear between down and up at a fixed pace, and tells the ship when it sets off and when
 * it arrives; PutDown skips the way and these calls.
 */
#include "ships/landing_gear.h"

#include "ships/ship_parts.h"

#include <algorithm>

void LandingGear::Toggle() {
    if (!ship.IsSystemWorking(ShassiSystem))
        return;
    motion = motion == Raising || position == 1 ? Lowering : Raising;
    ship.GetParts().look.PlayGear(motion == Lowering);
    ship.OnLandingGearMoving();
}

void LandingGear::PutDown() {
    SetPosition(0);
    ship.GetParts().look.PlayGear(true);
}

void LandingGear::Update(float time) {
    constexpr float speed = 0.7f; // of the whole way in a second
    if (motion == Resting)
        return;
    position = std::clamp(position + (motion == Raising ? speed : -speed) * time, 0.0f, 1.0f);
    // Comparing exactly works, as the clamp gives the bound itself.
    if (motion == Lowering && position == 0) {
        motion = Resting;
        ship.OnLandingGearDown();
    } else if (motion == Raising && position == 1) {
        motion = Resting;
        ship.OnLandingGearUp();
    }
}
