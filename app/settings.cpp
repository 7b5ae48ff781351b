/*
 * Reads the settings files and hands their values to the game's parts. ReadSettings takes what
 * holds for the whole program, LoadProfileSettings what one player chose, and ApplyDifficulty
 * turns the profile's difficulty into factors on his ship. Defaults stand in the code beside the
 * keys, except where a program setting serves as the default for the profile's own. Values are
 * kept in the game even where the part that uses them does not exist yet.
 */
#include "app/game_app.h"
#include "engine/core/ini_cache.h"
#include "engine/core/text.h"
#include "engine/render/device.h"
#include "engine/script/vm.h"
#include "engine/sound/sound_system.h"
#include "game/input/input_system.h"
#include "game/input/mouse_settings.h"
#include "game/players_folder.h"
#include "mission/scenario_music.h"
#include "objects/physics_settings.h"
#include "player/ship_tarn.h"

#include <algorithm>

// What the program's own settings say: where the players' folders are, and how the program behaves for all of
// them.

namespace {

// Any word but the two known ones, or none at all, leaves the choice to SaveAsConfigured.
SaveFormat ReadSaveFormat(const std::string& settings) {
    std::string type;
    IniGetString(type, settings, "Testing", "SaveType");
    return IsSameWord(type, "text")     ? SaveAsText
           : IsSameWord(type, "binary") ? SaveAsBinary
                                        : SaveAsConfigured;
}

} // namespace

void GameApp::ReadSettings() {
    profile.savesFolder = ReadPlayersFolder("SavedGamesDir");
    profile.name = ReadLastProfile();
    saveFormat = ReadSaveFormat(settingsPath);

    IniGetInt(details.mayShowCloudsIn128Mb, settingsPath, "Settings", "MayShowCloudsIn128Mb");
    IniGetFloat(bloom.kernelSize, settingsPath, "Settings", "BloomKernelSize");
    IniGetFloat(bloom.strength, settingsPath, "Settings", "BloomStrength");
    IniGetFloat(film.frameLength, settingsPath, "Settings", "FilmFrameLength");
    IniGetFloat(mouseSettings.rotatePower, settingsPath, "Settings", "MouseRotatePower");
    IniGetFloat(mouseSettings.powerCoeff, settingsPath, "Input", "MousePowerCoeff");

    float musicVolume = 1;
    IniGetFloat(musicVolume, settingsPath, "Settings", "BGMusic");
    // The music and the sound system are used here without a test, so both must exist before the
    // settings are read.
    music->SetVolume(musicVolume);
    N5sSystem::Get()->SetDopplerFactor(0.1f);
}

// ---- What the player's profile says

void GameApp::LoadProfileSettings() {
    const std::string file = profile.GetSettingsPath();
    // The parameter goes in holding the default and comes back as the result, so each setting
    // below is one expression.
    const auto number = [&](const char* section, const char* key, float value) {
        IniGetFloat(value, file, section, key);
        return value;
    };
    const auto whole = [&](const char* section, const char* key, int value) {
        IniGetInt(value, file, section, key);
        return value;
    };

    // Whatever a damaged file says, the picture is seen and the mouse steers.
    profile.gamma = std::clamp(number("Video", "Gamma", 1), 0.4f, 3.0f);
    // The exponent is stored in the profile in either case; only its use waits for a device.
    if (DevGetDevice()) {
        DevSetGammaExponent(profile.gamma);
        DevApplyGamma();
    }
    // As an unsigned number -1 is 0xFFFFFFFF: a profile that says nothing of details has all bits
    // set.
    details.bits = static_cast<std::uint32_t>(whole("Graphics", "SupportDetail", -1));

    profile.use3dSounds = whole("Sound", "Use3dSoundEffects", 1) != 0;
    // Without a sound system the volumes are not even read, while the choice of 3D sounds is still
    // remembered.
    if (N5sSystem* const sounds = N5sSystem::Get()) {
        sounds->Set3DEnabled(profile.use3dSounds);
        for (const VolumeSetting& volume : volumeSettings)
            volume.Set(number("Sound", volume.key, volume.defaultValue));
    }

    profile.primaryInput = whole("Input", "PrimaryInput", 0);
    profile.useForceFeedback = whole("Input", "UseFFB", 0) != 0;
    mouseSettings.hudMode = whole("Input", "MouseHudMode", 1);
    // Two steps: the program's setting replaces the 10, then the profile's value replaces that,
    // and the result is held within 0 and 50. With 20 in the program's file and nothing in the
    // profile it is 20; with 70 in the profile it is 50.
    float safeZone = 10;
    IniGetFloat(safeZone, settingsPath, "Settings", "InputSafeZone");
    mouseSettings.safeZone = std::clamp(number("Input", "InputSafeZone", safeZone), 0.0f, 50.0f);
    mouseSettings.sensitivity = std::clamp(number("Input", "MouseSensitivity", 0.3f), 0.1f, 2.0f);
    if (inputSystem)
        inputSystem->SetMouseSensitivity(mouseSettings.sensitivity);

    // Only the number 1 chooses the simulator; any other gives arcade.
    SetGlobalPhysicsMode(whole("Physics", "Physics", 0) == 1 ? PhysicsMode::Simulator : PhysicsMode::Arcade);
    SetGlobalPhysicsFlags(PhysicsFlagsFromFile(whole("Physics", "PhysicsFlags", 45)));
}

void GameApp::ApplyDifficulty() {
    if (!playerShip)
        return;
    // The number becomes part of the key: difficulty 2 reads "Armor2" and "Weapons2". Both factors
    // start at 1, which changes nothing.
    const std::string difficulty = std::to_string(profile.GetDifficulty());
    float armour = 1, damage = 1;
    IniGetFloat(armour, settingsPath, "Difficulty", "Armor" + difficulty);
    IniGetFloat(damage, settingsPath, "Difficulty", "Weapons" + difficulty);
    // The lower bound keeps a zero or negative number in the file from reaching the ship.
    playerShip->armourCoef = std::max(ShipTarn::LeastCoef, armour);
    playerShip->damageCoef = std::max(ShipTarn::LeastCoef, damage);
}
