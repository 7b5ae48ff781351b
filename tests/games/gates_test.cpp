#include "app/loading_screen.h"
#include "objects/artificial_object.h"
#include "tests/games/pilot.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/world.h"

namespace {

const char* GetPlace() {
    const dmLocation* place = Pilot::Game().starSystem->GetDescription();
    return place ? place->Name.CharPtr() : "";
}

// Flies into a gate, straight ahead.
void FlyThrough(Player& player, const char* name) {
    const auto find = [name]() -> StaticObject* {
        for (StaticObject* object : AllCollection<StaticObject>::Array)
            if (object->GetDescription() && object->GetDescription()->Name == name)
                return object;
        return nullptr;
    };
    player.WaitUntil([] { return !Pilot::Game().loadingScreen->IsRunning(); }); // the last jump is over
    StaticObject* const gate = find();
    ASSERT_TRUE(gate) << name;
    N5mVector axis;
    gate->GetOrientation().RotateVector(axis, {0, 1, 0});
    Pilot::Ship().SetPosition(gate->GetPosition() - Widen(axis * 1200));
    player.Wait(30);
    player.Photograph(std::string(name) + ".png");
    for (int step = 0; step < 30 && find() == gate; ++step) {
        Pilot::Ship().SetPosition(gate->GetPosition() - Widen(axis * (1200 - 60 * float(step))));
        player.Wait();
    }
}

// The game stands still while the player sees the tunnel.
void ArriveAt(Player& player, const std::string& place) {
    player.WaitUntil([&] { return GetPlace() == place; }, 60);
    const double arrived = N5aGameTime();
    player.WaitUntil([&] { return N5aGameTime() > arrived + 1; }, 60);
    EXPECT_EQ(GetPlace(), place) << "and stays there";
}

} // namespace

TEST(Gates, LeadToAnotherSunAndBack) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.Wait(40);
                  player.Photograph("start.png");
                  FlyThrough(player, "Ember Gate");
                  ArriveAt(player, "Cinder");
                  player.Photograph("other side.png");
                  FlyThrough(player, "Alba Gate");
                  ArriveAt(player, "Terna");
              }),
              0);
}
