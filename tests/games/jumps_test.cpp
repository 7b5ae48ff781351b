/*
 * Sends the player to other worlds by script and checks what comes along, what stays behind and
 * what scripts are told meanwhile. Ask carries the checks: it has the script engine work out an
 * expression and returns the result as text. After a jump the tests wait a few frames, then for
 * the end of the loading screen and then a few frames more, before they judge the new place. The
 * scripts share global variables, so p, which Ask sets to the current ship, also serves the
 * scripts that are run after it.
 */
#include "engine/script/vm.h"
#include "ships/ship_docking.h"
#include "tests/games/gate_flight.h"
#include "world/station_info.h"
#include "world/world.h"

namespace {

// The question is pasted into an assignment, so it has to be a single expression. With "and 1 or
// 0" behind it a condition comes back as the text 1 or 0.
std::string Ask(const std::string& question) {
    Game().vm->RunString(("p = scenario.playerShip; answer = " + question + ";").c_str());
    return Game().vm->GetGlobalTable().Member("answer").GetString().CharPtr();
}

} // namespace

// A script that sends the player on finds him there at once: it gets the answers that it would get later,
// too.
TEST(Jumps, AreOverForTheRestOfTheScript) {
    // Answers are compared as text, so quantities that move on with time are asked as thresholds:
    // speed above 1, distance from the point of arrival below 1000.
    constexpr const char* questions[] = {
        "p.world",
        "scenario.currentWorld",
        "p.onGround",
        "p.landed",
        "p.landingSite and p.landingSite.name or 0",
        "p.docking",
        "p.speed > 1 and 1 or 0",
        "p.ship_type",
        "p.weapons.count",
        "p.totalDamage",
        "scenario.interior and 1 or 0",
        "(isset scenario.room) and 1 or 0",
        "scenario.closestStation('friend').name",
        "scenario.findObject('Harbour').onScreen",
        "(p.position - there).length < 1000 and 1 or 0",
    };
    // The fourth jumps twice in one script, so the first place must leave no trace in the answers.
    // The last sets the armour before the jump, names another ship in it and adds a weapon after
    // it, which tries totalDamage, ship_type and weapons.count together.
    constexpr const char* jumps[] = {
        "scenario.jump('Shards', vector(0, 0, 50000));",
        "scenario.jump('Cinder', vector(0, 0, 0), false, 0, 'The Bottle');",
        "scenario.jump('Terna', vector(0, 0, 0), false, 0, 'Free Port');",
        "scenario.jump('Shards', vector(0, 0, 0)); scenario.jump('Terna', scenario.bases[0], true);",
        "p.damages[0].armour = 330; scenario.jump('Terna', scenario.findObject('Harbour').position + "
        "vector(0, 0, 3000), false, 0, '', 0, 'Ship Kestrel'); p.weapons.add('Mallet', 'secondary', 4);",
    };
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.WaitUntil([] { return MyShip().IsLoaded(); });
                  Game().clock.fixedStepMode = true;
                  Game().clock.fixedStep = 0.01f;
                  for (const char* jump : jumps) {
                      SCOPED_TRACE(jump);
                      Game().RecreatePlayerShip();         // he has just bought it
                      // The jump has to replace this request; if the gate still took him
                      // afterwards, the second answers would tell of another place.
                      Game().requests.gate = "Ember Gate"; // in which he was just then
                      Game().vm->RunString(
                          (std::string("p = scenario.playerShip; ") + jump + " there = p.position;").c_str());
                      // Asked before a frame has passed since the script, so these are the answers
                      // that the rest of that script would have got.
                      std::vector<std::string> answers;
                      for (const char* question : questions)
                          answers.push_back(Ask(question));
                      // Without these two frames the wait for the loading screen could end before
                      // the loading has begun.
                      player.Wait(2);
                      player.WaitUntil([] { return !Game().loadingScreen->IsRunning(); }, 60);
                      player.Wait(2);
                      for (std::size_t i = 0; i < std::size(questions); ++i)
                          EXPECT_EQ(Ask(questions[i]), answers[i]) << questions[i];
                  }
              }),
              0);
}

// Where he ends, each thing that scripts have asked of that place is done, also behind one that fails; and no
// room opens any more for who leaves.
TEST(Jumps, TakeAlongWhatScriptsAskOfTheNextPlace) {
    EXPECT_EQ(
        PlayTarn([&](Player& player) {
            Pilot pilot(player);
            pilot.StartNewGame();
            player.WaitUntil([] { return MyShip().IsLoaded(); });
            Game().clock.fixedStepMode = true;
            Game().clock.fixedStep = 0.02f;
            const auto arrive = [&] {
                player.Wait(2);
                player.WaitUntil([] { return !Game().loadingScreen->IsRunning(); }, 60);
                player.Wait(5);
            };
            Boxes boxes;
            Game().scenario->pager.Warn("Crash ahead");
            // Between the two jumps the coefficient is set; behind them a room that doesn't exist
            // is asked for, and then the bar. The bar has to open though the request before it
            // fails.
            Game().vm->RunString("scenario.jump('Shards', vector(0, 0, 50000)); "
                                 "scenario.playerArmourCoef = 7; scenario.jump('Terna', vector(0, 0, 0), "
                                 "false, 0, 'Harbour'); scenario.enterInteriorRoom('Nowhere'); "
                                 "scenario.enterInteriorRoom('Bar');");
            arrive();
            EXPECT_EQ(Game().scenario->pager.GetDanger().text, "") << "it was at the last place";
            EXPECT_EQ(Ask("scenario.playerArmourCoef"), "7");
            EXPECT_EQ(Ask("scenario.room.name"), "Bar");
            // Takes the message out as it checks it, so that the last check of the test speaks of
            // later messages alone.
            EXPECT_NE(std::exchange(boxes.said, {}), "") << "there is no such room";

            Game().vm->RunString("scenario.enterInteriorRoom('Shop'); scenario.setTimeout(\"scenario.jump("
                                 "'Terna', vector(0, 0, 0), false, 0, 'Harbour'); "
                                 "scenario.playerShip.ai.setTask('TakeOff');\", 0);");
            arrive();
            EXPECT_EQ(Ask("(isset scenario.room) and 1 or 0"), "0");
            player.WaitUntil([] { return Ask("p.docking") == "0"; });
            MyShip().GetAI().FlyToPoint({});
            Game().vm->RunString(
                "scenario.jump('Shards', vector(0, 0, 50000)); scenario.playerShip.shassi = 0;");
            arrive();
            EXPECT_EQ(Ask("p.shassi"), "0");
            EXPECT_NE(Ask("p.ai.order"), "Fly") << "that point was one of the last place";
            // A flight to where he already is soon ends, which leaves him without an order for the
            // next jump.
            MyShip().GetAI().FlyToPoint(MyShip().GetPosition());
            player.WaitUntil([] { return Ask("p.ai.order").empty(); });
            MyShip().GetEngine(FwdPlanetary).current = MyShip().GetEngine(FwdPlanetary).maximum;
            player.WaitUntil([] { return MyShip().GetSpeed() > 100; });
            Game().vm->RunString("scenario.jump('Terna', vector(0, 0, 9000000));");
            arrive();
            EXPECT_EQ(Ask("p.ai.order"), "") << "he flew by hand, and flies on";
            Game().vm->RunString("p.ai.setTask('Fly', vector(0, 0, 0), 300, 'Shards');"
                                 "scenario.jump('Shards', vector(0, 0, 50000));");
            arrive();
            EXPECT_EQ(Ask("p.ai.order"), "Fly") << "that point is one of this place";
            MyShip().GetAI().StartLandingBelow();
            Game().vm->RunString("scenario.jump('Terna', vector(0, 0, 9000000));");
            arrive();
            EXPECT_NE(Ask("p.ai.order"), "LandOnObject") << "nor does he land there";
            // Neither order names a place, so both belong to Terna and have to go. Stop may come
            // up for a while after the arrival, hence the wait for what follows it.
            Game().vm->RunString("p.ai.setTask('FlyPath', {vector(0, 0, 0)}); p.ai.enqueueTask('Fly', "
                                 "vector(0, 0, 0)); scenario.jump('Shards', vector(0, 0, 50000));");
            arrive();
            player.WaitUntil([] { return Ask("p.ai.order") != "Stop"; });
            EXPECT_EQ(Ask("p.ai.order"), "") << "those points were of the last place";
            // The running order belongs to Shards and is dropped, while the queued one names Terna
            // and has to move up.
            Game().vm->RunString("p.ai.setTask('Fly', vector(0, 0, 0)); p.ai.enqueueTask('Fly', vector(0, 0, "
                                 "9000000), 300, 'Terna'); scenario.jump('Terna', vector(0, 0, 8000000));");
            arrive();
            player.WaitUntil([] { return Ask("p.ai.order") == "Fly"; });
            // The quotes are part of the text, as it is pasted into the script. One script jumps
            // to Shards, orders a flight there and jumps again: to Terna the order is dropped,
            // within Shards it stays. So an order belongs to the place of the last jump called,
            // though no frame has passed since.
            for (const auto& [last, order] : {std::pair{"'Terna'", ""}, {"'Shards'", "Fly"}}) {
                const std::string script = "scenario.jump('Shards', vector(0, 0, 0)); p.ai.setTask('Fly', "
                                           "vector(0, 0, 0)); scenario.jump(";
                Game().vm->RunString((script + last + ", vector(0, 0, 8000000));").c_str());
                arrive();
                player.WaitUntil([] { return Ask("p.ai.order") != "Stop"; });
                EXPECT_EQ(Ask("p.ai.order"), order) << last << ": that point was one of Shards";
            }
            Game().vm->RunString("scenario.jump('Terna', scenario.bases[0], true);");
            arrive();
            EXPECT_EQ(Ask("p.landed"), "1");
            Game().vm->RunString("scenario.jump('Terna', p.position * 1.001);");
            arrive();
            EXPECT_LT(MyShip().GetSpeed(), 1) << "he would fall until he has found the throttle";
            Game().vm->RunString("p.leave(); scenario.jump('Shards', vector(0, 0, 50000));");
            arrive();
            EXPECT_EQ(Ask("p.ai.order"), "Leave") << "others who leave are gone with the place";
            EXPECT_EQ(boxes.said, "");
        }),
        0);
}

// Else no key would do anything any more.
TEST(Jumps, DontLeaveThePlayerInAFilmThatIsOver) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.WaitUntil([] { return MyShip().IsLoaded(); });
                  const auto jump = [&](const char* script) {
                      Game().vm->RunString(script);
                      player.Wait(2);
                      player.WaitUntil([] { return !Game().loadingScreen->IsRunning(); }, 60);
                      player.Wait(5);
                  };
                  auto* const harbour =
                      dynamic_cast<dmExteriorInfo*>(Game().world->FindEquipment("Orbital Harbour"));
                  // Leaves the lambda if the harbour wasn't found or is of another type, before
                  // the pointer is used.
                  ASSERT_TRUE(harbour);
                  harbour->ExteriorFilm = ""; // it shows the usual one
                  jump("scenario.jump('Terna', vector(0, 0, 0), false, 0, 'Harbour');");
                  MyShip().GetDocking().TakeOff(true, true);
                  player.Wait(2);
                  // Makes sure that there is a film to end, or the check behind the jump would
                  // prove nothing.
                  EXPECT_TRUE(Game().IsCutScene());
                  jump("scenario.jump('Shards', vector(0, 0, 50000));");
                  EXPECT_FALSE(Game().IsCutScene());

                  jump("scenario.startFilm(); scenario.playerShip.switchModel('Ship Kestrel');"
                       "scenario.setTimeout('scenario.stopFilm();', 0);");
                  EXPECT_FALSE(Game().IsCutScene());
              }),
              0);
}
