/*
 * Plays scenes on and above the ground in the running game. Scripts put the ship somewhere, keys
 * and orders set it going, and the tests wait until the world has reached some state before they
 * look at it. What a script assigns, such as cash or rockets, stays for the scripts after it, so a
 * value has to be noted before the event that changes it.
 */
#include "ai/ai_ship.h"
#include "ai/auto_landing.h"
#include "game/hud.h"
#include "game/menu_commands.h"
#include "stations/domna.h"
#include "tests/ai/orders.h"
#include "tests/games/gate_flight.h"
#include "tests/walk/traveller.h"
#include "world/selection.h"
#include "world/world.h"

namespace {

// Onto the pad beside a building, as the key for landing does it: in the air the ship hovers first, and where
// there is none it falls.
void LandAt(Player& player, Traveller& traveller, const std::string& building) {
    // Both host and pad are used again by the scripts below. The pad is found from the building's
    // own axes, 62 along the first and 24 against the second, so it turns with the building.
    traveller.Run("scenario.playerShip.godsMode = 1; var host = scenario.findObject('" + building +
                  "'); var pad = host.position + host.orientation[0] * 62 - host.orientation[1] * 24;");
    // This lengthens the vector by 70 and keeps its direction: a length of 7000 is multiplied by
    // 1.01 and becomes 7070.
    traveller.Place("pad * (1 + 70 / pad.length)");
    traveller.Run("turnTo(scenario.playerShip, host.position);");
    player.Wait(3);
    player.Photograph(building + ".png");
    const int land = Game().actionBindings->FindKeyForAction(Action::AutoLanding);
    player.Press(land);
    const auto hovers = [] {
        const AutoLanding* const landing = Pilot::Ship().GetAI().FindAutoLanding();
        constexpr float low = 40; // metres; on the way down from higher up the key means something else
        return landing && landing->GetAction() == AutoLanding::Hover && Pilot::Ship().altitude < low;
    };
    // Either end will do, hovering low or standing already, because which one comes depends on
    // whether there is air. Only a ship that hovers gets the key a second time.
    player.WaitUntil([&] { return hovers() || traveller.IsTrue("scenario.playerShip.landed"); }, 120);
    if (hovers())
        player.Press(land);
    traveller.Await("scenario.playerShip.landed");
}

} // namespace

TEST(Ground, HasAWinnerOnTheMoon) {
    Travel([](Player& player, Traveller& traveller) {
        // Noted before anything is won, so that the end can ask for exactly 600 more.
        traveller.Run("cash = scenario.Player.cash;");
        traveller.Hear("'type' => 'Dialog', 'name' => 'WinningsTaken'");
        FlyThrough(player, "Moon Gate", {});
        ArriveAt(player, "Pebble");
        player.Photograph("moon.png");
        // He may appear some time after the arrival, so he is awaited before he is deleted.
        traveller.Await("scenario.findObject('Collector')");
        traveller.Run("scenario.findObject('Collector').delete();");
        LandAt(player, traveller, "Listening Post");
        traveller.Await("scenario.Player.cash == cash + 600");
    });
}

TEST(Ground, HasIceForTheFreePort) {
    Travel([](Player& player, Traveller& traveller) {
        traveller.Hear("'type' => 'Dialog', 'name' => 'WinningsTaken'"); // which waits meanwhile
        FlyThrough(player, "North Gate", {});
        ArriveAt(player, "Terna");
        player.Photograph("snow.png");
        traveller.Run("scenario.playerShip.cargo.add('Ice', 3);"); // his own
        traveller.Visit("Ice Works");
        traveller.Await("crateIsAwaited and markedJob == 'Ice Works'");
        // Noted again after the first stop, so that only what happens from here to the Free Port
        // counts towards the 400.
        traveller.Run("cash = scenario.Player.cash;");
        traveller.Visit("Free Port");
        traveller.Await("scenario.Player.cash == cash + 400 and markedJob == 'Quill'");
        // Ice may lie in several entries of the cargo, so their quantities are added up. The 3 he
        // brought himself have to be left after the delivery.
        traveller.Run("left = 0; for (var i = 0; i < scenario.playerShip.cargo.count; i = i + 1)"
                      " if (scenario.playerShip.cargo[i].name == 'Ice')"
                      " left = left + scenario.playerShip.cargo[i].quantity;");
        EXPECT_TRUE(traveller.IsTrue("left == 3"));
    });
}

// From the air, without a hand on the stick, also when he has saved and loaded on the way.
TEST(Ground, IsReachedByTheAutopilot) {
    Travel([](Player& player, Traveller& traveller) {
        const std::string away =
            "(scenario.playerShip.position - scenario.findObject('Old Mine').position).length";
        traveller.JumpTo("beside(scenario.findObject('Old Mine'), 1500, 1000, 0)");
        SelectWorldObject(Game().world->FindObject("Old Mine"));
        player.Press(Game().actionBindings->FindKeyForAction(Action::AutopilotFlyInto));
        // The game is saved on the way, when less than 500 is left, and the loaded ship has to
        // land without another order.
        traveller.Await(away + " < 500");
        player.Press(Game().actionBindings->FindKeyForAction(Action::QuickSave));
        player.Press(Game().actionBindings->FindKeyForAction(Action::QuickLoad));
        // The loaded game needs a while until it can be asked anything.
        traveller.pilot.WaitForGame();
        traveller.Await("scenario.playerShip.landed");
        player.Wait(3);
        player.Photograph("landed at the mine.png");
        // The lower limit rules out a landing on the rig itself, the upper one a landing somewhere
        // else.
        EXPECT_TRUE(traveller.IsTrue(away + " > 50 and " + away + " < 350")) << "beside the rig";
        SelectWorldObject(Game().world->FindObject("Harbour")); // low in the sky: it begins straight up
        player.Press(Game().actionBindings->FindKeyForAction(Action::AutopilotFlyInto));
        // The climb has a minute to get above 1000; the look at the damage afterwards shows that
        // the ship touched nothing harmful on its way up.
        player.WaitUntil([] { return MyShip().altitude > 1000; }, 60);
        EXPECT_TRUE(traveller.IsTrue("scenario.playerShip.totalDamage == 0"));
    });
}

// He looks at the phone book, and the woods come nearer.
TEST(Ground, IsNotHitByWhoeverTalks) {
    Travel([](Player& player, Traveller& traveller) {
        traveller.Run("scenario.addToPhoneBook('Terna harbour');");
        traveller.JumpTo("beside(scenario.findObject('Landing Beacon'), 1500, 400, 0)");
        traveller.Run("turnTo(scenario.playerShip, beside(scenario.findObject('Landing Beacon'), 0, 0, 0));");
        const auto forward = std::uint32_t(Game().actionBindings->FindKeyForAction(Action::Engine_Fwd));
        // The key stays down until the second call with 0, so the ship gathers speed towards the
        // beacon for 20 seconds.
        InjectInput(InputKind::Keyboard, forward, InputPressed);
        player.Wait(20);
        InjectInput(InputKind::Keyboard, forward, 0);
        SelectWorldObject(Game().world->FindObject("Old Mine"));
        player.Press(Game().actionBindings->FindKeyForAction(Action::Phone));
        player.Wait(10);
        player.Photograph("phone.png");
        EXPECT_TRUE(Game().hudMenu->IsOn(HudCommand::OpenPhone));
        // Five minutes with the phone open and no hand on the controls: time enough for a ship
        // that simply flew on to come down in the woods.
        player.Wait(300);
        EXPECT_FALSE(MyShip().destroyed);
        EXPECT_GT(MyShip().altitude, 200);
        EXPECT_TRUE(traveller.HasRead("The autopilot is off"));
        // The mine was selected but no order to fly there was given, so a message about coming
        // near would belong to a flight he never began.
        EXPECT_FALSE(traveller.HasRead("You are close")) << "he wasn't on his way there";
        EXPECT_TRUE(traveller.IsTrue("scenario.playerShip.totalDamage == 0"));
    });
}

TEST(Ground, HasATownUnderARoofAndABurningWreck) {
    Travel([](Player& player, Traveller& traveller) {
        // The ship is placed before it is turned, because the direction to the object depends on
        // where the ship is. The pause gives the view time to settle before the picture.
        const auto lookAt = [&](const std::string& name, const std::string& from) {
            traveller.Place("beside(scenario.findObject('" + name + "'), " + from + ")");
            traveller.Run("turnTo(scenario.playerShip, scenario.findObject('" + name + "').position);");
            player.Wait(3);
            player.Photograph(name + ".png");
        };
        // The ship has to hang in the air for minutes, so neither damage nor physics may
        // interfere.
        traveller.Run("scenario.playerShip.godsMode = 1; scenario.playerShip.physics = false;");
        traveller.Place("beside(scenario.findObject('Greenhouse'), 1200, 1100, -1200)");
        player.WaitUntil([] {
            // The cast gives null for a missing object as well as for one of another type, so the
            // wait simply goes on until the town is there and open.
            const auto* const town = dynamic_cast<const Domna*>(Find("Greenhouse"));
            return town && town->GetState() == Domna::Open;
        });
        player.Wait(80);
        lookAt("Greenhouse", "1200, 1100, -1200");
        lookAt("Wreck", "150, 120, -150");
        // Time passes between two pictures from the same spot, so that they can show the wreck at
        // different moments.
        player.Wait(200);
        lookAt("Wreck", "150, 120, -150");
    });
}

// It has no dock: the ship hovers beside it. From far away nobody knows yet how large it is, and older saved
// games have orders that come from there.
TEST(Ground, HasATownBesideWhichTheAutopilotStops) {
    Travel([](Player& player, Traveller& traveller) {
        const auto hovers = [] { return MyShip().altitude < 300 && MyShip().GetSpeed() < 1; };
        // Hovering is asked for twice, with 20 seconds between, so that a ship which is slow and
        // low just for a moment doesn't pass. It then has to be outside the town's radius but
        // within one and a half: for a radius of 400, between 400 and 600 from the middle.
        const auto expectTown = [&] {
            player.WaitUntil(hovers, 60);
            player.Wait(20);
            EXPECT_TRUE(hovers());
            const LiveObject* const town = Find("Greenhouse");
            const double away = (MyShip().GetPosition() - town->GetPosition()).Length();
            EXPECT_GT(away, town->GetRadius());
            EXPECT_LT(away, 1.5f * town->GetRadius());
        };
        traveller.JumpTo("beside(scenario.findObject('Greenhouse'), 20000, 60000, 0)");
        SelectWorldObject(Game().world->FindObject("Greenhouse"));
        player.Press(Game().actionBindings->FindKeyForAction(Action::AutopilotFlyInto));
        expectTown();

        traveller.Place("beside(scenario.findObject('Greenhouse'), -900, 2000, 300)");
        player.Wait(5);
        // Such an order names a radius of 100 whatever the size of the town; the ship is still
        // held to the same distances as above.
        Order(MyShip(), "'FlyToObject', {'Target' => 'Greenhouse', 'Radius' => 100,"
                        " 'Point' => vector(0,150,150), 'Hover' => 1}");
        expectTown();
    });
}

TEST(Ground, HasRaidersWhoTakePictures) {
    Travel([](Player& player, Traveller& traveller) {
        traveller.Run("nextMission('Missions/Ground.n5c', 0);");
        // The next mission isn't there at once, and the counter below must be set up in the new
        // one.
        player.WaitUntil([] { return Game().scenario->GetMissionTitle() == "Mission 5 (Gardening)"; });
        // The count begins before the ship is put where the raiders are, so the first rocket isn't
        // missed.
        traveller.Run("rockets = 0; on event('type' => 'RocketFired') { rockets = rockets + 1; }"
                      "scenario.playerShip.godsMode = 1; scenario.playerShip.physics = false;");
        traveller.Place("scenario.convertPoint({ 'lat' => 12.015, 'long' => 79.965, 'alt' => 600 })");
        traveller.Await("rockets == 1");
        EXPECT_TRUE(traveller.IsTrue("scenario.findObject('Rocket').friendlyName == 'Photo rocket'"));
        traveller.Run("turnTo(scenario.playerShip, beside(scenario.findObject(photographer), 0, 900, 0));");
        traveller.Await("scenario.findObject('Admirer')");
        player.Wait(5);
        player.Photograph("flash.png");

        // The camera has to be gone and the Admirer deleted before the event is sent; if he then
        // turned up again, the event would have brought him back without a rocket.
        traveller.Await("not isCameraInAir()");
        traveller.Run("scenario.findObject('Admirer').delete();");
        traveller.Hear("'type' => 'Timeout', 'name' => 'PhotoIsTaken'");
        EXPECT_TRUE(traveller.IsTrue("not scenario.findObject('Admirer')")) << "a loaded game has no rocket";
    });
}
