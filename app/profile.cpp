#include "app/game_app.h"
#include "app/input/input_system.h"
#include "app/input/mouse_settings.h"
#include "app/sound/sound_system.h"
#include "engine/core/ini_cache.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "objects/physics_settings.h"

// A player's profile.

namespace {

// The file has no bit for the flag 0x20, which is always set: its bit 5 is the flag 0x40.
std::uint8_t PhysicsFlagsFromFile(int bits) {
    return static_cast<std::uint8_t>((bits & 0x1F) | 0x20 | (bits & 0x20) << 1);
}

} // namespace

std::string GameApp::GetProfileFolder() const { return savesFolder + profileName + "\\"; }
std::string GameApp::GetProfileSettingsPath() const { return GetProfileFolder() + "Settings.ini"; }

void GameApp::LoadProfileSettings() {
    const std::string file = GetProfileSettingsPath();
    const auto number = [&](const char* section, const char* key, float value) {
        IniGetFloat(value, file, section, key);
        return value;
    };
    const auto whole = [&](const char* section, const char* key, int value) {
        IniGetInt(value, file, section, key);
        return value;
    };

    gamma = number("Video", "Gamma", 1);
    if (DevGetDevice()) {
        DevSetGammaExponent(gamma);
        DevApplyGamma();
    }
    supportDetail = static_cast<std::uint32_t>(whole("Graphics", "SupportDetail", -1));

    use3dSounds = whole("Sound", "Use3dSoundEffects", 1) != 0;
    if (N5sSystem* sounds = N5sSystem::Get()) {
        sounds->SetGlobalVolume(number("Sound", "GlobalVolume", 0.7f));
        sounds->SetCategoryVolume(SOUND_MUSIC, number("Sound", "MusicVolume", 0.6f));
        sounds->SetCategoryVolume(SOUND_SPEECH, number("Sound", "SpeachVolume", 0.9f));
        sounds->SetCategoryVolume(SOUND_EFFECTS, number("Sound", "EffectsVolume", 0.9f));
        sounds->SetCategoryVolume(SOUND_ENGINES, number("Sound", "EnginesVolume", 0.9f));
    }

    primaryInput = whole("Input", "PrimaryInput", 0);
    useForceFeedback = whole("Input", "UseFFB", 0) != 0;
    mouseSettings.hudMode = whole("Input", "MouseHudMode", 1);
    float safeZone = 10;
    IniGetFloat(safeZone, settingsPath, "Settings", "InputSafeZone");
    mouseSettings.safeZone = number("Input", "InputSafeZone", safeZone);
    mouseSettings.sensitivity = number("Input", "MouseSensitivity", 0.3f);
    if (inputSystem)
        inputSystem->SetMouseSensitivity(mouseSettings.sensitivity);

    SetGlobalPhysicsMode(whole("Physics", "Physics", 0) == 1 ? PhysicsMode::Simulator : PhysicsMode::Arcade);
    SetGlobalPhysicsFlags(PhysicsFlagsFromFile(whole("Physics", "PhysicsFlags", 45)));
}

int GameApp::GetDifficulty() const {
    int difficulty = 0;
    IniGetInt(difficulty, GetProfileSettingsPath(), "Game", "Difficulty");
    return difficulty;
}

void GameApp::ApplyDifficulty() {
    const std::string difficulty = std::to_string(GetDifficulty());
    float armour = 1, damage = 1;
    IniGetFloat(armour, settingsPath, "Difficulty", "Armor" + difficulty);
    IniGetFloat(damage, settingsPath, "Difficulty", "Weapons" + difficulty);
    vm->RunString("scenario.playerArmourCoef = " + std::to_string(armour) + ";");
    vm->RunString("scenario.playerDamageCoef = " + std::to_string(damage) + ";");
}
