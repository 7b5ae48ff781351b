/*
 * Starts a new game, brings it into free flight and lets a test steer it by scripts. Travel opens
 * the session, makes a Traveller in it and passes both to the test. The script methods build on
 * Run, and Await repeats IsTrue, which fetches its result through the script global answer.
 */
#pragma once

#include "engine/script/vm.h"
#include "mission/mission.h"
#include "objects/scenario.h"
#include "tests/games/pilot.h"

// Somebody in free flight, for whom time passes quickly. Scripts take him to where something can be met.
class Traveller {
public:
    explicit Traveller(Player& player)
        : pilot(player)
        , player(player) {
        player.blinks = 49;
        pilot.StartNewGame();
        player.WaitUntil([] { return MyShip().IsLoaded(); }, 120);
        // Needs the loaded ship awaited above, and replaces the opening mission.
        Run("scenario.Mara.hangUp(); scenario.findObject('Intruder').delete();"
            "scenario.startMission('Missions/OpenWorld.n5c', 0);"
            "scenario.enableAllEnters(true);"); // it has closed them
        player.WaitUntil([] { return Game().scenario->GetMissionTitle() == "Free flight"; });
        Game().clock.fixedStepMode = true;
        // A second of game time takes 12.5 frames.
        Game().clock.fixedStep = 0.08f;
    }

    void Run(const std::string& script) { Game().vm->RunString(script); }
    void Hear(const std::string& news) { // of an event
        Run("trigger event { " + news + " };");
        player.Wait(3);
    }
    void Visit(const std::string& site) { // without the way there
        Hear("'type' => 'ShipTakeOff', 'ship' => scenario.playerShip");
        Hear("'type' => 'ShipLanded', 'ship' => scenario.playerShip, 'site' => scenario.findObject('" + site +
             "')");
    }
    // The condition is pasted into an if, so it must be an expression. Zeroing answer first keeps
    // a false one from finding the 1 of an earlier call.
    bool IsTrue(const std::string& condition) {
        Run("answer = 0; if (" + condition + ") answer = 1;");
        return Game().vm->GetGlobalTable().Member("answer").GetNumber() == 1;
    }
    void Await(const std::string& condition, double seconds = 120) {
        SCOPED_TRACE(condition);
        player.WaitUntil([&] { return IsTrue(condition); }, seconds);
    }
    // Searches old messages too, so words from an earlier step also count.
    bool HasRead(std::string_view words) {
        for (const auto& page : Game().scenario->pager.GetHistory())
            if (page.find(words) != std::string_view::npos)
                return true;
        return false;
    }
    // Overwrites the script global goal.
    void JumpTo(const std::string& place, bool onGround = false) { // in Terna
        Run("goal = " + place + "; scenario.jump('Terna', goal, " + (onGround ? "true" : "false") + ");");
        Await("(scenario.playerShip.position - goal).length < 1000");
        player.WaitUntil([] { return MyShip().IsLoaded(); });
    }
    void Place(const std::string& place) { // by a script, and without speed
        Run("scenario.playerShip.position = " + place + "; scenario.playerShip.stop();");
    }

    Pilot pilot;

private:
    Player& player;
};

inline void Travel(const std::function<void(Player&, Traveller&)>& way) {
    // Lives longer than the session, so what is said while the game closes counts too.
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Traveller traveller(player);
        way(player, traveller);
    });
    EXPECT_EQ(boxes.said, "");
}
