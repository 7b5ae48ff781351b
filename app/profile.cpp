/*
 * Reads a player's settings from the Settings.ini of his profile and puts them into force in the
 * renderer, sound, input and physics. Values go through small helpers that carry the default
 * along, so an incomplete file still gives a full set. Difficulty goes another way: the profile
 * holds only its number, and ApplyDifficulty looks up the factors for it in the game's own
 * settings and hands them to the script.
 */
#include "app/profile.h"

#include "app/game_app.h"
#include "app/input/input_system.h"
#include "app/input/mouse_settings.h"
#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "objects/physics_settings.h"

// The keys are spelled as in the profile's file; one spelled differently would no longer find the
// player's value and fall back to the default.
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
    // 45 is 0x2D: the low five bits give 0x0D, 0x20 is added, and bit 5 moves up to 0x40, which
    // makes 0x6D. PhysicsFlagsToFile turns that into 45 again. Higher bits of the file are
    // dropped.
    return static_cast<std::uint8_t>((bits & 0x1F) | 0x20 | (bits & 0x20) << 1);
}

int PhysicsFlagsToFile(std::uint8_t flags) { return (flags & 0x1F) | (flags & 0x40) >> 1; }

// Nothing is put between the first two parts, so savesFolder has to end in a separator.
std::string GameApp::GetProfileFolder() const { return savesFolder + profileName + "\\"; }
std::string GameApp::GetProfileSettingsPath() const { return GetProfileFolder() + "Settings.ini"; }

void GameApp::LoadProfileSettings() {
    const std::string file = GetProfileSettingsPath();
    // The parameter comes in as the default and goes out as the file's value if there is one.
    const auto number = [&](const char* section, const char* key, float value) {
        IniGetFloat(value, file, section, key);
        return value;
    };
    const auto whole = [&](const char* section, const char* key, int value) {
        IniGetInt(value, file, section, key);
        return value;
    };

    gamma = number("Video", "Gamma", 1);
    // The value is kept even without a device; only applying it needs one.
    if (DevGetDevice()) {
        DevSetGammaExponent(gamma);
        DevApplyGamma();
    }
    // The default of -1 becomes a number with all 32 bits set.
    supportDetail = static_cast<std::uint32_t>(whole("Graphics", "SupportDetail", -1));

    use3dSounds = whole("Sound", "Use3dSoundEffects", 1) != 0;
    if (N5sSystem::Get())
        for (const VolumeSetting& volume : volumeSettings)
            volume.Set(number("Sound", volume.key, volume.defaultValue));

    primaryInput = whole("Input", "PrimaryInput", 0);
    useForceFeedback = whole("Input", "UseFFB", 0) != 0;
    mouseSettings.hudMode = whole("Input", "MouseHudMode", 1);
    // The profile's value goes before that of the game's settings, which goes before 10.
    float safeZone = 10;
    IniGetFloat(safeZone, settingsPath, "Settings", "InputSafeZone");
    mouseSettings.safeZone = number("Input", "InputSafeZone", safeZone);
    mouseSettings.sensitivity = number("Input", "MouseSensitivity", 0.3f);
    if (inputSystem)
        inputSystem->SetMouseSensitivity(mouseSettings.sensitivity);

    SetGlobalPhysicsMode(whole("Physics", "Physics", 0) == 1 ? PhysicsMode::Simulator : PhysicsMode::Arcade);
    SetGlobalPhysicsFlags(PhysicsFlagsFromFile(whole("Physics", "PhysicsFlags", 45)));
}

bool SteersByJoystick(const GameApp& game) {
    return game.primaryInput == 1 && game.inputSystem && game.inputSystem->HasController();
}

int GameApp::GetDifficulty() const {
    int difficulty = 0;
    IniGetInt(difficulty, GetProfileSettingsPath(), "Game", "Difficulty");
    return difficulty;
}

void GameApp::ApplyDifficulty() {
    // Difficulty 2 reads the keys Armor2 and Weapons2; a factor that isn't there stays 1 and
    // changes nothing.
    const std::string difficulty = std::to_string(GetDifficulty());
    float armour = 1, damage = 1;
    IniGetFloat(armour, settingsPath, "Difficulty", "Armor" + difficulty);
    IniGetFloat(damage, settingsPath, "Difficulty", "Weapons" + difficulty);
    // The script's "scenario" must exist already, since only a member of it is assigned.
    vm->RunString("scenario.playerArmourCoef = " + std::to_string(armour) + ";");
    vm->RunString("scenario.playerDamageCoef = " + std::to_string(damage) + ";");
}
