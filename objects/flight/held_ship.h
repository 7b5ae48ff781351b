#pragma once

#include "objects/flight/dynamic_ship.h"
#include "objects/physics/turning_ground.h"

// By what it stands on: it leaves that upwards only. On an asteroid nothing has weight, but a pilot's hand is
// never quite still, and that lifts nobody off.
inline bool IsHeld(const DynamicShip& ship) {
    return ship.HasCollidable() &&
           (ship.HasWeight() ||
            (!ship.IsComputerControlled() && dynamic_cast<const TurningGround*>(ship.GetCollidable())));
}

// Pilots who go up or down there may have the ship turned to it. A ring's asteroids are ground, too.
inline bool IsNearGround(const DynamicShip& ship) {
    constexpr float near = 500; // metres
    return ship.nearSurface || ship.beltDistance < near;
}
