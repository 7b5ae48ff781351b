#include "objects/physics_settings.h"

namespace {
PhysicsMode globalMode = PhysicsMode::Arcade;
std::uint8_t globalFlags = 0x22;
} // namespace

PhysicsMode GetGlobalPhysicsMode() { return globalMode; }

void SetGlobalPhysicsMode(PhysicsMode mode) { globalMode = mode; }

std::uint8_t GetGlobalPhysicsFlags() { return globalFlags; }

void SetGlobalPhysicsFlags(std::uint8_t flags) { globalFlags = flags; }
