#pragma once

#include <cstdint>

// How all ships fly.
enum class PhysicsMode { Arcade = 0, Simulator = 1 };

PhysicsMode GetGlobalPhysicsMode();
void SetGlobalPhysicsMode(PhysicsMode mode);

// The flight model's flags that the player has chosen for all ships.
enum PhysicsFlag : std::uint8_t { TurnWithPlanets = 0x10 };

std::uint8_t GetGlobalPhysicsFlags();
void SetGlobalPhysicsFlags(std::uint8_t flags);
