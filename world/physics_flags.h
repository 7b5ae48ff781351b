#pragma once

#include <cstdint>

// What helps the pilot. Bits that are not named here are kept for others.
enum PhysicsFlag : std::uint8_t {
    FilterVelocity = 0x01,  // in the simulator mode, ships drift less
    LevelWings = 0x02,      // in the arcade mode
    HoldLevel = 0x08,       // near the ground, while going up or down
    TurnWithPlanets = 0x10, // what stands on them does
    LevelWingsInAir = 0x40,
    LevelNow = 0x80, // also at rest, as long as a key is held
};
constexpr std::uint8_t ComputerControlledFlags = 0x20 | LevelWings;

// The player's choice, for all ships and planets of the game. Ships hear of changes by SetGlobalPhysicsFlags
// in objects/physics_settings.h.
inline std::uint8_t globalPhysicsFlags = ComputerControlledFlags;
inline std::uint8_t GetGlobalPhysicsFlags() { return globalPhysicsFlags; }
