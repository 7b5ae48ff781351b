#include "engine/script/vm.h"
#include "mainmenu/menu.h"
#include "platform/system.h"
#include "tests/mainmenu/find_control.h"
#include "tests/support/player.h"
#include "world/ship.h"
#include "world/world.h"

TEST(NewGame, FindsItsShip) {
    for (const char* start : {"NewSingleGame", "Deathmatch"}) {
        GameApp game;
        dmWorld world(*game.vm);
        world.Load(CONTENT_FOLDER "/files/World.n5c",
                   CONTENT_FOLDER "/files/Missions/Saves/" + std::string(start) + ".n5c");
        const auto* ship = dynamic_cast<dmShip*>(world.FindObject("PlayerShip"));
        ASSERT_TRUE(ship) << start;
        EXPECT_TRUE(ship->typeRecord);
        EXPECT_EQ(ship->Weapons.Count(), 2u);
    }
}

// Until there is a world to fly in, the player hears so and is back in the menu.
TEST(NewGame, IsAnsweredHonestly) {
    std::string told;
    SetMessageBoxHook([&](const std::string& text, const std::string&, std::uint32_t) {
        told += text;
        return int(IDOK);
    });
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  player.WaitUntil([] { return GameApp::Get()->menu != nullptr; });
                  GameApp::Get()->menu->Open(Menu::Page::Main);
                  player.Wait(2);
                  player.Click(*FindButton(GameApp::Get()->menu->GetSystem(), "New game"));
                  player.Wait(5);
                  EXPECT_EQ(GameApp::Get()->menu->GetOpenPage(), Menu::Page::Main);
              }),
              0);
    SetMessageBoxHook(nullptr);
    EXPECT_NE(told.find("no world to fly in yet"), told.npos) << told;
}
