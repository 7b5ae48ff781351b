#include "game/hud.h"
#include "hudmenus/flight_menu.h"
#include "tests/walk/traveller.h"
#include "world/ship.h"

TEST(Space, HasABallGameForWhoeverFliesIntoTheField) {
    Travel([](Player& player, Traveller& traveller) {
        traveller.Run("scenario.jump('Terna', scenario.findObject('Landing Beacon').position * 1.0002);");
        player.Wait(3);
        traveller.Await("scenario.findObject('Playing Field').world == scenario.currentWorld");
        traveller.Run("scenario.playerShip.godsMode = 1;");
        traveller.Hear("'type' => 'Timeout', 'name' => 'BallGameIsAnnounced'");
        traveller.Place("beside(scenario.findObject('Playing Field'), -600, 300, 0)");
        traveller.Await("isPlayingBall() and scenario.playerShip.weapons['Boot'].masked");
        player.Photograph("ball game.png");

        player.Press(Game().actionBindings->FindKeyForAction(Action::QuickSave));
        player.Press(Game().actionBindings->FindKeyForAction(Action::QuickLoad));
        Pilot(player).WaitForGame();
        traveller.Run("scenario.playerShip.ai.setTask('Football', scenario.findObject('Playing Field'), 1, 'striker');"
                      "cash = scenario.Player.cash; goals = { 'ours' => 2, 'theirs' => -9 };");
        traveller.Await("not isPlayingBall()", 300);
        EXPECT_TRUE(traveller.IsTrue("scenario.Player.cash == cash + 500"));
        EXPECT_TRUE(traveller.IsTrue("scenario.playerShip.weapons.count == 3 and"
                                     " scenario.playerShip.weapons.primary[1].masked"))
            << "his guns are back";
    });
}

TEST(Space, HasLapsForWhoeverWantsToFlyAlone) {
    Travel([](Player& player, Traveller& traveller) {
        traveller.Run("function flyLap() { var track = scenario.findObject('Ring Road'); var way = {}; var flag = 0;"
                      "foreach (LocationSystems['Alba']['Locations']['Terna']['Location']['Objects']['Ring Road']"
                      ".Parameters.Flags as flag) way[] = track.position + track.orientation[0] * flag.Position.x"
                      " + track.orientation[1] * flag.Position.y + track.orientation[2] * flag.Position.z;"
                      "scenario.playerShip.ai.setTask('FlyPath', way, 200, 0, true, 0); }");
        for (const char* wish : {"PracticeWanted", "TimedLapWanted"}) {
            traveller.Hear(std::string("'type' => 'Dialog', 'name' => '") + wish + "'");
            traveller.Place("beside(scenario.findObject('Ring Road'), 0, 0, -800)");
            traveller.Await("isRacing()");
            traveller.Run("flyLap();");
            player.Wait(20);
            player.Photograph(std::string(wish) + ".png");
            traveller.Await("not race", 300);
        }
        EXPECT_TRUE(traveller.HasRead(" seconds, and no scratches"));
        EXPECT_TRUE(traveller.HasRead(" seconds. The record stays") || traveller.HasRead("The record and three"));
    });
}

TEST(Space, PaysWhoeverDrillsOnADeposit) {
    Travel([](Player& player, Traveller& traveller) {
        traveller.Run("scenario.jump('Terna', beside(scenario.findObject('Old Mine'), 130, 100, 60), true);");
        traveller.Await("scenario.playerShip.landed");
        traveller.Run("scenario.playerShip.cargo.add('Mole', 1); cash = scenario.Player.cash;");
        traveller.Hear("'type' => 'Buy', 'name' => 'Mole'");
        player.Press(Game().actionBindings->FindKeyForAction(Action::AutoMouseMode));
        N5wSystem* const windows = Game().hud->menu->GetHudSystem();
        player.WaitUntil([&] { return FindButton(windows, "Install"); });
        player.Click(*FindButton(windows, "Install"));
        traveller.Await("count(drills) == 1");
        player.Photograph("drill.png");
        EXPECT_TRUE(traveller.IsTrue("scenario.playerShip.cargo.count == 0"));
        for (int minute = 0; minute < 2; ++minute)
            traveller.Hear("'type' => 'Timeout', 'name' => 'DrillsDig'");
        for (int visit = 0; visit < 2; ++visit)
            traveller.Hear("'type' => 'ShipLanded', 'ship' => scenario.playerShip,"
                           " 'site' => scenario.findObject('Harbour')");
        EXPECT_TRUE(traveller.IsTrue("scenario.Player.cash == cash + 120"));
    });
}
