/*
 * Drives the real game for the story tests: Reader starts a new one, runs scripts in its machine
 * and reads the answers back through a global variable. PlayStory makes a Reader for each test and
 * hands it over with the Player, whose waits let the game go on. Most changes need such a wait
 * before they can be seen, so the methods that start a mission, jump or load return only when it
 * is done.
 */
#pragma once

#include "ai/ai_ship.h"
#include "ai/discrete_attack.h"
#include "engine/script/vm.h"
#include "mission/mission.h"
#include "objects/location.h"
#include "objects/scenario.h"
#include "tests/games/gate_flight.h"
#include "world/location.h"
#include "world/world.h"

// Somebody in a new game, in which scripts make happen what would take him long.
class Reader {
public:
    explicit Reader(Player& player)
        : pilot(player)
        , game(Pilot::Game())
        , player(player) {
        player.blinks = 9;
        pilot.StartNewGame();
        player.WaitUntil([&] { return !GetTitle().empty(); });
    }

    std::string GetTitle() const { // of the mission
        return std::string(game.scenario ? game.scenario->GetMissionTitle().View() : "");
    }
    const std::deque<std::string>& GetMessages() const { return game.scenario->pager.GetHistory(); }

    void Run(const std::string& script) { game.vm->RunString(script); }
    bool IsTrue(const std::string& condition) {
        // The answer is set to 0 first, or a 1 from the question before would remain when this
        // condition is false.
        Run("answer = 0; if (" + condition + ") answer = 1;");
        return game.vm->GetGlobalTable().Member("answer").GetNumber() == 1;
    }
    void Post(const std::string& type, const std::string& name) { // and lets the scripts answer
        Run("trigger event { 'type' => '" + type + "', 'name' => '" + name + "' };");
        player.Wait(3);
    }

    void Begin(const std::string& mission, const std::string& title) {
        Run("scenario.startMission('Missions/" + mission + ".n5c', 0);");
        player.WaitUntil([&] { return GetTitle().starts_with(title); });
    }
    void JumpTo(const std::string& place, const std::string& position = "scenario.playerShip.position") {
        Run("scenario.jump('" + place + "', " + position + ");");
        player.WaitUntil(
            [&] { return game.starSystem && game.starSystem->GetDescription()->Name == place.c_str(); }, 120);
    }
    void StepBy(float seconds) { // in each frame; from then on it may be faster than the disk
        player.Wait(3);
        // Saves are finished first, since a long fixed step lets game time run ahead of the disk.
        game.WaitForSaves();
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = seconds;
    }

    void Press(int action) { player.Press(game.actionBindings->FindKeyForAction(action)); }
    void Hold(int action, bool down) {
        const auto key = static_cast<std::uint32_t>(game.actionBindings->FindKeyForAction(action));
        InjectInput(InputKind::Keyboard, key, down ? InputPressed : 0);
    }
    void SaveAndLoad() {
        Press(Action::QuickSave);
        Press(Action::QuickLoad);
        // The request is still set while the load is pending. Without this wait, WaitForGame could
        // take the old world for the loaded one.
        player.WaitUntil([&] { return !game.requests.startWorld; }); // no frame that is skipped does it
        pilot.WaitForGame();
    }

    Pilot pilot;
    GameApp& game;

private:
    Player& player;
};

// Looks through all tasks, as the attack needn't be the first. A missing ship hunts nobody, and an
// attack without a target doesn't count, or it would match a prey that isn't found.
inline bool IsHunting(const char* pilot, const char* prey) {
    const auto* const ship = dynamic_cast<const Ship*>(Find(pilot));
    for (int i = 0; ship && i < ship->GetAI().GetTaskCount(); ++i)
        if (const auto* attack = dynamic_cast<const DiscreteAttack*>(ship->GetAI().GetTask(i));
            attack && attack->GetTarget() && attack->GetTarget() == Find(prey))
            return true;
    return false;
}

// Plays the real program from a new game on. No message box may open.
template <class Play> // (Player& player, Reader& reader)
void PlayStory(Play play) {
    // Made before the game and asked after its end, so that boxes from the start and the shutdown
    // count too.
    const Boxes boxes;
    PlayTarn([&](Player& player) {
        Reader reader(player);
        play(player, reader);
    });
    EXPECT_EQ(boxes.said, "");
}
