#pragma once

#include <cstdint>

class GameApp;

// What the game reads from a player's profile and the menu writes there.

struct VolumeSetting {
    int category; // 0: of all sounds
    const char* key;
    float defaultValue;

    float Get() const; // in force
    void Set(float value) const;
};
extern const VolumeSetting volumeSettings[5];

// As the player wishes; while there is none the mouse does.
bool SteersByJoystick(const GameApp& game);

// The file has no bit for the flag 0x20, which is always set: its bit 5 is the flag 0x40.
std::uint8_t PhysicsFlagsFromFile(int bits);
int PhysicsFlagsToFile(std::uint8_t flags);
