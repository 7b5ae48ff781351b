/*
 * Opens the pages of the menu at several screen sizes and checks that texts fit, that nothing
 * leaves the screen and that no two things overlap. Check draws a frame, then Gather walks the
 * tree of windows, measures texts against their room and collects the places that Check compares
 * in pairs. Further tests bring up the questions asked before a loss, or change layout and fonts
 * before the menu is opened. Places and sizes are in percent of the screen.
 */
#include "engine/gui/edit_box.h"
#include "engine/gui/text_lines.h"
#include "engine/sound/sound_system.h"
#include "mainmenu/authors_list.h"
#include "mainmenu/commands.h"
#include "mainmenu/keys_list.h"
#include "tests/mainmenu/menu_player.h"
#include "tests/mainmenu/written_save.h"

#include <algorithm>

// What can be seen without an eye: nothing lies over anything else, and every text has the room that it
// needs. Pictures of all pages are left in build/scratch/mainmenu for the rest.

namespace {

class Look : public MenuPlayer, public testing::WithParamInterface<std::pair<UINT, UINT>> {
protected:
    Look()
        : MenuPlayer(GetParam().first, GetParam().second) {}

    struct Thing {
        std::string name;
        N5wRectangle place; // on the screen
    };

    void Check(const std::string& page) {
        // Qualified, because inside this class the bare name Look means the class and not the
        // function that draws a frame.
        MenuPlayer::Look();
        std::vector<Thing> things;
        Gather(*menu->GetSystem(), things);
        // A page that shows nothing has nothing to overlap and would pass without this.
        EXPECT_GE(things.size(), 2u) << page;
        for (std::size_t i = 0; i < things.size(); ++i)
            for (std::size_t j = 0; j < i; ++j)
                EXPECT_FALSE(Overlap(things[i].place, things[j].place))
                    << page << ": " << things[i].name << " and " << things[j].name;
        Read().SavePng("page_" + page + "_" + std::to_string(Width) + ".png");
    }

private:
    // The common part must exceed 0.05 percent of the screen in both directions, half a pixel at a
    // width of 1024, so neighbours that share an edge pass.
    static bool Overlap(const N5wRectangle& a, const N5wRectangle& b) {
        constexpr float touch = 0.05f;
        return std::min(a.right, b.right) - std::max(a.left, b.left) > touch &&
               std::min(a.bottom, b.bottom) - std::max(a.top, b.top) > touch;
    }

    // Collects what is seen from this window down. A hidden window takes its children out with it.
    // What is recognised as a thing is not searched further, so the parts of a list are not held
    // against the list itself; other windows only lead to their children.
    static void Gather(N5wWindow& window, std::vector<Thing>& things) {
        if (!window.IsVisible())
            return;
        const N5wPoint corner = window.GetScreenPosition();
        const float width = window.GetRectangle().Width(), height = window.GetRectangle().Height();
        const auto add = [&](const std::string& name) {
            things.push_back({name, {corner.x, corner.x + width, corner.y, corner.y + height}});
            EXPECT_TRUE(corner.x >= 0 && corner.y >= 0 && corner.x + width <= 100 && corner.y + height <= 100)
                << name << " leaves the screen";
        };

        if (auto* text = dynamic_cast<N5wText*>(&window)) {
            // A text without a place lies wholly left of the screen. It must be skipped, or add
            // would report that it leaves the screen.
            if (text->GetText().empty() || corner.x + width < 0) // it has no place in this layout
                return;
            // Windows are measured in percent and fonts in fractions of the screen, hence the
            // factors 0.01 and 100. The text is broken to the window's width, and the height of
            // all its lines must fit with a tolerance of 0.2.
            const auto lines = N5wBreakLines(text->GetText(), width * 0.01f,
                                             [&](char letter) { return text->font->GetCharWidth(letter); });
            EXPECT_LE(text->font->GetHeight() * 100 * float(lines.size()), height + 0.2f) << text->GetText();
            add(text->GetText());
        } else if (auto* button = dynamic_cast<N5wButtonWithText*>(&window)) {
            // Here only line feeds count as new lines: the caption must fit without wrapping and
            // leave one percent of the screen free in width.
            const auto lines = 1 + std::ranges::count(button->GetText(), '\n');
            EXPECT_LE(button->font->GetTextWidth(button->GetText()) * 100, width - 1) << button->GetText();
            EXPECT_LE(button->font->GetHeight() * 100 * float(lines), height) << button->GetText();
            add(button->GetText());
        } else if (dynamic_cast<N5wControl*>(&window) || dynamic_cast<N5wScrollTrack*>(&window) ||
                   dynamic_cast<N5wListBox*>(&window) || dynamic_cast<AuthorsListBox*>(&window) ||
                   dynamic_cast<N5wEditBox*>(&window)) {
            add(window.GetName());
        } else {
            for (N5wWindow* child = window.GetFirstChild(); child; child = child->GetNext())
                Gather(*child, things);
        }
    }
};

TEST_P(Look, NothingOverlapsAndTextsFit) {
    Open(MenuProfiles);
    Check("profiles");
    game->profile.name =
        "Wilhelmina von und zu Hohenzollern of the Rhine, the Ruhr, the Moselle and all between";
    CreateFolder("Profiles/" + game->profile.name);
    Open(MenuProfiles);
    Check("long_name");
    Open(MenuEscape);
    Check("escape");
    Open(MenuMain);
    Check("main");
    N5sSystem::Get()->SetGlobalVolume(0); // shows another text
    const std::pair<const char*, int> pages[] = {
        {"load", MenuCommand::OpenLoadPage},       {"options", MenuCommand::OpenOptionsPage},
        {"video", MenuCommand::OpenVideoPage},     {"controls", MenuCommand::OpenControlsPage},
        {"keys", MenuCommand::OpenKeysPage},       {"physics", MenuCommand::OpenPhysicsPage},
        {"audio", MenuCommand::OpenAudioPage},     {"graphics", MenuCommand::OpenGraphicsPage},
        {"credits", MenuCommand::OpenCreditsPage}, {"multiplayer", MenuCommand::OpenMultiplayerPage}};
    for (const auto& [name, command] : pages) {
        menu->Send(command);
        Check(name);
    }
    if (Width < 800)
        return; // has no room for the longest names of keys
    menu->Send(MenuCommand::OpenKeysPage);
    for (int part = 1; part <= 12; ++part) {
        // Moves the bar directly, from 1 / 12 to 1. The list as it opens was checked above as page
        // "keys".
        Find<KeysListBox>()->scrollBar->position = float(part) / 12;
        Check("keys_" + std::to_string(part));
    }
}

TEST_P(Look, QuestionsBeforeALossCoverNothing) {
    WriteSave("a",
              "var SaveDescription='Before the storm, Mission 4, Wed, 30 Dec 2026, 23:48:52';"
              "var SaveMissionName='The long way round';var SaveSystem='Alba';var SavePlanet='The Shards';"
              "var SaveBase='Six turrets, a hangar, and a crew that has seen everything.';");
    Open(MenuEscape);
    game->clock.gameTime = 60; // and nothing is saved
    Click("Exit");
    Check("exit_asks");
    // Finds the question by its beginning and puts the host's longer wording into it, without a
    // game that has guests. A question must be on the screen when it is called. The ASSERT leaves
    // just this lambda.
    const auto tellHost = [this](const char* question) { // who plays with others reads more
        N5wText* const text = Find<N5wText>(
            [](N5wText& text) { return text.GetText().starts_with(Localise("menu_escape_not_saved")); });
        ASSERT_TRUE(text);
        text->SetText(Localise("menu_escape_hosts") + std::string("\n") + Localise(question));
    };
    tellHost("menu_escape_question");
    Check("exit_asks_host");
    Click("Load game");
    Check("load_details");
    // Load comes last, since its question must still be shown when tellHost looks for it below.
    for (const char* button : {"Delete", "Load"}) {
        Click(button);
        Check(std::string("load_asks_") + button);
    }
    tellHost("menu_load_question");
    Check("load_asks_host");
    Open(MenuProfiles);
    Click("Delete");
    Check("profiles_ask");
}

// Somebody else's menu: six buttons on its first page, letters of one size, and no place for what ours says
// by itself.
class OtherMenu : public Look {
protected:
    // Look::SetUp comes first, because it copies the ini files and links the fonts that are
    // changed here. A test opens the menu only afterwards.
    void SetUp() override {
        Look::SetUp();
        DeleteProfileKey("MainMenu.ini", "main menu", "button6_text");
        WriteProfileString("MainMenu.ini", "main menu", "button5_text", "menu_main_exit");
        for (const auto& [page, text] : {std::pair{"escape", "message_"},
                                         {"profile_menu", "explanation_"},
                                         {"profile_menu", "question_"}})
            for (const char* side : {"left", "top", "right", "bottom"})
                DeleteProfileKey("MainMenu.ini", page, std::string(text) + "on_screen_" + side);
        // A folder of its own replaces the linked one and holds just these two fonts.
        std::filesystem::remove_all("Fonts");
        std::filesystem::create_directory("Fonts");
        for (const char* font : {"Fonts/MainMenu.fnt", "Fonts/Pager.fnt"})
            LinkContent(font);
    }
    void TearDown() override {
        Look::TearDown();
        std::filesystem::remove_all("Fonts");
    }
};

TEST_P(OtherMenu, CanBeReadAndUsed) {
    Open(MenuProfiles);
    Check("other_profiles");
    Click("Delete");
    // The first click only turns the caption into "Delete?"; the folder goes with the second.
    EXPECT_TRUE(FolderExists("Profiles/Pilot"));
    Click("Delete?"); // there is no other place for the question
    EXPECT_FALSE(FolderExists("Profiles/Pilot"));
    Open(MenuEscape);
    game->clock.gameTime = 60;
    Click("Main menu");
    Check("other_main");
    Click("Exit");
    EXPECT_TRUE(game->requests.quit);
}

// The values given to Look do not reach a class derived from it, so it needs its own.
INSTANTIATE_TEST_SUITE_P(Screens, OtherMenu, testing::Values(std::pair(1440, 1080)));

// Tests are named by width alone, so two sizes of the same width would clash.
INSTANTIATE_TEST_SUITE_P(Screens, Look,
                         testing::Values(std::pair(1024, 768), std::pair(800, 600), std::pair(640, 480),
                                         std::pair(1440, 1080), std::pair(1280, 1024)),
                         [](const auto& size) { return std::to_string(size.param.first); });

} // namespace
