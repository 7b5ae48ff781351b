/*
 * Plays the menu pages by simulated mouse and keys, and checks what the pages show, what is left
 * in game->requests and which files lie under Profiles. Pages follows one path at a time, while
 * RandomHands mixes clicks and keys and checks after its steps the rules that no mixture may
 * break. Keys are given as scan codes, such as 28 for Enter and 48, 24, 48 for "bob". Requests
 * stay set until a test clears them, so a check for a new one needs a cleared start.
 */
#include "engine/gui/edit_box.h"
#include "game/players_folder.h"
#include "mainmenu/commands.h"
#include "mainmenu/page.h"
#include "tests/mainmenu/menu_player.h"

#include <cstdlib>
#include <random>

// The menu as its players use it.

namespace {

constexpr int escape = 1;

class Pages : public MenuPlayer {
protected:
    // What the pointer does after a click: it shifts within the window, and with leaves set it
    // then goes off it. The Look between the two lets the page notice the first move before the
    // second.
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
    // Also false for a button that isn't there, so a failed lookup and a grey button look the same
    // to the caller.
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
    // One step before the name was typed and one after it. Both count for the pilot who is to be
    // made, so he gets 0 + 1 + 1 = 2, and the selected one keeps his 0.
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
    // No new name is typed here, so the arrow works on the selected profile: 2 becomes 1 without a
    // click on "Create".
    EXPECT_EQ(game->profile.GetDifficulty(), 1);
    Look();
    Click("Delete"); // the last player's row is selected
    const int row = Find<N5wListBox>()->GetSelection();
    // Choosing the other row must withdraw the question, even when the first row is chosen again.
    // 1 - row names the other row only as long as there are two profiles.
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
    // Escape and "Back" must both lead to the main page, or the next click would not find "Change
    // pilot".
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
    // He has just deleted the profile he was playing with, so there is no way back to the main
    // page until another is chosen.
    Type(escape);
    EXPECT_FALSE(Sees("New game")) << "his games could not be saved";
    Click("Fly");
    EXPECT_EQ(game->profile.name, "Pilot");
}

TEST_F(Pages, TheLastProfileIsRememberedWhateverItsName) {
    // Outer blanks and a surrounding pair of quotes are what ini readers on Windows strip, and = ;
    // # [ ] have a meaning of their own there. 0xEB is a byte outside ASCII. Each name must come
    // back unchanged.
    for (const char* name : {"bob", "bob ", " bob", "\"bob\"", "'bob'", "\"", "a=b;c#d", "[bob]", "Zo\xeb"}) {
        RememberLastProfile(name);
        EXPECT_EQ(ReadLastProfile(), name);
    }
}

TEST_F(Pages, AProfileIsMadeAndChosenByEnter) {
    constexpr int enter = 28, space = 57;
    RemoveFolder("Profiles/Pilot"); // the first start
    Open(MenuProfiles);
    // The blank comes before the letters, yet the folder must be called "bob" without it.
    Type(space); // with which he has skipped the intro
    for (const int key : {48, 24, 48})
        Type(key);
    // The first Enter makes the pilot and stays on the page, the second lets him fly.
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
    // In the first round the arrow counts for the name in the box, and Enter makes him with 1. In
    // the second it changes the profile that is there now to 2, and Enter lets him fly. The check
    // at the head of the loop shows that the first Enter did not start him.
    for (const char* difficulty : {"1", "2"}) {
        EXPECT_FALSE(Sees("New game"));
        Click(arrow);
        EXPECT_TRUE(arrow->state & N5wgWindow::Focused) << "it is dark under the mouse";
        // Compared as a std::string, since two const char* would be compared by address.
        LetGo(*arrow, difficulty == std::string("2"));
        Type(enter);
        EXPECT_EQ(ReadProfileString("Profiles/bob/Settings.ini", "Game", "Difficulty", ""), difficulty);
    }
    EXPECT_TRUE(Sees("New game"));
}

TEST_F(Pages, EnterLetsThePilotFlyWhomTheMouseHasMade) {
    constexpr int enter = 28;
    // The hand rests on "Create" for "a" and leaves it for "b". Enter must mean flying in both
    // cases, even with the pointer still on the button that made him.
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
    // The profiles are now a, b and Pilot, so the last row, 3 - 1 = 2, is Pilot's.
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
        // Makes sure that the two rounds differ: after the drag nothing is lit, after the click
        // something still is. Enter must start the chosen pilot either way.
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
    // The pointer only crosses the button and goes on. Enter must still make the pilot whose name
    // is in the box.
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
        // The question is open and the pointer ends up on "Delete" again. If Enter pressed the
        // button under the mouse, it would confirm; it must start Pilot instead.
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
        // Nothing happens between the two presses, so the second meets the question that the first
        // has raised. It must not count as the answer.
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
    // Some time has been played that no save holds, so leaving the game raises a question.
    game->clock.gameTime = 60;
    for (const char* caption : {"Main menu", "Exit"}) {
        doubleClick(caption);
        Type(28);
        EXPECT_TRUE(Sees("Back to the game") && !game->requests.quit) << caption;
    }
}

// Mouse and keys at random, on all pages and in every state. TARN_ROUNDS=100 goes on for some minutes.
class RandomHands : public MenuPlayer, public testing::WithParamInterface<std::pair<UINT, UINT>> {
protected:
    RandomHands()
        : MenuPlayer(GetParam().first, GetParam().second) {}

    // From 0 to count - 1; count must not be 0. As a condition, Choose(3) is true about two times
    // in three.
    std::size_t Choose(std::size_t count) { return random() % count; }

    void MakePilots(std::size_t count) { // with a saved game each
        pilots = {"Pilot", "a", "b"};
        pilots.resize(count);
        // Also runs before each random step, and then puts back only those whose save is gone. The
        // names end at three, so a greater count would add empty ones.
        for (const std::string& pilot : pilots)
            if (!FileExists("Profiles/" + pilot + "/a.n5c")) { // clicks may delete it
                CreateFolder("Profiles/" + pilot);
                WriteWholeFile("Profiles/" + pilot + "/a.n5c", "a=1;");
            }
    }

    void Begin(std::size_t pilotCount, bool isInGame, bool isInSession) {
        // The old menu goes first, before the session is deleted and the folders are replaced
        // under it.
        menu.reset();
        game->DeleteSession();
        std::filesystem::remove_all("Profiles");
        CreateFolder("Profiles");
        MakePilots(pilotCount);
        game->profile.name = pilots.empty() ? "" : "Pilot";
        game->clock.gameTime = 1000; // and isn't saved
        if (isInSession)
            game->MakeSession();
        Open(isInGame ? MenuEscape : MenuProfiles);
    }

    void UseMouse() {
        std::vector<N5wWindow*> windows;
        // The test answers false for each window, so the search doesn't stop at the first one, and
        // the comma stores the window on the way.
        Find<N5wWindow>([&](N5wWindow& window) { return windows.push_back(&window), false; });
        N5wWindow* const window = windows[Choose(windows.size())];
        // Of six equal chances three move the pointer, to between 0.1 and 0.9 of the window, two
        // press where it is and one drags.
        const std::size_t action = Choose(6);
        if (action < 3)
            PointAt(*window, 0.1f + 0.1f * float(Choose(9)));
        else if (action < 5)
            Press(std::int32_t(Choose(2)) * 1000); // perhaps the second half of a double click
        else
            Drag(window, float(Choose(3)));
        // Half of the actions are not followed by a Look, so that the next one also comes without
        // it.
        if (Choose(2))
            Look();
    }

    void UseKeys() {
        constexpr int letter = 48, keys[] = {28, 28, 156, 200, 208, letter, 211, 207, 57, 1};
        const int key = keys[Choose(std::size(keys))];
        const bool isEnter = N5wIsEnterKey(key), isOverGame = menu->IsOverGame();
        const bool makesPilot = menu->GetOpenPage() == Menu::Page::Profiles && key == letter;
        const std::string name = makesPilot ? Find<N5wEditBox>()->GetText() : "";
        // In one case of three only the release arrives, as for a key that went down before the
        // menu was there.
        const bool isPressedHere = Choose(3);
        isPressedHere ? Type(key) : LetGoOf(key);
        if (makesPilot) {
            // The bool counts as 1 or 0: a press adds one letter to the name, a release alone adds
            // none.
            EXPECT_EQ(Find<N5wEditBox>()->GetText().size(), name.size() + isPressedHere);
        }
        if (!isEnter)
            return;
        // Enter may neither end the game nor quit from within it, nor cost a pilot his save.
        // MakePilots has run just before this step, so a file missing here was lost by this key.
        EXPECT_EQ(menu->IsOverGame(), isOverGame);
        EXPECT_FALSE(isOverGame && game->requests.quit);
        for (const std::string& pilot : pilots)
            EXPECT_TRUE(FileExists("Profiles/" + pilot + "/a.n5c")) << pilot;
    }

    void ExpectOnePage() {
        int shown = 0, lit = 0;
        menu->ForEachPage([&](MenuPage& page) { shown += page.IsShown(); });
        // Returns false to visit each control, not just the first that is lit.
        Find<N5wControl>([&](N5wControl& control) {
            lit += (control.state & N5wgWindow::Focused) != 0;
            return false;
        });
        EXPECT_EQ(shown, 1);
        // None may be lit, but with two it would be unclear which one Enter presses.
        EXPECT_LE(lit, 1);
    }

    void ExpectWayBack() {
        // A request left by the random steps would end the loop before the first Escape.
        game->requests = {};
        for (int i = 0; i < 5 && !game->requests.leaveMenu; ++i)
            Type(escape);
        // Without a game the way back ends on one of these two pages; in a game it must end with
        // leaving the menu.
        const bool isFirst =
            menu->GetOpenPage() == Menu::Page::Main || menu->GetOpenPage() == Menu::Page::Profiles;
        EXPECT_TRUE(menu->IsOverGame() ? game->requests.leaveMenu : isFirst) << int(menu->GetOpenPage());
    }

    // Not seeded, so each test starts with the same numbers and a failing round and step can be
    // looked for again.
    std::minstd_rand random;
    std::vector<std::string> pilots;
};

TEST_P(RandomHands, LoseNothingByEnterAndNeverTheirWay) {
    // A text that is no number gives 0 with atoi, and then no round is played.
    const char* const wish = std::getenv("TARN_ROUNDS");
    const int rounds = wish ? std::atoi(wish) : 4;
    for (int round = 0; round < rounds && !HasFailure(); ++round) {
        // Round 0 has three pilots, a game and a session; round 1 has no pilots; round 2 has one
        // pilot in a game without a session; round 3 has three pilots and no game. The four rounds
        // played by default thus differ in their state.
        const std::size_t pilotCount = std::array{3, 0, 1}[std::size_t(round) % 3];
        const bool isInGame = pilotCount > 0 && round % 2 == 0;
        const bool isInSession = isInGame && round % 4 == 0;
        Begin(pilotCount, isInGame, isInSession);
        for (int step = 0; step < 100 && !HasFailure(); ++step) {
            SCOPED_TRACE(std::to_string(round) + " " + std::to_string(step));
            MakePilots(pilotCount);
            // Cleared before each step, so that the check below sees only what this step has asked
            // for.
            game->requests = {};
            Choose(3) ? UseMouse() : UseKeys();
            ExpectOnePage();
            if (game->requests.startWorld || game->requests.quit) // that was the end of this menu
                Begin(pilotCount, isInGame, isInSession);
        }
        ExpectWayBack();
    }
    game->DeleteSession();
}

INSTANTIATE_TEST_SUITE_P(, RandomHands,
                         testing::Values(std::pair{1024u, 768u}, std::pair{800u, 600u},
                                         std::pair{1600u, 900u}));

TEST_F(Pages, AProfileThatIsMadeAgainKeepsAllButItsDifficulty) {
    CreateFolder("Profiles/Bob");
    WriteProfileString("Profiles/Bob/Settings.ini", "Video", "Gamma", "1.5");
    WriteProfileString("Profiles/Bob/Settings.ini", "Game", "Difficulty", "2");
    Open(MenuProfiles);
    // Windows ignores case in file names, so "bob" meets the folder "Bob" instead of making a
    // second one.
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
    // Making him again has set his 2 back to 0, while the gamma from his old settings is still
    // there.
    EXPECT_EQ(game->profile.GetDifficulty(), 0);
    Click("Change pilot");
    EXPECT_TRUE(Reads("The difficulty of Bob. The arrows change it.")) << "not that he has been here before";
}

TEST_F(Pages, NoProfileLiesOutsideOfTheirFolderOrHidden) {
    // These would be paths rather than names: the first two stand for folders that are there
    // already, the third has a separator, and the last begins with a dot as hidden files do.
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
    // There is no script to start yet, so the click must not ask for a world.
    EXPECT_FALSE(game->requests.startWorld);
    EXPECT_FALSE(IsEnabled("Multiplayer"));
    Type(escape);
    EXPECT_TRUE(Sees("New game"));

    std::filesystem::create_directories("Missions/Saves");
    WriteWholeFile("Missions/Saves/NewSingleGame.n5c", "");
    Click("New game");
    // Removed before the checks, as the request holds a path of its own, and the first click of
    // this test needs the folder to be absent on the next run.
    std::filesystem::remove_all("Missions");
    EXPECT_EQ(game->requests.startScript, ".\\Missions\\Saves\\NewSingleGame.n5c");
    EXPECT_TRUE(game->requests.startWorld && game->requests.leaveMenu);

    Click("Exit");
    EXPECT_TRUE(game->requests.quit);
}

TEST_F(Pages, QuestionsHaveAKeyOfTheirOwn) {
    constexpr int enter = 28, up = 200, end = 207, deleteKey = 211;
    Open(MenuEscape);
    game->clock.gameTime = 60;
    // Up lands on "Exit" and the first Enter raises the question. Neither a second Enter nor the
    // key that answers the deletion may confirm it; that takes End.
    for (const int key : {up, enter, enter, deleteKey}) // "Exit"
        Type(key);
    EXPECT_FALSE(game->requests.quit);
    Type(end);
    EXPECT_TRUE(game->requests.quit);

    Open(MenuProfiles);
    const auto isLit = [](const N5wButtonWithText& button) { return button.state & N5wgWindow::Focused; };
    // Compares pointers, so it goes on until the lit button is "Delete" itself. There is no other
    // end, so Up has to reach it.
    while (Find<N5wButtonWithText>(isLit) != FindButton("Delete"))
        Type(up);
    Type(enter);
    Type(enter);
    EXPECT_TRUE(FolderExists("Profiles/Pilot"));
    Type(deleteKey);
    EXPECT_FALSE(FolderExists("Profiles/Pilot"));
}

TEST_F(Pages, AGameThatIsNotSavedIsAskedForBeforeAnotherOneIsLoaded) {
    WriteWholeFile("Profiles/Pilot/a.n5c", "a=1;");
    Open(MenuEscape);
    game->clock.gameTime = 60;
    Click("Load game");
    ClickRow(0, 2);
    EXPECT_FALSE(game->requests.startWorld);
    // Both sentences must stand in one text, joined by a line break; two separate texts would not
    // match.
    EXPECT_TRUE(
        Reads(Localise("menu_escape_not_saved") + std::string("\n") + Localise("menu_load_question")));
    Click("Load");
    EXPECT_TRUE(game->requests.startWorld);
}

TEST_F(Pages, AHalfTypedNameOutlivesAClickOnARow) {
    constexpr int enter = 28;
    Open(MenuProfiles);
    TypeName({48, 24});
    ClickRow(0);
    // Completes the "bo" from before the click on the row. Enter then makes the new pilot, since
    // the typing came last.
    Type(48);
    Type(enter);
    EXPECT_TRUE(FolderExists("Profiles/bob"));
    // Now the row is clicked after the typing, so Enter starts its pilot although the name was
    // begun.
    TypeName({48, 24});
    ClickRow(1);
    Type(enter); // who was chosen last flies
    EXPECT_EQ(game->profile.name, "Pilot");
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
    // Reads the request and clears it at once, so that the later check on the main page can't see
    // this old one.
    EXPECT_TRUE(std::exchange(game->requests.leaveMenu, false));

    game->clock.gameTime = 60;
    Click("Main menu"); // it isn't saved
    EXPECT_TRUE(Sees("Back to the game"));
    Click("Main menu"); // ends the game
    EXPECT_TRUE(Sees("New game"));
    // The game has ended, so there is nothing to go back to and Escape must not leave the menu.
    Type(escape);
    EXPECT_FALSE(game->requests.leaveMenu);
    Click("Load game");
    Click("Back");
    EXPECT_TRUE(Sees("New game"));
}

TEST_F(Pages, ASaveFromTheCommandLineStartsAtOnce) {
    Open(MenuMain);
    // Only these two fields are set, and a single Look without a click must turn them into a
    // request.
    menu->loadPageMode = Menu::StartSave;
    menu->saveToStart = "Profiles/Pilot/QuickSave.n5c";
    Look();
    EXPECT_EQ(game->requests.startScript, "Profiles/Pilot/QuickSave.n5c");
    EXPECT_TRUE(game->requests.startWorld && game->requests.leaveMenu);
}

} // namespace
