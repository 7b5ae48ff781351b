/*
 * Writes saved games into the pilot's folder, opens the page that lists them and checks its rows,
 * texts and picture, and what a choice leaves in game->requests. A save is a compiled script of
 * several parts: the state, a header with the description, the picture and a sum. WriteSave dates
 * each file a second after the one before, starting an hour ahead, so saves are listed in the
 * reverse of the order in which they were written. A file that is touched in another way gets the
 * present time and falls behind them.
 */
#include "engine/script/compiler.h"
#include "engine/script/vm.h"
#include "game/input/action_bindings.h"
#include "game/save_picture.h"
#include "game/saved_file.h"
#include "tests/mainmenu/menu_player.h"
#include "tests/mainmenu/written_save.h"

// The page of saved games.

namespace {

constexpr int deleteKey = 211;

class Saves : public MenuPlayer {
protected:
    // The description goes between single quotes as it is, so a quote inside it would end the
    // string. What is given as more follows as plain script and may be any statement, not only a
    // declaration.
    static std::string Described(const std::string& description, const std::string& more = "") {
        return "var SaveDescription='" + description + "';" + more;
    }

    std::vector<std::string> Rows() {
        std::vector<std::string> rows;
        N5wListBox* list = Find<N5wListBox>();
        for (int i = 0; i < list->GetCount(); ++i)
            rows.push_back(list->GetItem(i)->text);
        return rows;
    }
    void OpenSaves() {
        Open(MenuMain);
        Click("Load game");
    }
    // Reads a single pixel, which is enough because WriteSave fills a picture with one colour. The
    // product comes before the division to keep whole numbers exact: a width of 800 gives 608.
    D3DCOLOR PictureColour() { return Read().At(Width * 76 / 100, Height * 33 / 100); }
};

using Texts = std::vector<std::string>;

TEST_F(Saves, TheNewestComesFirstAndSomeAreNotListed) {
    WriteSave("a", Described("Old"));
    WriteSave("b", Described("Hidden", "var SaveIgnoreInMenu='1';"));
    WriteSave("c", "var SaveSystem='Terna';"); // says nothing of itself, though the one before did
    WriteSave("d", Described("New"));
    WriteWholeFile("Profiles/Pilot/script.n5c", "gameRan = 1;");
    OpenSaves();
    // The script was written last but bears the present time, so it stands behind saves dated an
    // hour ahead. Having no description, it goes by its file name.
    EXPECT_EQ(Rows(), (Texts{"New", "Old", "script.n5c"}));
    EXPECT_EQ(Find<N5wListBox>()->GetSelectedText(), "New") << "it is loaded with one click";
    // Opening the page reads headers only for show. Neither their variables nor the state may land
    // among the globals of the game.
    EXPECT_FALSE(game->vm->GetGlobalTable().HasMember("SaveSystem"));
    EXPECT_FALSE(game->vm->GetGlobalTable().HasMember("gameRan"));
}

// Whoever sent him the file.
TEST_F(Saves, AStrangersHeaderReachesNothing) {
    // If a header ran in the game's own machine, the call would leave touched behind, and the
    // declaration would turn money from 5 into 0.
    game->vm->RunString("function touch() { touched = 1; } storable money = 5;");
    WriteSave("a", Described("Calls", "touch();"));
    WriteSave("b", Described("Never ends", "while (1) {}"));
    WriteSave("c", Described("Declares", "var money='0';var touched='1';"));
    OpenSaves();
    // Only the header made of plain declarations gives its description. The call and the endless
    // loop leave their saves with file names, and the loop must not stop the page from opening.
    EXPECT_EQ(Rows(), (Texts{"Declares", "b.n5c", "a.n5c"}));
    EXPECT_FALSE(game->vm->GetGlobalTable().HasMember("touched"));
    EXPECT_EQ(game->vm->Variable("money").GetNumber(), 5);
}

TEST_F(Saves, ALongNameLeavesRoomForTheTime) {
    WriteSave("a", Described("Slow and expensive, Mission 3, Wed, 30 Dec 2026, 23:48:52"));
    OpenSaves();
    // The line break takes the place of the space after the first comma, and the later commas stay
    // as they are.
    EXPECT_EQ(Rows(), Texts{"Slow and expensive,\nMission 3, Wed, 30 Dec 2026, 23:48:52"});
}

// Whoever sent him the file.
TEST_F(Saves, AnEndlessNameHoldsNobodyUp) {
    std::string name;
    // This makes a million commas, each a place where the name could be broken. Work that grows
    // with the square of the length would overrun the five seconds below.
    while (name.size() < 2'000'000)
        name += ", ";
    WriteSave("a", Described(name));
    WriteSave("b", Described("High" + std::string(100, '\n') + "as a tower"));
    const double begin = ClockSeconds();
    OpenSaves();
    EXPECT_LT(ClockSeconds() - begin, 5);
    ASSERT_EQ(Rows().size(), 2u);
    // The save with the hundred line breaks is newer and has the first row. Were it drawn at its
    // full height, this click couldn't reach the second.
    ClickRow(1);
    EXPECT_TRUE(Find<N5wListBox>()->GetSelectedText().starts_with(", ")) << "both are seen";
}

TEST_F(Saves, ADamagedOneCanBeDeleted) {
    WriteSave("a", Described("Whole"));
    WriteSave("b", Described("Cut"));
    // Cutting the file also gives it the present time, so it drops behind the whole one although
    // it was written later.
    std::filesystem::resize_file("Profiles/Pilot/b.n5c", 60);
    int complaints = 0;
    // The hook holds a reference to complaints, so the old one has to be back before this function
    // returns.
    const MessageBoxHook before =
        SetMessageBoxHook([&](const std::string&, const std::string&, std::uint32_t) {
            ++complaints;
            return int(IDOK);
        });
    OpenSaves();
    EXPECT_EQ(Rows(), (Texts{"Whole", "b.n5c"}));
    EXPECT_EQ(complaints, 1);
    ClickRow(1, 2);
    EXPECT_FALSE(game->requests.startWorld) << "a running game would be lost for nothing";
    EXPECT_TRUE(Reads(Localise("menu_game_damaged")));
    EXPECT_EQ(complaints, 1) << "the page says it";
    Type(deleteKey);
    EXPECT_TRUE(Reads("Click again to delete it."));
    Type(deleteKey);
    EXPECT_FALSE(Reads("Click again to delete it.")) << "no row is selected now";
    SetMessageBoxHook(before); // from now on nobody complains
    OpenSaves();
    EXPECT_EQ(Rows(), Texts{"Whole"});
}

TEST_F(Saves, OneWhoseHeaderAloneIsDamagedCanBeLoaded) {
    const std::string path = "Profiles/Pilot/a.n5c";
    WriteSave("a", Described("Whole"));
    std::string bytes = ReadWholeFile(path).value();
    // Only the header becomes unreadable, so the row falls back to the file name. The state stands
    // in an earlier part and can still be loaded.
    bytes[bytes.find("SaveDescription") - 1] = 'X'; // of its length
    WriteWholeFile(path, bytes);
    const MessageBoxHook before =
        SetMessageBoxHook([](const std::string&, const std::string&, std::uint32_t) { return int(IDOK); });
    OpenSaves();
    EXPECT_EQ(Rows(), Texts{"a.n5c"});
    ClickRow(0, 2);
    EXPECT_TRUE(game->requests.startWorld);
    SetMessageBoxHook(before);
}

TEST_F(Saves, ASelectedGameShowsItsPictureAndPlace) {
    WriteSave("a", Described("In space", "var SaveMissionName='The Storm';var SaveSystem='Terna';"),
              0x2040C0);
    WriteSave("b", Described("Docked", "var SavePlanet='Vega';var SaveBase='Port';"), 0x208040);
    WriteWholeFile("Profiles/Pilot/script.n5c", "");
    OpenSaves();
    // The newer save has the first row and this one the second.
    ClickRow(1);
    EXPECT_EQ(PictureColour(), 0x2040C0u);
    EXPECT_TRUE(Reads("The Storm"));
    EXPECT_TRUE(Reads("Terna\nOn board your ship"));

    Type(deleteKey);
    EXPECT_EQ(Rows().size(), 3u) << "nobody has asked";
    Type(deleteKey); // the one that takes its place has neither
    // The first press only asked. The second deletes, and the selection passes to the script in
    // the same row, so the old picture and texts have to go.
    EXPECT_EQ(Rows(), (Texts{"Docked", "script.n5c"}));
    EXPECT_FALSE(Reads("The Storm"));
    EXPECT_NE(PictureColour(), 0x2040C0u);

    ClickRow(0);
    EXPECT_EQ(PictureColour(), 0x208040u);
    EXPECT_TRUE(Reads("Vega\nPort"));
}

TEST_F(Saves, EnterDeletesNothingOnceTheMouseHasLeftTheQuestion) {
    constexpr int enter = 28;
    WriteSave("a", Described("Only one"));
    OpenSaves();
    N5wWindow* const button = FindButton("Delete");
    Click(button);
    EXPECT_TRUE(Reads("Click again to delete it."));
    // The pointer moves within the button, then off it, then back, with Enter pressed at each
    // place. None of these may count as the second click that the question asks for.
    for (const float height : {0.6f, -2.0f, 0.6f}) { // the hand is never quite still
        PointAt(*button, 0.5f, height);
        Look();
        Type(enter);
        EXPECT_TRUE(FileExists("Profiles/Pilot/a.n5c")) << height;
    }
}

TEST_F(Saves, ADoubleClickLoadsTheRowThatItHits) {
    WriteSave("a", Described("Old"));
    WriteSave("b", Described("New"));
    OpenSaves();
    ClickRow(0);
    ClickRow(1); // two clicks, two rows
    EXPECT_FALSE(game->requests.startWorld);
    Open(MenuMain);
    Click("Load game");
    // The second row holds the older save, so the script to start is a and not the newest.
    ClickRow(1, 2);
    EXPECT_EQ(game->requests.startScript, ".\\Profiles\\Pilot\\a.n5c");
    EXPECT_TRUE(game->requests.startWorld && game->requests.leaveMenu);
}

// He was told of the key when he lost his ship.
TEST_F(Saves, TheKeyThatLoadsInTheGameWorksInTheMainMenu) {
    const int load = game->actionBindings->FindKeyForAction(Action::QuickLoad);
    Open(MenuMain);
    Type(load);
    EXPECT_FALSE(game->requests.startWorld) << "there is none";
    WriteSave("a", Described("Old"));
    WriteSave("b", Described("New"));
    Open(MenuEscape);
    Type(load);
    EXPECT_FALSE(game->requests.startWorld) << "his game goes on";
    // The appended sum doesn't fit the state, which makes this save a damaged one. Its time is put
    // back because appending would date it to the present, behind the others, and the key would
    // then find b without having to pass over anything.
    WriteSave("c", Described("Damaged"));
    const auto time = std::filesystem::last_write_time("Profiles/Pilot/c.n5c");
    CompileScriptToFile("var StateSum='that of another state';", "Profiles/Pilot/c.n5c", CompileAppending);
    std::filesystem::last_write_time("Profiles/Pilot/c.n5c", time);
    Open(MenuMain);
    Type(load);
    EXPECT_EQ(game->requests.startScript, ".\\Profiles\\Pilot\\b.n5c") << "as in the game";
    EXPECT_TRUE(game->requests.startWorld && game->requests.leaveMenu);
}

TEST_F(Saves, APictureOfAnotherSizeIsNone) {
    IDirect3DTexture9* texture = nullptr;
    DevCreateTexture(SavePictureSize, SavePictureSize, 1, TextureA8R8G8B8, texture);
    WriteSave("whole", "");
    EXPECT_TRUE(GetSaveScreenshot("Profiles/Pilot/whole.n5c", texture));
    // The first two are no blobs at all. The third has the right length, 4 * (3 + 128 * 128) =
    // 65548 bytes, but nobody writes the leading words that WriteSave sets to 0, 128 and 128.
    for (const char* picture : {"'short'", "7", "__alloc_blob('screen',65548)"}) {
        const std::string path = "Profiles/Pilot/other.n5c";
        CompileScriptToFile("", path, 0);
        // An empty header keeps the picture in the third part, where WriteSave has it too.
        CompileScriptToFile("", path, CompileAppending);
        CompileScriptToFile(std::string("var ScreenShot=") + picture + ";", path, CompileAppending);
        EXPECT_FALSE(GetSaveScreenshot(path, texture)) << picture;
    }
    DevReleaseTexture(texture);
}

} // namespace
