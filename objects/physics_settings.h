#pragma once

#include <cstdint>

// How ships fly.
enum class PhysicsMode { Arcade = 0, Simulator = 1 };

// What helps the pilot. Bits that are not named here are kept for others.
enum PhysicsFlag : std::uint8_t {
    FilterVelocity = 0x01,  // in the simulator mode, ships drift less
    LevelWings = 0x02,      // in the arcade mode
    HoldLevel = 0x08,       // near the ground, while going up or down
    TurnWithPlanets = 0x10, // what stands on them does
    LevelWingsInAir = 0x40,
};
constexpr std::uint8_t ComputerControlledFlags = 0x20 | LevelWings;

// For all ships, of which only the player's changes with them.
PhysicsMode GetGlobalPhysicsMode();
void SetGlobalPhysicsMode(PhysicsMode mode);
std::uint8_t GetGlobalPhysicsFlags();
void SetGlobalPhysicsFlags(std::uint8_t flags);
