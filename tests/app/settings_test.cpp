/*
 * Checks how written settings reach the running game and what stands in for a missing or odd
 * value. WriteProfile leaves a settings file with a single key, then LoadProfileSettings or
 * ApplyDifficulty is called and the values in force are read back. Further tests cover the detail
 * bits, the players' folder, the numbering of screenshots and a script function's count of
 * parameters. Several write below the current folder, so leftovers matter to them.
 */
#include "game/input/mouse_settings.h"
#include "game/players_folder.h"
#include "objects/physics_settings.h"
#include "platform/system.h"
#include "tests/app/running_game.h"

#include <algorithm>

namespace {

// A player whose settings say this, and nothing else.
void WriteProfile(GameApp& game, const char* section, const char* key, const char* value) {
    game.profile.savesFolder = ".\\Players\\";
    game.profile.name = "Test";
    CreateFolder("Players");
    CreateFolder("Players/Test");
    // Without this the key of an earlier case would stay in the file beside the new one.
    DeleteFile(game.profile.GetSettingsPath());
    WriteProfileString(game.profile.GetSettingsPath(), section, key, value);
}

} // namespace

TEST_F(WholeGame, PutsAProfileIntoForce) {
    WriteProfile(*game, "Game", "Name", "nobody");
    game->LoadProfileSettings();
    EXPECT_EQ(game->profile.gamma, 1);
    EXPECT_EQ(game->details.GetLevel(17, 2), 2u);
    EXPECT_TRUE(game->details.IsEnabled(Details::Bloom));
    EXPECT_EQ(mouseSettings.sensitivity, 0.3f);
    EXPECT_EQ(GetGlobalPhysicsMode(), PhysicsMode::Arcade);
    const float volumes[] = {sounds.GetGlobalVolume(), sounds.GetCategoryVolume(SOUND_MUSIC),
                             sounds.GetCategoryVolume(SOUND_SPEECH), sounds.GetCategoryVolume(SOUND_ENGINES)};
    EXPECT_TRUE(std::ranges::equal(volumes, std::array{0.7f, 0.6f, 0.9f, 0.9f}));

    // Numbers, switches and modes are compared as doubles. PhysicsFlags doesn't come back as
    // written: 0 gives 0x20, 45 is 0x2D and gives 0x6D, with 0x40 added, and 255 is 0xFF and loses
    // 0x80.
    const struct {
        const char *section, *key, *value;
        std::function<double()> inForce;
        double expected;
    } cases[] = {
        {"Physics", "PhysicsFlags", "0", GetGlobalPhysicsFlags, 0x20},
        {"Physics", "PhysicsFlags", "45", GetGlobalPhysicsFlags, 0x6D},
        {"Physics", "PhysicsFlags", "255", GetGlobalPhysicsFlags, 0x7F},
        {"Physics", "Physics", "1", [] { return int(GetGlobalPhysicsMode()); }, 1},
        {"Graphics", "SupportDetail", "1", [&] { return game->details.IsEnabled(Details::Bloom); }, 0},
        {"Sound", "SpeachVolume", "0.25", [&] { return sounds.GetCategoryVolume(SOUND_SPEECH); }, 0.25},
        {"Input", "InputSafeZone", "5", [] { return mouseSettings.safeZone; }, 5},
        {"Game", "Difficulty", "2", [&] { return game->profile.GetDifficulty(); }, 2},
        {"Game", "Difficulty", "", [&] { return game->profile.GetDifficulty(); }, 0},
    };
    for (const auto& now : cases) {
        WriteProfile(*game, now.section, now.key, now.value);
        game->LoadProfileSettings();
        EXPECT_EQ(now.inForce(), now.expected) << now.key << "=" << now.value;
    }
}

TEST_F(WholeGame, GivesTheDifficultyToTheShip) {
    WriteProfile(*game, "Game", "Difficulty", "2");
    // The key's digit is the difficulty: with 2 in the profile, Armor2 is taken. No key for the
    // damage is written here, and its factor stays at 1.
    WriteProfileString("tarn.ini", "Difficulty", "Armor2", "0.5");
    game->ApplyDifficulty();
    EXPECT_EQ(game->playerShip->armourCoef, 0.5f);
    EXPECT_EQ(game->playerShip->damageCoef, 1);
}

TEST(Details, AreBitsAndPairsOfBits) {
    GameApp game;
    game.details.SetEnabled(5, false);
    EXPECT_FALSE(game.details.IsEnabled(5));
    EXPECT_FALSE(game.details.IsEnabled(32));
    // Level 1 in the pair of bits 13 and 14 sets 13 and clears 14. Hence 2u << 13, which is bit
    // 14, among the cleared bits below.
    game.details.SetLevel(13, 1);
    EXPECT_EQ(game.details.GetLevel(13, 2), 1u);
    EXPECT_EQ(game.details.GetLevel(15, 2), 2u); // 3 is stored there
    EXPECT_EQ(game.details.GetLevel(32, 2), 0u);
    EXPECT_EQ(game.details.bits, ~(1u << 5 | 2u << 13));
}

TEST(PlayersFolder, FollowsTheDocuments) {
    const std::string documents = DocumentsFolder();
    // What precedes %%MY_DOCS%% is dropped, the documents folder takes its place, and a backslash
    // is added where one is missing after it or at the end. An empty value stays empty.
    const struct {
        const char* value;
        std::string folder;
    } cases[] = {
        {"", ""},
        {".\\Profiles\\", ".\\Profiles\\"},
        {".\\Players\\Saves", ".\\Players\\Saves\\"},
        {"C:\\ignored\\%%MY_DOCS%%\\tarn test\\Saves\\", documents + "\\tarn test\\Saves\\"},
        {"%%MY_DOCS%%tarn test\\Saves", documents + "\\tarn test\\Saves\\"},
    };
    for (const auto& [value, folder] : cases) {
        WriteProfileString("tarn.ini", "Profiles", "SavedGamesDir", value);
        EXPECT_EQ(ReadPlayersFolder("SavedGamesDir"), folder);
    }
    // Reading the setting also made the folders. They are removed from the inside out.
    EXPECT_TRUE(FolderExists("Players/Saves"));
    RemoveFolder("Players/Saves");
    RemoveFolder("Players");
    EXPECT_TRUE(FolderExists(documents + "/tarn test/Saves"));
    RemoveFolder(documents + "/tarn test/Saves");
    RemoveFolder(documents + "/tarn test");
    // A missing key isn't an empty one: now a default comes back instead of an empty text.
    DeleteProfileSection("tarn.ini", "Profiles");
    EXPECT_EQ(ReadPlayersFolder("SavedGamesDir"), ".\\SavedGames\\");
}

TEST_F(WholeGame, NumbersItsPictures) {
    for (const FoundFile& file : FindFiles("screenshots\\*.bmp"))
        DeleteFile("screenshots/" + file.name);
    const auto takePicture = [this] {
        game->requests.screenshot = true;
        Tick();
    };
    for (int i = 0; i < 3; ++i)
        takePicture();
    DeleteFile("screenshots/photo0001.bmp");
    takePicture(); // a gap is filled first
    takePicture();
    Tick();
    // 3 - 1 + 2 = 4. The last Tick adds none, so a request holds for one frame only.
    EXPECT_EQ(FindFiles("screenshots\\*.bmp").size(), 4u);
    EXPECT_TRUE(FileExists("screenshots/photo0003.bmp"));
}

TEST_F(WholeGame, LetsScriptsSetTheFocus) {
    SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return int(IDOK); });
    std::string error;
    try {
        game->vm->RunString("dofParams(1, 2, 3);");
    } catch (const N5cException& exception) {
        error = exception.what();
    }
    SetMessageBoxHook(nullptr);
    // Had the script been accepted, error would be empty and this would fail.
    EXPECT_NE(error.find("invalid parameter count for dofParams"), error.npos) << error;
    game->vm->RunString("dofParams(0.5, -0.5, 0.5, 0.5);");
}
