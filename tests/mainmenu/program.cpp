/*
 * Plays the whole program through PlayTarn, handing it a function that clicks and types by way of
 * a Player, and expects 0 in return. The helpers wait until the menu is there and then find its
 * buttons by caption. A run with again set starts from a folder that is already laid out, so the
 * second visit finds the pilot of the first.
 */
#include "engine/gui/edit_box.h"
#include "engine/render/device.h"
#include "mainmenu/menu.h"
#include "platform/files.h"
#include "tests/mainmenu/find_control.h"
#include "tests/support/player.h"

// The menu in the real program, from its first picture to the way out.

namespace {

// A missing button ends only this function, as ASSERT does no more than return from it. The caller
// goes on with its next step in a test that has already failed.
void Use(Player& player, const char* caption) {
    N5wButtonWithText* button = FindButton(GameApp::Get()->menu->GetSystem(), caption);
    ASSERT_TRUE(button) << caption;
    player.Click(*button);
}

void ComeToTheMenu(Player& player) {
    player.WaitUntil([] { return GameApp::Get()->menu != nullptr; });
    player.Wait(2);
}

} // namespace

TEST(MenuInTheProgram, ANewPilotIsKnownAgainAndLeavesByTheExitButton) {
    bool left = true;
    // The last line is reached only if the program still runs after the click and the wait. When
    // it ends in time, left stays true.
    const auto leave = [&](Player& player) {
        Use(player, "Exit");
        player.Wait(10);
        left = false; // still here
    };
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  ComeToTheMenu(player);
                  player.Photograph("profiles.png");
                  N5wSystem* system = GameApp::Get()->menu->GetSystem();
                  player.Click(*FindControl<N5wEditBox>(system, [](N5wEditBox&) { return true; }));
                  player.Type("ada 2");
                  Use(player, "Create");
                  Use(player, "Fly");
                  player.Photograph("main.png");
                  leave(player);
              }),
              0);
    EXPECT_TRUE(left);

    EXPECT_EQ(PlayTarn(
                  [&](Player& player) {
                      ComeToTheMenu(player);
                      EXPECT_EQ(GameApp::Get()->profile.name, "ada 2");
                      EXPECT_TRUE(DevGetPresentParameters().Windowed) << "as it was when she came";
                      leave(player);
                  },
                  {.again = true}),
              0);
    EXPECT_TRUE(left);
}

// Also when the picture has a size that the display doesn't offer.
TEST(MenuInTheProgram, TheScreenPageChangesNothingByItself) {
    LayOutGame();
    const std::string profile = "game/Profiles/Pilot/Settings.ini";
    WriteProfileString(profile, "Video", "ScreenWidth", "1440");
    WriteProfileString(profile, "Video", "ScreenHeight", "1080");
    EXPECT_EQ(PlayTarn(
                  [](Player& player) {
                      ComeToTheMenu(player);
                      GameApp::Get()->menu->Open(Menu::Page::Main);
                      player.Wait(2);
                      for (const char* caption : {"Options", "Screen", "OK"})
                          Use(player, caption);
                      player.Wait(5);
                      // OK with nothing chosen must leave the 1440 of the file alone and not put a
                      // listed width in its place.
                      EXPECT_EQ(DevGetPresentParameters().BackBufferWidth, 1440u);
                  },
                  {.again = true}),
              0);
}
