#pragma once

#include <cstdint>

// What a test for collisions looks at: a bit for each kind of collidable.
using CollisionKinds = std::uint32_t;

enum CollisionKind : CollisionKinds {
    CollidesAsObject = 1 << 0,     // stations, gates, deposits, mines and the like, with their own flag set
    CollidesAsFreeObject = 1 << 1, // the same things with the flag clear
    CollidesAsMeteor = 1 << 2,
    CollidesAsShip = 1 << 3,
    CollidesAsAsteroids = 1 << 4,
    CollidesAsGround = 1 << 5, // of planets and small bodies
};
constexpr CollisionKinds AllCollisionKinds = 0xFFFFFFFF;
