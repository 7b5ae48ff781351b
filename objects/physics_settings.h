#pragma once

#include "world/physics_flags.h"

// How ships fly.
enum class PhysicsMode { Arcade = 0, Simulator = 1 };

// For all ships, of which only the player's changes with them.
PhysicsMode GetGlobalPhysicsMode();
void SetGlobalPhysicsMode(PhysicsMode mode);
void SetGlobalPhysicsFlags(std::uint8_t flags);
