#include "engine/gui/edit_box.h"
#include "game/players_folder.h"
#include "mainmenu/commands.h"
#include "tests/mainmenu/menu_player.h"

#include <random>

// The menu as its players use it.

namespace {

constexpr int escape = 1;

class Pages : public MenuPlayer {
protected:
    void LetGo(N5wWindow& window, bool leaves) {
        PointAt(window, 0.6f); // the hand is never quite still
        Look();
        if (leaves)
            PointAt(window, 0.5f, 3);
        Look();
    }
    void TypeName(std::initializer_list<int> keys) {
        PointAt(*Find<N5wEditBox>());
        for (const int key : keys)
            Type(key);
    }
    bool IsEnabled(const std::string& caption) {
        N5wButtonWithText* button = FindButton(caption);
        return button && !button->IsDisabled();
    }
};

TEST_F(Pages, AProfileIsMadeChosenAndDeleted) {
    Open(MenuProfiles);
    Look();
    EXPECT_FALSE(IsEnabled("Create")); // without a name
    Click(FindControl(MenuCommand::NextDifficulty));
    TypeName({48, 24, 48}); // B, O, B
    Click(FindControl(MenuCommand::NextDifficulty));
    Click("Create");
    EXPECT_EQ(ReadProfileString("Profiles/bob/Settings.ini", "Game", "Difficulty", ""), "2");
    EXPECT_EQ(ReadProfileString("Profiles/Pilot/Settings.ini", "Game", "Difficulty", ""), "0")
        << "it was meant for the new one";

    Click("Fly"); // it was selected at once
    EXPECT_TRUE(Sees("New game"));
    EXPECT_EQ(game->profile.name, "bob");
    EXPECT_EQ(game->profile.GetDifficulty(), 2);
    EXPECT_EQ(ReadProfileString("Settings.ini", "Profiles", "LastLoadProfileName", ""), "bob");

    Open(MenuProfiles);
    Click(FindControl(MenuCommand::PreviousDifficulty)); // he finds it too hard
    EXPECT_EQ(game->profile.GetDifficulty(), 1);
    Look();
    Click("Delete"); // the last player's row is selected
    const int row = Find<N5wListBox>()->GetSelection();
    ClickRow(1 - row);
    ClickRow(row);
    Click("Delete"); // asks anew
    EXPECT_TRUE(FolderExists("Profiles/bob"));
    Click("Delete");
    EXPECT_FALSE(FolderExists("Profiles/bob"));
    Click("Fly"); // the one that took its place
    EXPECT_EQ(game->profile.name, "Pilot");
}

TEST_F(Pages, AnotherPilotTakesOverWithoutANewStart) {
    Open(MenuMain);
    Click("Change pilot");
    Type(escape);
    Click("Change pilot");
    Click("Back");
    Click("Change pilot");
    TypeName({48, 24, 48});
    Click("Create");
    Click("Fly");
    EXPECT_TRUE(Sees("New game"));
    EXPECT_EQ(game->profile.name, "bob");
    EXPECT_FALSE(game->requests.quit);

    Click("Change pilot");
    Click("Delete");
    Click("Delete");
    Type(escape);
    EXPECT_FALSE(Sees("New game")) << "his games could not be saved";
    Click("Fly");
    EXPECT_EQ(game->profile.name, "Pilot");
}

TEST_F(Pages, TheLastProfileIsRememberedWhateverItsName) {
    for (const char* name : {"bob", "bob ", " bob", "\"bob\"", "'bob'", "\"", "a=b;c#d", "[bob]", "Zo\xeb"}) {
        RememberLastProfile(name);
        EXPECT_EQ(ReadLastProfile(), name);
    }
}

TEST_F(Pages, AProfileIsMadeAndChosenByEnter) {
    constexpr int enter = 28;
    RemoveFolder("Profiles/Pilot"); // the first start
    Open(MenuProfiles);
    for (const int key : {48, 24, 48})
        Type(key);
    Type(enter);
    EXPECT_TRUE(FolderExists("Profiles/bob"));
    EXPECT_FALSE(Sees("New game"));
    Type(enter);
    EXPECT_TRUE(Sees("New game"));
    EXPECT_EQ(game->profile.name, "bob");
}

TEST_F(Pages, EnterMakesThePilotWhoseDifficultyTheMouseHasChosenAndLetsHimFly) {
    constexpr int enter = 28;
    Open(MenuProfiles);
    TypeName({48, 24, 48});
    N5wControl* const arrow = FindControl(MenuCommand::NextDifficulty);
    for (const char* difficulty : {"1", "2"}) {
        EXPECT_FALSE(Sees("New game"));
        Click(arrow);
        EXPECT_TRUE(arrow->state & N5wgWindow::Focused) << "it is dark under the mouse";
        LetGo(*arrow, difficulty == std::string("2"));
        Type(enter);
        EXPECT_EQ(ReadProfileString("Profiles/bob/Settings.ini", "Game", "Difficulty", ""), difficulty);
    }
    EXPECT_TRUE(Sees("New game"));
}

TEST_F(Pages, EnterLetsThePilotFlyWhomTheMouseHasMade) {
    constexpr int enter = 28;
    for (const auto& [key, name, leaves] : {std::tuple{30, "a", false}, {48, "b", true}}) {
        Open(MenuProfiles);
        TypeName({key});
        Look();
        Click("Create");
        LetGo(*FindButton("Create"), leaves);
        Type(enter);
        EXPECT_TRUE(Sees("New game"));
        EXPECT_EQ(game->profile.name, name);
    }

    Click("Change pilot");
    ClickRow(Find<N5wListBox>()->GetCount() - 1);
    LetGo(*FindButton("Create"), true); // on its way: the name is still in its box
    Type(enter);
    EXPECT_EQ(game->profile.name, "Pilot");
}

TEST_F(Pages, EnterLetsThePilotFlyWhomTheMouseHasChosenAndLeft) {
    constexpr int enter = 28;
    for (const bool drags : {false, true}) {
        Open(MenuProfiles);
        Look();
        ClickRow(0);
        N5wWindow* const scrollBar = Find<N5wListBox>()->scrollBar;
        PointAt(*scrollBar);
        if (drags)
            Drag(scrollBar, 3);
        else
            Click(scrollBar); // it rests there
        const auto isLit = [](const N5wControl& control) { return control.state & N5wgWindow::Focused; };
        EXPECT_EQ(Find<N5wControl>(isLit) == nullptr, drags);
        Type(enter);
        EXPECT_TRUE(Sees("New game")) << drags;
    }
}

TEST_F(Pages, EnterAloneDeletesNobodyWhenTheMouseHasCrossedTheButton) {
    constexpr int enter = 28;
    Open(MenuProfiles);
    Look();
    TypeName({48, 24, 48});
    PointAt(*FindButton("Delete"));
    PointAt(*FindButton("Delete"), 0.5f, -2);
    Type(enter); // makes the new one
    EXPECT_TRUE(FolderExists("Profiles/bob"));
    Type(enter);
    EXPECT_TRUE(Sees("New game"));

    for (const bool leaves : {false, true}) {
        Open(MenuProfiles);
        Look();
        Click("Delete"); // asks
        LetGo(*FindButton("Delete"), leaves);
        PointAt(*FindButton("Delete")); // it comes back, or is still there
        Type(enter);
        EXPECT_TRUE(FolderExists("Profiles/Pilot"));
        EXPECT_TRUE(Sees("New game"));
    }
}

TEST_F(Pages, ADoubleClickAsksAndDoesNoMore) {
    const auto doubleClick = [this](const char* caption) {
        PointAt(*FindButton(caption));
        Press();
        Press();
        Look();
    };
    Open(MenuProfiles);
    Look();
    doubleClick("Delete");
    Type(28); // Enter is no answer
    EXPECT_TRUE(FolderExists("Profiles/Pilot"));
    EXPECT_TRUE(Sees("New game"));
    Open(MenuEscape);
    game->clock.gameTime = 60;
    for (const char* caption : {"Main menu", "Exit"}) {
        doubleClick(caption);
        Type(28);
        EXPECT_TRUE(Sees("Back to the game") && !game->requests.quit) << caption;
    }
}

// Mouse and keys at random, on all pages.
TEST_F(Pages, EnterNeitherDeletesNorEndsAnything) {
    constexpr int enter = 28, keys[] = {enter, enter, 156, 200, 208, 48, 211, escape};
    const char* const pilots[] = {"a", "b", "Pilot"};
    std::minstd_rand random;
    const auto choose = [&](std::size_t count) { return random() % count; };
    const auto findLit = [this] {
        std::vector<N5wControl*> lit;
        Find<N5wControl>([&](N5wControl& control) {
            if (control.state & N5wgWindow::Focused)
                lit.push_back(&control);
            return false;
        });
        return lit;
    };
    for (int round = 0; round < 12; ++round) {
        game->profile.name = "Pilot"; // the last one may be deleted
        Open(std::array{MenuProfiles, MenuEscape, MenuEscape}[choose(3)]);
        game->clock.gameTime = 1000; // and isn't saved
        for (int step = 0; step < 100; ++step) {
            for (const char* const pilot : pilots)
                if (!FileExists(std::string("Profiles/") + pilot + "/a.n5c")) { // clicks may delete it
                    CreateFolder(std::string("Profiles/") + pilot);
                    WriteWholeFile(std::string("Profiles/") + pilot + "/a.n5c", "");
                }
            game->requests = {};
            std::vector<N5wWindow*> windows;
            Find<N5wWindow>([&](N5wWindow& window) { return windows.push_back(&window), false; });
            const std::size_t action = choose(8);
            if (action < 3)
                PointAt(*windows[choose(windows.size())], 0.1f + 0.1f * float(choose(9)));
            else if (action < 5)
                Press(choose(2) * 1000);
            else if (action < 6)
                Drag(windows[choose(windows.size())], float(choose(3)));
            else {
                const int key = keys[choose(std::size(keys))];
                const std::vector<N5wControl*> lit = findLit();
                const bool loads = !lit.empty() && lit[0]->command == MenuCommand::LoadSave;
                const bool isOverGame = menu->IsOverGame();
                choose(3) ? Type(key) : LetGoOf(key);
                if (key != enter && key != 156)
                    continue;
                EXPECT_TRUE(loads || menu->IsOverGame() == isOverGame) << round << " " << step;
                EXPECT_FALSE(isOverGame && game->requests.quit) << round << " " << step;
                for (const char* const pilot : pilots)
                    EXPECT_TRUE(FileExists(std::string("Profiles/") + pilot + "/a.n5c"))
                        << round << " " << step;
            }
            EXPECT_LE(findLit().size(), 1u) << round << " " << step;
        }
    }
}

TEST_F(Pages, AProfileThatIsMadeAgainKeepsAllButItsDifficulty) {
    CreateFolder("Profiles/Bob");
    WriteProfileString("Profiles/Bob/Settings.ini", "Video", "Gamma", "1.5");
    WriteProfileString("Profiles/Bob/Settings.ini", "Game", "Difficulty", "2");
    Open(MenuProfiles);
    TypeName({48, 24, 48}); // in small letters
    Click("Create");
    const int bob = Find<N5wListBox>()->GetSelection();
    ClickRow(1 - bob);
    Click(FindControl(MenuCommand::NextDifficulty));
    EXPECT_EQ(ReadProfileString("Profiles/Pilot/Settings.ini", "Game", "Difficulty", ""), "1")
        << "the name that is still in its box is nobody new";
    Click(FindControl(MenuCommand::PreviousDifficulty));
    ClickRow(bob);
    Click("Fly");
    EXPECT_EQ(game->profile.gamma, 1.5f);
    EXPECT_EQ(game->profile.GetDifficulty(), 0);
    Click("Change pilot");
    EXPECT_TRUE(Reads("The difficulty of Bob. The arrows change it.")) << "not that he has been here before";
}

TEST_F(Pages, NoProfileLiesOutsideOfTheirFolderOrHidden) {
    for (const std::initializer_list<int>& name :
         {std::initializer_list<int>{52, 52}, {52}, {48, 53, 48}, {52, 48}}) {
        Open(MenuProfiles); // "..", ".", "B/B", ".B"
        TypeName(name);
        Look();
        EXPECT_FALSE(IsEnabled("Create")) << Find<N5wEditBox>()->GetText();
    }
}

TEST_F(Pages, TheMainPageStartsAGameThatIsThereAndLeavesTheProgram) {
    Open(MenuMain);
    Click("New game");
    EXPECT_FALSE(game->requests.startWorld);
    EXPECT_FALSE(IsEnabled("Multiplayer"));
    Type(escape);
    EXPECT_TRUE(Sees("New game"));

    std::filesystem::create_directories("Missions/Saves");
    WriteWholeFile("Missions/Saves/NewSingleGame.n5c", "");
    Click("New game");
    std::filesystem::remove_all("Missions");
    EXPECT_EQ(game->requests.startScript, ".\\Missions\\Saves\\NewSingleGame.n5c");
    EXPECT_TRUE(game->requests.startWorld && game->requests.leaveMenu);

    Click("Exit");
    EXPECT_TRUE(game->requests.quit);
}

// Else the next frame would close the main menu, and there would be neither a game nor a menu.
TEST_F(Pages, EscapeDoesNotLeaveTheMenuAfterAGameThatEndsByItself) {
    Open(MenuEscape);
    Type(escape);
    EXPECT_TRUE(game->requests.leaveMenu);
    game->ReturnToMainMenu(); // the host has left his session, say
    EXPECT_FALSE(game->requests.leaveMenu);
}

TEST_F(Pages, EscapeGoesBackToTheGame) {
    Open(MenuEscape);
    Click("Load game");
    Type(escape); // one page at a time
    EXPECT_FALSE(game->requests.leaveMenu);
    EXPECT_TRUE(Sees("Back to the game"));

    EXPECT_TRUE(IsEnabled("Save game"));
    game->ShowLetterbox();
    Look();
    EXPECT_FALSE(IsEnabled("Save game"));

    Type(escape);
    EXPECT_TRUE(std::exchange(game->requests.leaveMenu, false));

    game->clock.gameTime = 60;
    Click("Main menu"); // it isn't saved
    EXPECT_TRUE(Sees("Back to the game"));
    Type(escape);       // in the same moment
    Click("Main menu"); // ends the game
    EXPECT_TRUE(Sees("New game"));
    Type(escape);
    EXPECT_FALSE(game->requests.leaveMenu);
    Click("Load game");
    Click("Back");
    EXPECT_TRUE(Sees("New game"));
}

TEST_F(Pages, ASaveFromTheCommandLineStartsAtOnce) {
    Open(MenuMain);
    menu->loadPageMode = Menu::StartSave;
    menu->saveToStart = "Profiles/Pilot/QuickSave.n5c";
    Look();
    EXPECT_EQ(game->requests.startScript, "Profiles/Pilot/QuickSave.n5c");
    EXPECT_TRUE(game->requests.startWorld && game->requests.leaveMenu);
}

} // namespace
