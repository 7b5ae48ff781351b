/*
 * Connects a player's profile with the running game: paths of the profile's files, volumes,
 * physics flags and the choice of steering. Volumes go straight to the sound system, where
 * category 0 stands for the global one.
 */
#include "game/profile.h"

#include "engine/core/ini_cache.h"
#include "engine/sound/sound_system.h"
#include "game/input/input_system.h"
#include "game/running_game.h"

// The header declares this array with five elements, so its size there must change along with the
// entries.
const VolumeSetting volumeSettings[] = {
    {0, "GlobalVolume", 0.7f},
    {SOUND_MUSIC, "MusicVolume", 0.6f},
    {SOUND_SPEECH, "SpeachVolume", 0.9f},
    {SOUND_EFFECTS, "EffectsVolume", 0.9f},
    {SOUND_ENGINES, "EnginesVolume", 0.9f},
};

float VolumeSetting::Get() const {
    return category ? N5sSystem::Get()->GetCategoryVolume(category) : N5sSystem::Get()->GetGlobalVolume();
}

void VolumeSetting::Set(float value) const {
    if (category)
        N5sSystem::Get()->SetCategoryVolume(category, value);
    else
        N5sSystem::Get()->SetGlobalVolume(value);
}

std::uint8_t PhysicsFlagsFromFile(int bits) {
    // For example 0x25 in the file becomes 0x05 | 0x20 | 0x40 = 0x65, and PhysicsFlagsToFile turns
    // that into 0x25 again. Higher bits are dropped.
    return static_cast<std::uint8_t>((bits & 0x1F) | 0x20 | (bits & 0x20) << 1);
}

int PhysicsFlagsToFile(std::uint8_t flags) { return (flags & 0x1F) | (flags & 0x40) >> 1; }

std::string PlayerProfile::GetFolder() const { return savesFolder + name + "\\"; }
std::string PlayerProfile::GetSettingsPath() const { return GetFolder() + "Settings.ini"; }

int PlayerProfile::GetDifficulty() const {
    int difficulty = 0;
    IniGetInt(difficulty, GetSettingsPath(), "Game", "Difficulty");
    return difficulty;
}

bool SteersByJoystick(const RunningGame& game) {
    // The wish alone isn't enough: there must be an input system, tested before it is used, and it
    // must have a controller.
    return game.profile.primaryInput == 1 && game.inputSystem && game.inputSystem->HasController();
}
