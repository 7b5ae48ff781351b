#include "app/game_app.h"
#include "app/input/mouse_settings.h"
#include "app/players_folder.h"
#include "engine/core/ini_cache.h"
#include "engine/core/text.h"
#include "engine/sound/sound_system.h"
#include "mission/scenario_music.h"

#include <strings.h>

// What the program's own settings say: where the players' folders are, and how the program behaves for all of
// them.

namespace {

GameApp::SaveFormat ReadSaveFormat(const std::string& settings) {
    std::string type;
    IniGetString(type, settings, "Testing", "SaveType");
    return strcasecmp(type.c_str(), "text") == 0     ? GameApp::SaveAsText
           : strcasecmp(type.c_str(), "binary") == 0 ? GameApp::SaveAsBinary
                                                     : GameApp::SaveAsConfigured;
}

} // namespace

void GameApp::ReadSettings() {
    savesFolder = ReadPlayersFolder("SavedGamesDir");
    profileName = ReadLastProfile();
    saveFormat = ReadSaveFormat(settingsPath);

    IniGetInt(mayLoadSpace, settingsPath, "Settings", "MayLoadSpace");
    IniGetInt(mayShowCloudsIn128Mb, settingsPath, "Settings", "MayShowCloudsIn128Mb");
    IniGetInt(withoutLandscape, settingsPath, "Settings", "WithoutLandscape");
    IniGetFloat(bloomKernelSize, settingsPath, "Settings", "BloomKernelSize");
    IniGetFloat(bloomStrength, settingsPath, "Settings", "BloomStrength");
    IniGetFloat(film.frameLength, settingsPath, "Settings", "FilmFrameLength");
    IniGetFloat(mouseSettings.rotatePower, settingsPath, "Settings", "MouseRotatePower");
    IniGetFloat(mouseSettings.powerCoeff, settingsPath, "Input", "MousePowerCoeff");

    float musicVolume = 1;
    IniGetFloat(musicVolume, settingsPath, "Settings", "BGMusic");
    music->SetVolume(musicVolume);
    N5sSystem::Get()->SetDopplerFactor(0.1f);
}
