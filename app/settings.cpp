#include "app/game_app.h"
#include "app/input/mouse_settings.h"
#include "app/sound/sound_system.h"
#include "engine/core/ini_cache.h"
#include "engine/core/text.h"
#include "mission/scenario_music.h"
#include "platform/files.h"
#include "platform/system.h"

#include <strings.h>

// What the program's own settings say: where the players' folders are, and how the program behaves for all of
// them.

namespace {

constexpr char PlayerSettings[] = "./Settings.ini"; // who played last

// Makes every folder on the way.
void CreateFolders(const std::string& path) {
    for (std::size_t end = path.find_first_of("\\/"); end != path.npos;
         end = path.find_first_of("\\/", end + 1))
        if (end > 0)
            CreateFolder(path.substr(0, end));
}

// A value that begins in the player's documents gets their folder in place of the mark. What stands before
// the mark doesn't count.
std::string ReadSavesFolder(const std::string& settings) {
    constexpr std::string_view documentsMark = "%%MY_DOCS%%";
    std::string folder;
    if (!IniGetString(folder, settings, "Profiles", "SavedGamesDir"))
        return ".\\SavedGames\\";
    const std::size_t mark = folder.find(documentsMark);
    if (mark == folder.npos)
        return folder;
    const std::string documents = DocumentsFolder();
    if (documents.empty())
        return ".\\SavedGames\\";
    folder = documents + folder.substr(mark + documentsMark.size());
    CreateFolders(folder);
    return folder;
}

GameApp::SaveFormat ReadSaveFormat(const std::string& settings) {
    std::string type;
    IniGetString(type, settings, "Testing", "SaveType");
    return strcasecmp(type.c_str(), "text") == 0     ? GameApp::SaveAsText
           : strcasecmp(type.c_str(), "binary") == 0 ? GameApp::SaveAsBinary
                                                     : GameApp::SaveAsConfigured;
}

} // namespace

void GameApp::ReadSettings() {
    savesFolder = ReadSavesFolder(settingsPath);
    IniGetString(profileName, PlayerSettings, "Profiles", "LastLoadProfileName");
    saveFormat = ReadSaveFormat(settingsPath);

    IniGetInt(mayLoadSpace, settingsPath, "Settings", "MayLoadSpace");
    IniGetInt(mayShowCloudsIn128Mb, settingsPath, "Settings", "MayShowCloudsIn128Mb");
    IniGetInt(withoutLandscape, settingsPath, "Settings", "WithoutLandscape");
    IniGetFloat(bloomKernelSize, settingsPath, "Settings", "BloomKernelSize");
    IniGetFloat(bloomStrength, settingsPath, "Settings", "BloomStrength");
    IniGetFloat(film.frameLength, settingsPath, "Settings", "FilmFrameLength");
    IniGetFloat(mouseSettings.rotatePower, settingsPath, "Settings", "MouseRotatePower");
    IniGetFloat(mouseSettings.safeZone, settingsPath, "Settings", "InputSafeZone");
    IniGetFloat(mouseSettings.powerCoeff, settingsPath, "Input", "MousePowerCoeff");

    float musicVolume = 1;
    IniGetFloat(musicVolume, settingsPath, "Settings", "BGMusic");
    music->SetVolume(musicVolume);
    N5sSystem::Get()->SetDopplerFactor(0.1f);
}
