/*
 * Plays one whole docking in the running game. A pilot callback sets the ship before the harbour,
 * works the throttle key, and then waits for each stage by polling the docking, the current
 * interior and the film view. The order matters, since each wait starts from the state that the
 * last one left. Once the ship is outside again, a script jump docks it a second time.
 */
#include "engine/script/vm.h"
#include "interiors/interior.h"
#include "interiors/room.h"
#include "ships/ship_docking.h"
#include "stations/station_kinds.h"
#include "tests/support/pilot.h"
#include "world/interior.h"
#include "world/world.h"

namespace {

Exterior& FindHarbour() {
    // An exterior may have no description, so that is tested before its name. The first match
    // wins, and without one the throw spares the callers a test for null.
    for (Exterior* exterior : AllCollection<Exterior>::Array)
        if (exterior->GetDescription() && exterior->GetDescription()->Name == "Harbour")
            return *exterior;
    throw std::runtime_error("there is no harbour");
}

// On the line into the dock, so far away, looking along it.
void PlaceBefore(ShipTarn& ship, const Exterior& harbour, float distance) {
    // The ship stands out along the harbour's positive Z, so half a turn is put on the harbour's
    // own orientation to make it face the dock.
    const N5mQuaternion turn = N5mQuaternion::FromAngles(0, float(M_PI), 0);
    N5mQuaternion orientation;
    ship.SetOrientation(turn.Multiply(orientation, harbour.GetOrientation()));
    ship.SetPosition(harbour.ToLocation({0, 0, distance}));
    ship.views.Reset();
}

} // namespace

// With the throttle alone: through the lights, into the dock and its rooms, and out again.
TEST(Harbour, IsEnteredAndLeftByHand) {
    const auto fly = [](Player& player) {
        Begin(player);
        GameApp& game = *GameApp::Get();
        ShipTarn& ship = *game.playerShip;
        Exterior& harbour = FindHarbour();
        player.WaitUntil([&] { return harbour.IsLoaded(); });
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = 0.25f; // as if the machine were fast
        PlaceBefore(ship, harbour, 1450);
        player.Wait(5);
        player.Photograph("harbour.png");
        const auto throttle = std::uint32_t(game.actionBindings->FindKeyForAction(Action::Engine_Fwd));
        InjectInput(InputKind::Keyboard, throttle, InputPressed);
        player.WaitUntil([&] { return ship.GetSpeed() > 60; }, 60);
        // The key is let go once the speed has passed 60, so it isn't held down when the docking
        // takes the ship.
        InjectInput(InputKind::Keyboard, throttle, 0);
        player.WaitUntil([&] { return ship.GetDocking().HoldsShip(); }, 100);
        player.Wait(12);
        player.Photograph("landing.png");
        // Read before the wait for the dock, because the check after it compares the two moments:
        // above zero here, exactly zero there.
        const float thrust = ship.GetForwardFraction();
        player.WaitUntil(
            [&] {
                const Interior* inside = game.GetCurrentInterior();
                return ship.GetDocking().IsDocked() && inside && inside->IsRoomActive();
            },
            100);
        EXPECT_TRUE(thrust > 0 && ship.GetForwardFraction() == 0) << "flames fade, and burn in no dock";
        player.Wait(8);
        player.Photograph("hangar.png");
        ASSERT_TRUE(game.GetCurrentInterior());
        game.GetCurrentInterior()->EnterRoomByName("Exit", true, false);
        player.WaitUntil([&] { return ship.views.ShowsFilm(); }, 60);
        player.Wait(6);
        player.Photograph("take_off.png");
        player.WaitUntil([&] { return !ship.GetDocking().HoldsShip(); }, 60);
        EXPECT_TRUE(!ship.views.ShowsFilm() && !game.innerObject);
        player.Wait(5);
        EXPECT_GT(ship.GetSpeed(), 5);
        player.Photograph("outside.png");

        // A script brings him back, and his engines aren't heard in the rooms.
        EXPECT_GT(ship.GetEngine(FwdPlanetary).GetThrustFraction(), 0);
        // From here on the ship is read through game.playerShip. The reference taken at the start
        // need not be the player's ship after a jump.
        game.vm->RunString("scenario.jump('Terna', scenario.playerShip.position, false, 0, 'Harbour');");
        player.WaitUntil([&] { return game.innerObject && game.playerShip->GetDocking().IsDocked(); }, 60);
        EXPECT_EQ(game.playerShip->GetEngine(FwdPlanetary).GetThrustFraction(), 0);
        EXPECT_EQ(game.playerShip->GetGearPosition(), 0);
        player.Wait(5);
        player.Photograph("brought.png");
    };
    EXPECT_EQ(PlayTarn(fly), 0);
}
