#include "objects/flight/snag.h"

#include "objects/flight/dynamic_ship.h"
#include "objects/physics/body_frame.h"

#include <algorithm>

void Snag::Touch(const N5mVector& place) { by += (place - by) * 0.2f; }

void Snag::Step(float time, float sinceTouch) {
    constexpr float free = 1, fast = 10; // seconds, and metres per second
    constexpr double near = 2;           // metres
    backsOutFor = std::max(backsOutFor - time, 0.0f);
    if (sinceTouch > free || ship.GetSpeed() > fast)
        by = {};
    heldFor = by == N5mVector() || ship.HasCollidable() || !ship.HasWeight() ? 0 : heldFor + time;
    if (!Holds() || (ship.GetPosition() - stuckAt).Length() > near) { // or it slides on
        stuckAt = ship.GetPosition();
        stuckFor = 0;
    }
    stuckFor += time;
}

bool Snag::PushesOff(const N5mVector& tilt, float time, N5mVector& push) const {
    constexpr float uneven = 0.2f, patience = 1, strength = 10; // a sine, seconds, metres per second in one
    // Away from there, and down its own slope where an edge is below its middle.
    const N5mVector up = ship.DynamicShip::GetLocalUp(),
                    away = ToWorld(ship.GetOrientation(), {0, 2, 0}) - by;
    push = WithLength(away - up * away.DotWith(up), strength * time);
    return heldFor > patience && tilt.Length() >= uneven;
}

bool Snag::LetsGo(N5mVector& velocity) {
    constexpr float patience = 4, rise = 10; // seconds, and metres per second
    if (!Holds() || stuckFor < patience)
        return false;
    float aside = rise;
    for (const N5mVector& point : ship.GetCollisionPoints())
        aside = std::max(aside, point.Length() + 5);
    const N5mVector up = ship.DynamicShip::GetLocalUp();
    velocity = up * rise + WithLength(up * by.DotWith(up) - by, aside);
    heldFor = 0;
    by = {};
    backsOutFor = 1.2f;
    return true;
}
