/*
 * Walks through a whole visit to the harbour: docking, hangar, bar, shop and take-off. On the way
 * it tries what the player can do in a room, which is to look around with mouse and keys, pause,
 * open the menu, and use the services of the ship. Several checks are about keys that arrive while
 * something else has the controls. They depend on the order of the presses, as each one starts
 * from the state the last one left.
 */
#include "engine/sound/sound_buffer.h"
#include "engine/sound/sound_system.h"
#include "game/hud.h"
#include "game/input/action_bindings.h"
#include "tests/interiors/harbour.h"

// In by the hangar, a look around, a drink, and out again.
TEST(Rooms, AreEnteredSeenAndLeft) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  GameApp& game = TheGame();
                  auto* const harbour = new Harbour(game);
                  player.Wait(10);
                  player.Photograph("docked.png");
                  harbour->GoToRoom(0, 1, true);
                  WaitForRoom(player, "Harbour_Hangar");
                  player.Photograph("hangar.png");

                  // The right button turns the eye.
                  const N5mVector before = harbour->GetCurrentRoom()->GetLookDirection();
                  player.PointAt(40, 60);
                  // Press, movement and release are given separate moments, so the room sees the
                  // button held while the mouse moves.
                  InjectInput(InputKind::Mouse, 13, InputPressed);
                  player.Wait(2);
                  InjectInput(InputKind::Mouse, 0, 200);
                  player.Wait(2);
                  InjectInput(InputKind::Mouse, 13, 0);
                  player.Wait(2);
                  // A product of 0.98 between directions of length one is an angle of about 11
                  // degrees, so the view must have turned further than that.
                  EXPECT_LT(harbour->GetCurrentRoom()->GetLookDirection().DotWith(before), 0.98f);

                  // It stands still when the key that turned it was let go in the menu.
                  const auto look = [&] { return harbour->GetCurrentRoom()->GetLookDirection(); };
                  const N5mVector start = look();
                  // The key is pressed in the room and let go in the menu, so the room doesn't see
                  // the release itself.
                  InjectInput(InputKind::Keyboard, Player::Left, InputPressed);
                  player.WaitUntil([&] { return look().DotWith(start) < 0.999f; });
                  player.Press(Player::Escape);
                  EXPECT_TRUE(game.menu);
                  InjectInput(InputKind::Keyboard, Player::Left, 0);
                  player.Wait(2);
                  player.Press(Player::Escape);
                  const N5mVector end = look();
                  player.Wait(5);
                  // Allows for about a quarter of a degree, which is rounding and not a turn.
                  EXPECT_GT(look().DotWith(end), 0.99999f);

                  // Whoever was paused is silent after a look at the menu, too.
                  N5sSoundBuffer voice({"Sound/Barkeeper/Dialog1.wav", SOUND_SPEECH, 0});
                  voice.Play(true);
                  const int pause = game.actionBindings->FindKeyForAction(Action::Pause);
                  // The first key pauses, the second opens the menu and the third closes it.
                  // Closing must not lift the pause, so the voice stays silent until the pause key
                  // is pressed again.
                  for (const int key : {pause, int{Player::Escape}, int{Player::Escape}}) {
                      player.Press(key);
                      EXPECT_FALSE(voice.IsPlaying());
                  }
                  EXPECT_FALSE(game.menu);
                  player.Press(pause);
                  EXPECT_TRUE(voice.IsPlaying());

                  const int view = game.playerShip->viewMode;
                  player.Press(game.actionBindings->FindKeyForAction(Action::NextViewMode));
                  EXPECT_EQ(game.playerShip->viewMode, view) << "he doesn't see it";

                  N5wSystem* const menu = game.interiorMenu->GetSystem();
                  // The buttons are found by the beginning of their captions. The first letter
                  // names the picture, as in hangar_M.png for the map.
                  for (const char* service : {"Map", "Tasks"}) { // of the ship's own menu
                      player.Click(*FindControl<N5wButtonWithText>(menu, [&](N5wButtonWithText& button) {
                          return button.GetText().starts_with(service);
                      }));
                      EXPECT_TRUE(game.hudMenu->IsMenuActive()) << service;
                      player.Wait(3);
                      player.Photograph(std::string("hangar_") + service[0] + ".png");
                      player.Press(Player::Escape);
                      // One Escape closes the service and must not open the game's menu behind it.
                      EXPECT_FALSE(game.hudMenu->IsMenuActive() || game.menu) << service;
                  }
                  // The buttons bear the names of the places, which differ from the names the
                  // rooms have in the game.
                  for (const auto& [caption, room] :
                       {std::pair{"The Last Airlock", "Harbour_Bar"}, {"Second Hand", "Harbour_Shop"}}) {
                      player.Click(*FindButton(menu, caption));
                      WaitForRoom(player, room);
                      player.Photograph(std::string(room) + ".png");
                  }
                  player.Click(*FindButton(menu, "Take off"));
                  player.WaitUntil([&] { return !game.GetCurrentInterior(); });
                  player.Wait(10);
                  player.Photograph("outside.png");
                  // The harbour still exists after the take-off, but no room of it is current any
                  // more.
                  EXPECT_FALSE(harbour->GetCurrentRoom());
                  EXPECT_FALSE(FindControl<N5wWindow>(menu, [](N5wWindow& window) {
                      return window.GetName() == "InfoTexture";
                  })) << "the picture of what was pointed at goes with the harbour";
                  EXPECT_EQ(game.SelectActiveGuiSystem(), nullptr); // the ship has the controls
              }),
              0);
}
