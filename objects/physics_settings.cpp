/*
 * Holds the physics settings that all ships share and pushes each change into the ships listed at
 * that moment. The getter only reads back the last mode set, Arcade at first.
 */
#include "objects/physics_settings.h"

#include "objects/flight/dynamic_ship.h"

namespace {
PhysicsMode globalMode = PhysicsMode::Arcade;
} // namespace

PhysicsMode GetGlobalPhysicsMode() { return globalMode; }

void SetGlobalPhysicsMode(PhysicsMode mode) {
    globalMode = mode;
    for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
        ship->SetPhysicsMode(mode);
}

void SetGlobalPhysicsFlags(std::uint8_t flags) {
    globalPhysicsFlags = flags;
    for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
        ship->SetPhysicsFlags(flags);
}
