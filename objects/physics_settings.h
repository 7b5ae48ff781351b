#pragma once

#include <cstdint>

// The flight model's flags that the player has chosen for all ships.
enum PhysicsFlag : std::uint8_t { TurnWithPlanets = 0x10 };

std::uint8_t GetGlobalPhysicsFlags();
void SetGlobalPhysicsFlags(std::uint8_t flags);
