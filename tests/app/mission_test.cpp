/*
 * Plays a mission in the running game with a script taken from the documentation, which proves
 * that the example there works. The test runs script lines, waits until the game shows their
 * effect, and takes photographs on the way. Get lets it ask the script for values that the checks
 * compare as text.
 */
#include "engine/script/vm.h"
#include "objects/physics_settings.h"
#include "player/ship_tarn.h"
#include "tests/support/pilot.h"
#include "world/world.h"

#include <fstream>
#include <sstream>

namespace {

std::string ReadExample(int number) { // of those in the page about missions
    std::ifstream page(SOURCE_FOLDER "/docs/missions.md");
    std::stringstream text;
    text << page.rdbuf();
    const std::string all = text.str(), mark = "```n5c\n";
    std::size_t begin = 0;
    // Each find starts behind the mark found before it. Numbers count from 0, so 1 gives the
    // second example, and the page has to hold at least that many.
    for (int i = 0; i <= number; ++i)
        begin = all.find(mark, begin) + mark.size();
    return all.substr(begin, all.find("```", begin) - begin);
}

std::string Get(const std::string& expression) {
    N5cVM& vm = *GameApp::Get()->vm;
    // The value takes the way through a global, which the next call overwrites. It comes back as
    // text, hence comparisons with "1" and "0".
    vm.RunString("answer = " + expression + ";");
    return vm.GetGlobalTable().Member("answer").GetString().CharPtr();
}

} // namespace

// A script brings a raider, who attacks, and then leads the player from one place to the next.
TEST(Mission, IsPlayedInTheGame) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  GameApp& game = *GameApp::Get();
                  Begin(player);
                  game.vm->RunString(ReadExample(1));
                  player.WaitUntil([&] { return game.world->FindObject("Raider") != nullptr; });
                  player.Wait(40);
                  EXPECT_EQ(Get("scenario.findObject('Raider').visible"), "1");
                  EXPECT_NE(Get("scenario.findObject('Raider').ai.count"), "0");
                  player.Photograph("raider.png");
                  game.vm->RunString("scenario.findObject('Raider').kill();");
                  player.WaitUntil([&] { return Get("scenario.mission.tasks[0].state") == "done"; });
                  player.Photograph("raider_gone.png");

                  SetGlobalPhysicsMode(PhysicsMode::Simulator);
                  // Kept to be put back below, since mode and flags are global and not the ship's
                  // own.
                  const std::uint8_t flags = GetGlobalPhysicsFlags();
                  SetGlobalPhysicsFlags(0); // which brake a ship without thrust
                  game.playerShip->SetVelocity({0, 0, 90});
                  game.vm->RunString("scenario.jump('Shards', vector(21000, 0, 0));");
                  player.WaitUntil([&] { return Get("scenario.currentWorld") == "Shards"; }, 60);
                  player.Wait(10);
                  // The ship keeps its speed and flies on during the wait, so it is near the place
                  // it jumped to but not exactly there.
                  EXPECT_LT((game.playerShip->GetPosition() - TVector<double>{21000, 0, 0}).Length(), 500);
                  EXPECT_NEAR(game.playerShip->GetSpeed(), 90, 5); // it comes along
                  SetGlobalPhysicsFlags(flags);
                  SetGlobalPhysicsMode(PhysicsMode::Arcade);
                  player.Photograph("shards.png");
                  // No jump is asked for this time: being at the gate has to be enough to bring
                  // the ship to Terna.
                  game.vm->RunString(
                      "scenario.playerShip.position = scenario.findObject('Shards Gate').position;");
                  player.WaitUntil([&] { return Get("scenario.currentWorld") == "Terna"; }, 60);
                  player.Wait(10);
                  EXPECT_EQ(Get("scenario.closestObject().name"), "Terna Gate");
                  player.Photograph("terna.png");
              }),
              0);
}
