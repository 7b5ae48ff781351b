/*
 * Plays through the open world in a running game and checks that its missions answer as they
 * should. Each test hands Travel a function that gets a player for keys, mouse and pictures, and a
 * traveller for scripts. A script usually puts the ship in place and posts the event that the
 * mission waits for; Await then asks a script condition again and again until it holds. What is
 * compared later, such as cash, is kept in script globals before the event, because the conditions
 * are evaluated by the script machine.
 */
#include "engine/gui/list_box.h"
#include "game/hud.h"
#include "hudmenus/flight_menu.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "stations/meteors.h"
#include "tests/walk/traveller.h"
#include "weaponry/laser.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

// Plays twice: the first game goes through a save and a load and ends by a goal, the second ends
// by a hit.
TEST(Space, HasABallGameForWhoeverFliesIntoTheField) {
    Travel([](Player& player, Traveller& traveller) {
        // Scaling the position moves the goal away from the origin by a five-thousandth of its
        // distance: 1,000,000 becomes 1,000,200. So the ship does not arrive in the middle of the
        // beacon.
        traveller.JumpTo("scenario.findObject('Landing Beacon').position * 1.0002");
        traveller.Run("scenario.playerShip.godsMode = 1;");
        traveller.Hear("'type' => 'Timeout', 'name' => 'BallGameIsAnnounced'");
        traveller.Place("beside(scenario.findObject('Playing Field'), -600, 300, 0)");
        traveller.Await("isPlayingBall()");
        player.Photograph("ball game.png");

        // Saved and loaded while the ball is in play, so all that follows runs on the restored
        // game. Scripts have to wait for WaitForGame, as they need the loaded ship.
        player.Press(Game().actionBindings->FindKeyForAction(Action::QuickSave));
        player.Press(Game().actionBindings->FindKeyForAction(Action::QuickLoad));
        traveller.pilot.WaitForGame();
        traveller.Run(
            "scenario.playerShip.ai.setTask('Football', scenario.findObject('Playing Field'), 1, 'striker');"
            "cash = scenario.Player.cash;");
        // Either side may score here; it shows that the autopilot's match gets somewhere. The
        // score is then set by hand, so that the next goal event ends the game whoever was ahead.
        traveller.Await("goals.ours > 0 or goals.theirs > 0", 300);
        traveller.Run("goals = { 'ours' => 2, 'theirs' => 0 };");
        traveller.Hear("'type' => 'Goal', 'team' => 1");
        EXPECT_TRUE(traveller.IsTrue("not isPlayingBall()"));
        EXPECT_TRUE(traveller.IsTrue("scenario.Player.cash == cash + 500"));
        EXPECT_TRUE(traveller.IsTrue("scenario.playerShip.weapons.count == 3 and"
                                     " scenario.playerShip.weapons.primary[1].masked"))
            << "his guns are back";

        traveller.Hear("'type' => 'Timeout', 'name' => 'BallGameIsAnnounced'");
        traveller.Place("beside(scenario.findObject('Playing Field'), -600, 300, 0)");
        traveller.Await("isPlayingBall()");
        // Just the news of a hit is posted, with a damage of 1. That must be enough to end the
        // game and to bring the weapons back without any goal.
        traveller.Hear("'type' => 'ShipHit', 'ship' => scenario.playerShip,"
                       " 'attacker' => scenario.findObject('Rosa'), 'damage' => 1");
        traveller.Await("not isPlayingBall() and scenario.playerShip.weapons.count == 3");
    });
}

TEST(Space, HasLapsForWhoeverWantsToFlyAlone) {
    Travel([](Player& player, Traveller& traveller) {
        // The literals join into one line of script, so statements need their semicolons. Flags
        // are stored relative to the track, and each is turned into a place in the world along the
        // track's three axes: a flag at (100, 0, 0) lies at track.position + 100 * orientation[0].
        // The autopilot then follows these places.
        traveller.Run(
            "function flyLap() { var track = scenario.findObject('Ring Road'); var way = {}; var flag = 0;"
            "foreach (LocationSystems['Alba']['Locations']['Terna']['Location']['Objects']['Ring Road']"
            ".Parameters.Flags as flag) way[] = track.position + track.orientation[0] * flag.Position.x"
            " + track.orientation[1] * flag.Position.y + track.orientation[2] * flag.Position.z;"
            "scenario.playerShip.ai.setTask('FlyPath', way, 200, 0, true, 0); }");
        for (const char* wish : {"PracticeWanted", "TimedLapWanted"}) {
            traveller.Hear(std::string("'type' => 'Dialog', 'name' => '") + wish + "'");
            traveller.Place("beside(scenario.findObject('Ring Road'), 0, 0, -300)");
            traveller.Await("isRacing()");
            traveller.Run("flyLap();");
            // Gives the ship time to get under way before the picture.
            player.Wait(20);
            player.Photograph(std::string(wish) + ".png");
            traveller.Await("not race", 300);
        }
        // HasRead searches the whole history, so the messages of both laps can be checked after
        // the loop.
        EXPECT_TRUE(traveller.HasRead(" seconds, and no scratches"));
        // Whether the record falls depends on the time flown, so either answer will do.
        EXPECT_TRUE(traveller.HasRead(" seconds. The record stays") ||
                    traveller.HasRead("The record and three"));
    });
}

// Presses the AutoMouseMode key once and does not press it again, so a test that installs twice
// has to press it in between. The button is looked up again after the wait, because WaitUntil does
// not hand it over.
static void InstallWhatIsInTheHold(Player& player) {
    player.Press(Game().actionBindings->FindKeyForAction(Action::AutoMouseMode));
    N5wSystem* const windows = Game().hudMenu->GetSystem();
    player.WaitUntil([&] { return FindButton(windows, "Install"); });
    player.Click(*FindButton(windows, "Install"));
}

TEST(Space, NeedsASatelliteThatLooksDown) {
    Travel([](Player& player, Traveller& traveller) {
        // The flag stands in for the steps that lead to this job. Cash has to be noted before the
        // visit, or the pay could already be in it.
        traveller.Run("satelliteWaits = true; cash = scenario.Player.cash;");
        traveller.Visit("Harbour");
        InstallWhatIsInTheHold(player);
        traveller.Await("scenario.Player.cash == cash + 350");
        player.Photograph("satellite.png");
    });
}

// Tries to install a drill from too far away, then close by, and then collects what it digs.
TEST(Space, PaysWhoeverDrillsOnADeposit) {
    Travel([](Player& player, Traveller& traveller) {
        traveller.Run("scenario.playerShip.cargo.add('Mole', 1); cash = scenario.Player.cash;");
        // At 900 the mine must refuse the drill, and at 130 further down it must take it. A
        // refused drill has to stay in the hold, or the second attempt would have nothing to
        // install.
        traveller.JumpTo("beside(scenario.findObject('Old Mine'), 900, 100, 60)", true);
        InstallWhatIsInTheHold(player);
        player.WaitUntil([&] { return traveller.HasRead("Too far from Old Mine to install anything"); });
        player.Press(Game().actionBindings->FindKeyForAction(Action::AutoMouseMode));
        traveller.JumpTo("beside(scenario.findObject('Old Mine'), 130, 100, 60)", true);
        traveller.Await("scenario.playerShip.landed");
        // The drill came into the hold by script, so its purchase is announced by hand.
        traveller.Hear("'type' => 'Buy', 'name' => 'Mole'");
        InstallWhatIsInTheHold(player);
        traveller.Await("count(drills) == 1");
        player.Photograph("drill.png");
        EXPECT_TRUE(traveller.IsTrue("scenario.playerShip.cargo.count == 0"));
        // A second entry, put in by hand with 0, goes through the digging and the visits beside
        // the drill that was really installed.
        traveller.Run("drills['Stolen Mole'] = 0;");
        for (int minute = 0; minute < 2; ++minute)
            traveller.Hear("'type' => 'Timeout', 'name' => 'DrillsDig'");
        // Cash is compared after both visits, so ore that was paid for twice would show in the
        // sum.
        for (int visit = 0; visit < 2; ++visit)
            traveller.Visit("Harbour");
        EXPECT_TRUE(traveller.IsTrue("scenario.Player.cash == cash + 240"));
    });
}

TEST(Space, HasShowersInTheShardsAndWhatSweepsThem) {
    Travel([](Player& player, Traveller& traveller) {
        // JumpTo leads to Terna, so this jump to another place is written out. The old primary
        // weapons go first, and the Broom takes their place.
        traveller.Run("scenario.playerShip.weapons.primary.remove();"
                      "scenario.playerShip.weapons.add('Broom', 'primary', 0, 0);"
                      "scenario.jump('Shards', scenario.findObject('Shards Gate').position + vector(1500, "
                      "300, 2500));");
        traveller.Await("scenario.meteors.density == 1");
        const auto* const stones = Game().FindTask<Meteors>();
        player.WaitUntil([&] { return stones->Count() > 200; });
        // The input stays pressed until the matching call with 0 below, so the beam goes on while
        // the picture is taken.
        InjectInput(InputKind::Mouse, std::uint32_t(12), InputPressed);
        // The last weapon in the list is watched. It may need a while after the press, so its
        // state is awaited instead of checked once.
        player.WaitUntil([] {
            Weapons& weapons = MyShip().GetWeapons();
            return weapons[weapons.Count() - 1].GetState() == Laser::Shining;
        });
        Game().framesToSkip = 0;
        player.Wait(2);
        player.Photograph("shower.png");
        InjectInput(InputKind::Mouse, std::uint32_t(12), 0);
        traveller.Await("scenario.meteors.density == 0");
    });
}

TEST(Space, HasTradersWhoDockAndGuardsWhoLandAndStart) {
    Travel([](Player& player, Traveller& traveller) {
        // Both workers are put close to where they are going, which spares the test their long
        // way. The trader is also turned towards the harbour.
        traveller.Run(
            "getWorker('Trader').position = beside(scenario.findObject('Harbour'), 0, 0, 2500);"
            "turnTo(getWorker('Trader'), scenario.findObject('Harbour').position);"
            "getWorker('Guard').position = beside(scenario.findObject('Free Port'), 1000, 1500, 2500);"
            "scenario.playerShip.godsMode = 1; turnTo(scenario.playerShip, "
            "scenario.findObject('Harbour').position);");
        // Tells the mission that their flights are over, so that it gives them their next orders.
        for (const char* worker : {"Trader", "Guard"})
            traveller.Hear(std::string("'type' => 'FlyPath', 'ship' => getWorker('") + worker + "')");
        traveller.Await("getWorker('Trader').docking == 2", 300);
        player.Photograph("trader.png");
        // This would also hold before he docks, so it says something only after the wait for
        // docking above. The same goes for the guard, who must be seen on the ground before his
        // start counts.
        traveller.Await("not getWorker('Trader').docking");
        traveller.Await("getWorker('Guard').landed", 300);
        traveller.Await("not getWorker('Guard').landed and getWorker('Guard').speed > 200");
    });
}

TEST(Space, HasABomberAtTheOldMine) {
    Travel([](Player& player, Traveller& traveller) {
        traveller.JumpTo("beside(scenario.findObject('Old Mine'), 0, 1500, -3000)");
        traveller.Run(
            "scenario.playerShip.godsMode = 1;"
            "scenario.playerShip.ai.setTask('FlyToObject', scenario.findObject('Landing Beacon'), 800);");
        traveller.Hear("'type' => 'Timeout', 'name' => 'BomberComes'");
        // The bomber cannot be lost early and has a single missile, so one drop is all it can do.
        // The rig starts with 20, and countOre() must come down to 10.
        traveller.Run(
            "bomber = scenario.findObject('Bomber'); bomber.godsMode = 1; cash = scenario.Player.cash;"
            "bomber.position = beside(scenario.findObject('Old Mine'), 0, 1100, 2500);"
            "bomber.weapons.secondary.missiles = 1; drills = { 'Mine Rig' => 20 };");
        traveller.Await("countOre() == 10", 300);
        player.Photograph("bomber.png");
        player.WaitUntil([&] { return traveller.HasRead("it has dropped all it had"); });
        // Its godsMode keeps the bomber alive, so its end is told by an event that names the
        // player as the destroyer and thereby earns him the 1000.
        traveller.Hear("'type' => 'ShipDestroyed', 'ship' => bomber, 'destroyer' => scenario.playerShip");
        EXPECT_TRUE(traveller.IsTrue("scenario.Player.cash == cash + 1000"));
    });
}

TEST(Space, HasAStrayWhoDropsHisDisguiseNearThePlayer) {
    Travel([](Player& player, Traveller& traveller) {
        // With 3 visitors counted, the next one is looked up as 'Stray 4', so the two numbers
        // belong together.
        traveller.Run("visitors = 3;");
        traveller.Hear("'type' => 'Timeout', 'name' => 'SomebodyComes'");
        traveller.Run("stray = scenario.findObject('Stray 4'); turnTo(scenario.playerShip, stray.position);");
        // Checked before he comes near; otherwise a stray without any disguise would pass the rest
        // of the test.
        EXPECT_TRUE(traveller.IsTrue("stray.disguise and stray.hostility == 'neutral'"));
        traveller.Await("stray.hostility == 'enemy'");
        player.Photograph("stray.png");
        EXPECT_TRUE(traveller.IsTrue(
            "not stray.disguise and (stray.position - scenario.playerShip.position).length < 1000"));
    });
}

TEST(Space, SellsUpgradesThatAreFeltAtOnce) {
    Travel([](Player& player, Traveller& traveller) {
        // Clears the damage of node 0, hits it with 20 and reads what the ship's record then
        // holds. Clearing it first makes two calls comparable, as the earlier hit does not add to
        // the later one.
        const auto measureHit = [] {
            MyShip().SetNodeArmourDamage(0, 0);
            MyShip().ApplyHitDamage(0, {}, 20, 0);
            return MyShip().GetShipRecord()->DamageNodes[0].Armour;
        };
        // Both are measured before anything is bought, as the checks at the end compare against
        // them.
        const float booster = MyShip().GetAfterburnerMaximum(), hit = measureHit();
        traveller.Run(
            "scenario.Player.cash = 90000; tugIsOnItsWay = true;" // which takes him to the shop
            "scenario.jump('Terna', scenario.findObject('Harbour').position, false, 0, 'Harbour');");
        // There may be no interior or no room yet while he is on his way, so both pointers are
        // tested before the name is read.
        player.WaitUntil([] {
            const Interior* const inside = Game().GetCurrentInterior();
            const InteriorRoom* const room = inside ? inside->GetCurrentRoom() : nullptr;
            return room && room->name == "Harbour_Shop";
        });
        player.Wait(5);
        traveller.Run("scenario.room.showMenu('Shop');");
        N5wSystem* const menu = Game().interiorMenu->GetSystem();
        player.WaitUntil([&] { return FindButton(menu, "Upgrades"); });
        player.Click(*FindButton(menu, "Upgrades"));
        // The list is recognised by its length, so the shop must offer more than five upgrades for
        // this to find it.
        auto* const stock =
            FindControl<N5wListBox>(menu, [](N5wListBox& list) { return list.GetCount() > 5; });
        ASSERT_TRUE(stock);
        const N5wPoint corner = stock->GetScreenPosition();
        player.Photograph("upgrades.png");
        EXPECT_TRUE(FindControl<N5wText>(menu, [](const N5wText& text) {
            return std::string(text.GetText()).find("R turns it up") != std::string::npos;
        })) << "or nobody finds the key";
        for (int row = 0; row < stock->GetCount(); ++row) { // what is bought leaves its row empty
            // Rows are 4.07 apart and the first is hit 2.5 below the corner, so row 2 is clicked
            // at 2.5 + 8.14 = 10.64. Rows keep their places, so the step holds to the end.
            player.Click(corner.x + 5, corner.y + 2.5f + 4.07f * static_cast<float>(row));
            player.Click(*FindButton(menu, "Buy"));
        }
        EXPECT_FLOAT_EQ(MyShip().GetAfterburnerMaximum(), 1.5f * booster);
        // If a hit left 20 before, it must leave 15 now.
        EXPECT_FLOAT_EQ(measureHit(), 0.75f * hit);
        for (const char* type : {"SuperShield", "SuperWeapon", "IonParachute", "FuelTanks"})
            EXPECT_TRUE(MyShip().GetShipRecord()->HasUpgrade(type)) << type;
    });
}

TEST(Space, ShowsRocketsUnderTheWings) {
    Travel([](Player& player, Traveller& traveller) {
        // Index 2 in the whole list is the same launcher that scripts call secondary[0], after two
        // guns.
        Weapon& launcher = MyShip().GetWeapons()[2];
        const float first = launcher.GetMuzzlePoint().x;
        player.Photograph("rockets.png");
        traveller.Run("scenario.playerShip.weapons.secondary[0].missiles = 7;");
        // The muzzle must be well off the middle, or its sign would mean little. Opposite sides
        // give a negative product, as 4 * -4 = -16.
        EXPECT_GT(std::abs(first), 3);
        EXPECT_LT(first * launcher.GetMuzzlePoint().x, 0) << "from the other wing";
    });
}
