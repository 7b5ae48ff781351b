#include "app/loading_screen.h"
#include "engine/script/vm.h"
#include "objects/artificial_object.h"
#include "player/ship_tarn.h"
#include "tests/games/pilot.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/world.h"

namespace {

const char* GetPlace() {
    const dmLocation* place = Pilot::Game().starSystem->GetDescription();
    return place ? place->Name.CharPtr() : "";
}

StaticObject* Find(const std::string& name) {
    for (StaticObject* object : AllCollection<StaticObject>::Array)
        if (object->GetDescription() && object->GetDescription()->Name == name.c_str())
            return object;
    return nullptr;
}

// Flies into a gate by the ship's own engines, with others beside it.
void FlyThrough(Player& player, const char* name, const std::vector<const char*>& others) {
    player.WaitUntil([] { return !Pilot::Game().loadingScreen->IsRunning(); }); // the last jump is over
    StaticObject* const gate = Find(name);
    ASSERT_TRUE(gate) << name;
    ShipTarn& ship = Pilot::Ship();
    N5mMatrix turn;
    gate->GetOrientation().ToMatrix(turn);
    const N5mVector axis = turn.y;
    const N5mQuaternion ahead = N5mQuaternion().FromMatrix({turn.x, -turn.z, turn.y, {}});
    ship.SetPosition(gate->GetPosition() - Widen(axis * 300));
    ship.SetOrientation(ahead);
    ship.SetVelocity(axis * 100);
    player.Wait(5);
    player.Photograph(std::string(name) + ".png");
    for (std::size_t i = 0; i < others.size(); ++i)
        if (StaticObject* other = Find(others[i]))
            other->SetPosition(ship.GetPosition() - Widen(axis * (300 + 200 * float(i))));
    player.WaitUntil(
        [&] {
            if (Find(name) == gate)
                Pilot::Ship().RequestEngine(FwdPlanetary, true);
            return Find(name) != gate;
        },
        60);
}

// The game stands still while the player sees the tunnel.
void ArriveAt(Player& player, const std::string& place) {
    player.WaitUntil([&] { return GetPlace() == place; }, 60);
    const double arrived = N5aGameTime();
    player.WaitUntil([&] { return N5aGameTime() > arrived + 1; }, 60);
    EXPECT_EQ(GetPlace(), place) << "and stays there";
}

} // namespace

// It goes in a flash, which takes its time.
TEST(Cruisers, JumpWhereMissionsSendThem) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.WaitUntil([] { return Find("Resolute") && Find("Resolute")->GetModelNode(); });
                  const TVector<double> before = Find("Resolute")->GetPosition();
                  GameApp& game = Pilot::Game();
                  game.clock.fixedStepMode = true;
                  game.clock.fixedStep = 0.05f;
                  game.vm->RunString(
                      "var cruiser = scenario.findObject('Resolute');"
                      "cruiser.jump('Terna', cruiser.position + vector(0, 9000, 0), false, true);");
                  player.Wait(20);
                  EXPECT_LT((Find("Resolute")->GetPosition() - before).Length(), 3000) << "not at once";
                  player.WaitUntil([&] {
                      return Find("Resolute") &&
                             std::abs(Find("Resolute")->GetPosition().y - before.y - 9000) < 500;
                  });
              }),
              0);
}

// With his wingman and somebody who hunts him, at any frame rate.
TEST(Gates, LeadToAnotherSunAndBack) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.Wait(40);
                  player.Photograph("start.png");
                  GameApp& game = Pilot::Game();
                  game.vm->RunString(
                      "var friend = scenario.createShip('Ship Kestrel', 'Terna', 'friend', 3, 'Wingman');"
                      "friend.position = scenario.playerShip.position + vector(200, 0, 0);"
                      "scenario.wing({scenario.playerShip, friend}).regroup('line');"
                      "var hunter = scenario.createShip('Ship Scorpion', 'Terna', 'enemy', 1, 'Hunter');"
                      "hunter.position = scenario.playerShip.position + vector(0, 900, 0);"
                      "hunter.godsMode = true; friend.godsMode = true; scenario.playerShip.godsMode = true;"
                      "hunter.ai.setTask('Attack', scenario.playerShip);");
                  player.WaitUntil([] { return Find("Wingman") && Find("Hunter"); });
                  game.clock.fixedStepMode = true;
                  const struct {
                      float frame;
                      const char *gate, *place;
                  } ways[] = {{0.05f, "Ember Gate", "Cinder"},
                              {1 / 60.f, "Alba Gate", "Terna"},
                              {0.005f, "Ember Gate", "Cinder"}};
                  for (const auto& [frame, gate, place] : ways) {
                      SCOPED_TRACE(gate + std::string(" ") + std::to_string(frame));
                      game.clock.fixedStep = frame;
                      FlyThrough(player, gate, {"Wingman", "Hunter"});
                      ArriveAt(player, place);
                      player.Photograph(std::string("behind ") + gate + ".png");
                      EXPECT_TRUE(Find("Wingman"));
                      EXPECT_TRUE(Find("Hunter"));
                  }
              }),
              0);
}
