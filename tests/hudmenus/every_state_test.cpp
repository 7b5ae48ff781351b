/*
 * Sends the commands of the ship's menu in flight, during a film, inside a harbour and after the
 * ship has exploded, and checks that no window stays open or keeps the game paused. SendAll sends
 * them and counts those that opened a window; the test moves the game from one state to the next.
 * The order matters, as each state starts from where the one before has left the ship.
 */
#include "game/hud.h"
#include "game/menu_commands.h"
#include "tests/interiors/harbour.h"

#include <functional>
#include <utility>

namespace {

// The first command of a run and the length of the run: {FirstOrder, 4} stands for FirstOrder to
// FirstOrder + 3. A command that isn't covered here isn't tried.
constexpr std::pair<int, int> Commands[] = {{HudCommand::ToggleTargets, 1},
                                            {HudCommand::ToggleCompass, 1},
                                            {HudCommand::ToggleServices, 1},
                                            {HudCommand::ToggleOrders, 1},
                                            {HudCommand::ToggleShipState, 1},
                                            {HudCommand::PutOutFires, 6},
                                            {HudCommand::FirstCategory, 6},
                                            {HudCommand::SelectTarget, 1},
                                            {HudCommand::SelectItem, 1},
                                            {HudCommand::FirstOrder, 4},
                                            {HudCommand::Call, 1},
                                            {HudCommand::FirstInfoPage, 4},
                                            {HudCommand::FirstTaskNews, 3},
                                            {HudCommand::FirstMapMode, 3},
                                            {HudCommand::InstallEquipmentToo, 1},
                                            {HudCommand::CloseComputer, 1},
                                            {HudCommand::CloseMap, 1},
                                            {HudCommand::ClosePhone, 1},
                                            {HudCommand::CloseMessage, 1},
                                            {HudCommand::CloseResults, 1},
                                            {HudCommand::CloseInfo, 1}};
// All of them are sent after each command, so the loop needn't know which window has opened.
constexpr int Exits[] = {HudCommand::CloseComputer, HudCommand::CloseMap,     HudCommand::ClosePhone,
                         HudCommand::CloseMessage,  HudCommand::CloseResults, HudCommand::CloseInfo};

// Each command, and out of whatever it has opened. Says how many of them opened a window.
int SendAll(Player& player) {
    GameApp& game = TheGame();
    int opened = 0;
    for (const auto& [first, count] : Commands)
        for (int command = first; command < first + count; ++command) {
            SCOPED_TRACE(command);
            if (!game.hudMenu) // the game is over
                return opened;
            // Kept to compare addresses below: a command may end the game or bring another menu,
            // and then this reference must not be used any more.
            HudMenu& menu = *game.hudMenu;
            menu.Send(command);
            player.Wait();
            if (game.hudMenu.get() != &menu)
                return opened;
            // Adds 1 for a command that leaves a window open, not for each window.
            opened += menu.IsMenuActive();
            for (const int exit : Exits)
                menu.Send(exit);
            EXPECT_FALSE(menu.IsMenuActive());
            EXPECT_FALSE(game.IsPaused());
        }
    return opened;
}

} // namespace

// Whatever the ship does, no command of its menu takes the controls for good.
TEST(FlightMenu, LeavesAWayOutInEveryState) {
    const auto play = [](Player& player) {
        StartGame(player);
        GameApp& game = TheGame();
        ShipTarn& ship = *game.playerShip;
        player.WaitUntil([&] { return ship.IsInScene(); });
        EXPECT_EQ(SendAll(player), 4) << "the phone, the computer, the map and the tasks";
        EXPECT_EQ(game.SelectActiveGuiSystem(), nullptr) << "the ship has the controls";

        // No command may open a window while a film runs.
        ship.views.BeginFilm();
        EXPECT_EQ(SendAll(player), 0);
        ship.views.EndFilm();

        auto* const harbour = new Harbour(game);
        player.Wait(10);
        // The room changes some time after the call, so the test waits for the hangar before it
        // sends anything.
        harbour->GoToRoom(0, 1, true);
        WaitForRoom(player, "Harbour_Hangar");
        EXPECT_GT(SendAll(player), 0);
        // No command has thrown the player out of the room, and the controls are still with the
        // interior's menu.
        EXPECT_TRUE(harbour->GetCurrentRoom());
        EXPECT_EQ(game.SelectActiveGuiSystem(), game.interiorMenu->GetSystem());
        player.Click(*FindButton(game.interiorMenu->GetSystem(), "Take off"));
        // The ship has to be out of the harbour before it explodes, or the last round would test
        // the interior again.
        player.WaitUntil([&] { return !game.GetCurrentInterior(); });

        ship.Explode();
        player.Wait(3);
        // Holds if the menu opens nothing, and also if it is gone, as SendAll then returns at
        // once.
        EXPECT_EQ(SendAll(player), 0);
    };
    // The game's files are laid out first and the screen size is written into them, both before
    // PlayTarn starts the game.
    LayOutGame();
    for (const auto& [side, pixels] : {std::pair{"ScreenWidth", "640"}, {"ScreenHeight", "480"}})
        WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", side, pixels);
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}
