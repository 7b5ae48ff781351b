/*
 * Starts a new game and waits until some DiscreteAttack has the player's ship as its target, then
 * until that ship has taken damage. The two helpers read the game's state afresh at each call, so
 * they serve both as conditions to wait for and as checks.
 */
#include "ai/discrete_attack.h"
#include "tests/games/pilot.h"
#include "world/ship.h"

namespace {

const DiscreteAttack* FindAttackOnPlayer() {
    for (const DiscreteAttack* attack : AllCollection<DiscreteAttack>::Array)
        if (attack->GetTarget() == Pilot::Game().playerShip)
            return attack;
    return nullptr;
}

float GetDamage(const Ship& ship) {
    float taken = 0;
    for (const auto& node : ship.GetShipRecord()->DamageNodes)
        taken += node.EnergyArmour + node.Armour;
    return taken;
}

} // namespace

// In the first mission somebody attacks: the seat hears of it, and it hurts.
TEST(FirstMission, TheIntruderAttacks) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  Pilot::Game().clock.fixedStepMode = true;
                  const auto waitFor = [&](auto condition) {
                      player.WaitUntil(
                          [&] {
                              Pilot::Game().framesToSkip = 1; // nobody looks
                              return condition();
                          },
                          120);
                  };
                  waitFor([] { return FindAttackOnPlayer() != nullptr; });
                  // Searched again, since nothing is kept from the wait; a null ends the lambda
                  // here, before the next line dereferences it.
                  ASSERT_TRUE(FindAttackOnPlayer());
                  EXPECT_TRUE(Pilot::Ship().warnings.IsAttacker(FindAttackOnPlayer()->GetShip()));
                  waitFor([] { return GetDamage(Pilot::Ship()) > 0; });
                  player.Wait(2);
                  player.Photograph("hit.png");
              }),
              0);
}
