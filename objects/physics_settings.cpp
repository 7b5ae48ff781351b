#include "objects/physics_settings.h"

#include "objects/flight/dynamic_ship.h"

namespace {
PhysicsMode globalMode = PhysicsMode::Arcade;
std::uint8_t globalFlags = ComputerControlledFlags;
} // namespace

PhysicsMode GetGlobalPhysicsMode() { return globalMode; }

void SetGlobalPhysicsMode(PhysicsMode mode) {
    globalMode = mode;
    for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
        ship->SetPhysicsMode(mode);
}

std::uint8_t GetGlobalPhysicsFlags() { return globalFlags; }

void SetGlobalPhysicsFlags(std::uint8_t flags) {
    globalFlags = flags;
    for (DynamicShip* ship : AllCollection<DynamicShip>::Array)
        ship->SetPhysicsFlags(flags);
}
