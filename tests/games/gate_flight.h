#pragma once

#include "app/loading_screen.h"
#include "objects/artificial_object.h"
#include "objects/location.h"
#include "tests/games/pilot.h"
#include "world/location.h"

#include <cmath>
#include <vector>

// Flights through gates, by the ship's own engines.

inline const char* GetPlace() {
    const dmLocation* place = Pilot::Game().starSystem->GetDescription();
    return place ? place->Name.CharPtr() : "";
}

inline LiveObject* Find(const std::string& name) {
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (object->GetDescription() && object->GetDescription()->Name == name.c_str())
            return object;
    return nullptr;
}

// Twenty pictures a second are enough, however many frames there are.
inline void Blink() {
    GameApp& game = Pilot::Game();
    const long frames = game.clock.fixedStepMode ? std::lround(0.05f / game.clock.fixedStep) : 1;
    if (frames > 1 && game.clock.ticks % std::uint32_t(frames) != 0)
        game.framesToSkip = 1;
}

// Flies into a gate by the ship's own engines, with others beside it.
inline void FlyThrough(Player& player, const char* name, const std::vector<const char*>& others) {
    player.WaitUntil([] { return !Pilot::Game().loadingScreen->IsRunning(); }); // the last jump is over
    LiveObject* const gate = Find(name);
    ASSERT_TRUE(gate) << name;
    ShipTarn& ship = Pilot::Ship();
    N5mMatrix turn;
    gate->GetOrientation().ToMatrix(turn);
    const N5mVector axis = turn.y;
    const N5mQuaternion ahead = N5mQuaternion().FromMatrix({turn.x, -turn.z, turn.y, {}});
    ship.SetPosition(gate->GetPosition() - Widen(axis * 300));
    ship.SetOrientation(ahead);
    ship.SetVelocity(axis * 100);
    for (std::size_t i = 0; i < others.size(); ++i)
        if (LiveObject* other = Find(others[i]))
            other->SetPosition(ship.GetPosition() - Widen(axis * (300 + 200 * float(i))));
    player.Wait(5);
    player.Photograph(std::string(name) + ".png");
    player.WaitUntil(
        [&] {
            Blink();
            if (Find(name) == gate)
                Pilot::Ship().RequestEngine(FwdPlanetary, true);
            return Find(name) != gate;
        },
        60);
}

// The game stands still while the player sees the tunnel.
inline void ArriveAt(Player& player, const std::string& place) {
    player.WaitUntil([&] { return GetPlace() == place; }, 60);
    const double arrived = N5aGameTime();
    player.WaitUntil(
        [&] {
            Blink();
            return N5aGameTime() > arrived + 1;
        },
        60);
    EXPECT_EQ(GetPlace(), place) << "and stays there";
}
