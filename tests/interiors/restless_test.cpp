/*
 * Plays a random but repeatable visitor in the harbour and checks that he can still leave. Ninety
 * clicks and key presses go to whatever is on the screen, while the error output is captured to
 * find failed scripts. Afterwards the test tidies up in a fixed order: it ends a talk, closes the
 * menu, takes off, waits for the films to end and looks at the steering. Each of these steps
 * allows for the visitor having done it already.
 */
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "people/dialog.h"
#include "tests/interiors/harbour.h"

#include <random>

// Somebody who clicks and presses whatever there is, in every room. In the end he can always leave.
TEST(Rooms, LetARestlessPlayerGo) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player, "Missions/Saves/Deathmatch.n5c");
                  GameApp& game = TheGame();
                  // Both answers are named 'yes', so either choice leads to 'Me.', which offers no
                  // further answers.
                  game.vm->RunString(
                      "with (scenario.addCharacter('Guest')) { model = 'Models/Missile/Missile.n5t'; "
                      "position = vector(0.5, -1.2, 0); location = 'Harbour_Bar'; dialog = { "
                      "'__default' => { 'text' => 'You again?', 'answers' => { { 'name' => 'yes' }, { "
                      "'name' => 'yes' } } }, 'yes' => { 'text' => 'Me.' } }; }");
                  auto* const harbour = new Harbour(game);
                  harbour->GoToRoom(1, 1, true);
                  WaitForRoom(player, "Harbour_Bar");
                  // Capturing starts after the room has loaded, so the check below covers what the
                  // visitor's own actions cause.
                  testing::internal::CaptureStderr();
                  // The fixed seed repeats the same actions in each run. The standard fixes the
                  // numbers of mt19937, and taking the remainder keeps them the same with other
                  // libraries, which a distribution would not.
                  std::mt19937 random(3);
                  const auto pick = [&](int count) {
                      return static_cast<int>(random() % static_cast<unsigned>(count));
                  };
                  constexpr int keys[] = {Player::Space,
                                          Player::Enter,
                                          Player::Up,
                                          Player::Left,
                                          Player::Right,
                                          Player::Down,
                                          2,
                                          3,
                                          4,
                                          15};
                  for (int action = 0; action < 90; ++action) {
                      // True for actions 29, 59 and 89: he is put into one of the rooms 0 to 2,
                      // and the harbour becomes the inner object again in case he had left it.
                      if (action % 30 == 29) // he may have taken the exit
                          harbour->GoToRoom(pick(3), 1, true), game.innerObject = harbour;
                      // Two of three actions are clicks, at 3 to 96 percent of the screen in both
                      // directions. The third is a key from the list.
                      if (pick(3) > 0)
                          player.Click(static_cast<float>(3 + pick(94)), static_cast<float>(3 + pick(94)));
                      else
                          player.Press(keys[pick(static_cast<int>(std::size(keys)))]);
                  }
                  EXPECT_EQ(testing::internal::GetCapturedStderr().find("Error in script"),
                            std::string::npos);
                  N5wSystem* const menu = game.interiorMenu->GetSystem();
                  CharactersEnum& people = *game.scenario->GetMission()->characters;
                  // Key 2 picks the first answer and Space alternates with it. The bound of 50
                  // keeps a talk that does not end from hanging the test.
                  for (int i = 0; i < 50 && people.FindDialog(); ++i)
                      player.Press(i % 2 ? Player::Space : 2);
                  if (game.interiorMenu->IsShown())
                      player.Click(*FindButton(menu, "Close"));
                  // The last action may have been the take-off itself. Then there is no button to
                  // find, and the result of FindButton is dereferenced.
                  if (game.GetCurrentInterior())
                      player.Click(*FindButton(menu, "Take off"));
                  player.WaitUntil([&] { return !game.GetCurrentInterior(); });
                  const ShipTarn& ship = *game.playerShip;
                  player.WaitUntil([&] { return !ship.views.ShowsFilm() && !game.IsCutScene(); }, 60);
                  if (!ship.IsSteeredByMouse()) // the mouse points since one of his keys
                      player.Press(Player::Space);
                  EXPECT_TRUE(ship.IsSteeredByMouse());
              }),
              0);
}
