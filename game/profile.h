#pragma once

#include <cstdint>
#include <string>

class RunningGame;

// Who plays: a folder with settings and saved games.
struct PlayerProfile {
    std::string savesFolder; // of all players; ends in a separator
    std::string name;

    std::string GetFolder() const; // ends in a separator
    std::string GetSettingsPath() const;
    int GetDifficulty() const;

    float gamma = 1;
    bool use3dSounds = true;
    int primaryInput = 0; // 0 mouse, 1 joystick
    bool useForceFeedback = false;
};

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
bool SteersByJoystick(const RunningGame& game);

// The file has no bit for the flag 0x20, which is always set: its bit 5 is the flag 0x40.
std::uint8_t PhysicsFlagsFromFile(int bits);
int PhysicsFlagsToFile(std::uint8_t flags);
