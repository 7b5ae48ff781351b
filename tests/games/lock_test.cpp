/*
 * Checks that a guided launcher keeps its full lock on an attacker through the phase of the
 * warning in which attackers are hidden.
 */
#include "objects/physics/body_frame.h"
#include "tests/games/gate_flight.h"
#include "weaponry/weapon.h"
#include "world/selection.h"

// His mark blinks with the warning's tone, but he is there all the time.
TEST(Missiles, KeepTheirLockOnWhoeverAttacksThePlayer) {
    PlayTarn([](Player& player) {
        Pilot pilot(player);
        pilot.StartNewGame();
        ShipTarn& ship = MyShip();
        LiveObject* const intruder = Find("Intruder");
        ASSERT_TRUE(intruder);
        SelectWorldObject(intruder->GetDescription());
        const auto attack = [&] { // from straight ahead
            intruder->SetPosition(ship.GetPosition() +
                                  Widen(ToWorld(ship.GetOrientation(), N5mVector{0, 0, 800})));
            ship.warnings.AddAttacker(*intruder);
            ship.warnings.OnAimedAt();
        };
        const auto isLocked = [&] {
            const Weapon* const launcher = ship.triggers.GetGuidedLauncher();
            return launcher && launcher->GetLockProgress() >= 1;
        };
        // The comma renews the attack at each evaluation, and only what follows it decides. Seeing
        // the attacker shown and locked first makes the next wait end on a real change to hidden,
        // with the lock already complete.
        player.WaitUntil([&] { return attack(), isLocked() && !ship.warnings.HidesAttackers(); });
        player.WaitUntil([&] { return attack(), ship.warnings.HidesAttackers(); });
        attack();
        player.Wait();
        EXPECT_TRUE(isLocked());
    });
}
