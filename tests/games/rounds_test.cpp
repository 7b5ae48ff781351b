/*
 * Plays several games within one run of the program and checks what passes from one to the next.
 * Each test drives the menu or the keys through a Pilot inside PlayTarn, whose result must be 0.
 * The checks on global arrays and on the game's pointers come only after a wait for the menu or
 * for the next game, because a request takes effect in later frames.
 */
#include "engine/script/vm.h"
#include "tests/games/pilot.h"

// Nothing of a game is left when it is over.
TEST(Games, BeginAndEndAgainAndAgain) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  for (int round = 0; round < 4; ++round) {
                      pilot.StartNewGame();
                      player.Wait(3);
                      // Without this the zeros below would prove nothing, as they would also hold
                      // for a game that had never filled the array.
                      EXPECT_GT(AllCollection<LiveObject>::Array.Count(), 1u);
                      pilot.Game().RequestReturnToMainMenu();
                      player.WaitUntil([&] { return pilot.Game().menu != nullptr; });
                      EXPECT_EQ(AllCollection<LiveObject>::Array.Count(), 0u);
                      EXPECT_EQ(Collidable::CollidableArray.Count(), 0u);
                      EXPECT_FALSE(pilot.Game().playerShip || pilot.Game().starSystem || pilot.Game().world);
                      EXPECT_TRUE(pilot.Game().vm->PostedEvents().empty());
                  }
              }),
              0);
}

// The menu is opened in the moment in which a saved game is called for.
TEST(Games, EndBeforeTheNextOneBegins) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.Wait(5);
                  pilot.Game().SaveGame({.name = "QuickSave", .quick = true});
                  // No frame is waited for between the two presses, so the load and the menu are
                  // asked for together.
                  for (const int action : {Action::QuickLoad, Action::MainMenu})
                      InjectInput(InputKind::Keyboard,
                                  std::uint32_t(pilot.Game().actionBindings->FindKeyForAction(action)),
                                  InputPressed);
                  player.Wait(3);
                  pilot.WaitForGame();
                  // Two player ships here would mean that the old game was still alive beside the
                  // loaded one.
                  int seats = 0;
                  for (LiveObject* object : AllCollection<LiveObject>::Array)
                      seats += dynamic_cast<ShipTarn*>(object) != nullptr;
                  EXPECT_EQ(seats, 1);
              }),
              0);
}

// He was told of the key. He may press it in the menu that he opens, or in the one that comes by itself.
TEST(Games, AreLoadedFromTheMenuByWhoeverHasLostHisShip) {
    EXPECT_EQ(PlayTarn([&](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  player.Wait(5);
                  Game().SaveGame({.name = "QuickSave", .quick = true});
                  // The second turn loses the ship of the game that the first turn loaded, so both
                  // rest on the one quick save above.
                  for (const bool isOver : {false, true}) {
                      MyShip().Explode();
                      player.Wait(5);
                      if (isOver)
                          Game().RequestReturnToMainMenu();
                      else
                          player.Press(Player::Escape);
                      player.WaitUntil([] { return Game().menu != nullptr; });
                      player.Press(Game().actionBindings->FindKeyForAction(Action::QuickLoad));
                      // This also waits for the menu to be gone, so the lost ship's game cannot
                      // pass for the loaded one while the menu is still up.
                      pilot.WaitForGame();
                      EXPECT_FALSE(MyShip().IsLost()) << isOver;
                  }
              }),
              0);
}
