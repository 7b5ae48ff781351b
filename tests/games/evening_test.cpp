/*
 * Plays one whole evening through the real game by key presses and clicks, from a new game to a
 * harbour's bar, through a quick save and load, and out into space again. Each step waits for the
 * state that the next one needs, so their order can't be changed. Flights run through
 * WaitInFlight, which speeds up the clock, while menus and rooms are awaited with the player's own
 * waits.
 */
#include "engine/script/vm.h"
#include "interiors/interior.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "people/phone.h"
#include "ships/ship_docking.h"
#include "tests/games/pilot.h"
#include "world/location_object.h"
#include "world/selection.h"

namespace {

// Game time passes quickly, without pictures.
void WaitInFlight(Player& player, double seconds, const std::function<bool()>& condition) {
    // The limit is in game time: at 0.1 a step, 20 seconds are about 200 steps, however long they
    // really take.
    const double end = Game().clock.gameTime + seconds;
    while (!condition() && Game().clock.gameTime < end) {
        Game().clock.fixedStepMode = true;
        Game().clock.fixedStep = 0.1f;
        Game().framesToSkip = 1;
        player.Wait();
    }
    // A flight that ran out of time is reported here, but the caller goes on.
    EXPECT_TRUE(condition());
}

void PressTogether(Player& player, int modifier, int action) {
    const ActionBindings& bindings = *Game().actionBindings;
    const auto key = std::uint32_t(bindings.FindKeyForAction(modifier));
    // The modifier goes down first and is held while the action key is pressed, so the game sees
    // both at once; it is released only afterwards.
    InjectInput(InputKind::Keyboard, key, InputPressed);
    player.Wait(2);
    player.Press(bindings.FindKeyForAction(action));
    InjectInput(InputKind::Keyboard, key, 0);
    player.Wait(2);
}

std::string GetRoom() {
    const Interior* const inside = Game().GetCurrentInterior();
    // No interior or no room gives an empty name, so callers can poll this during a flight or a
    // load.
    const InteriorRoom* const room = inside ? inside->GetCurrentRoom() : nullptr;
    return room ? std::string(room->name) : "";
}

} // namespace

// The fight is won, the next mission begins, the harbour is still on the phone: the pilot wants to the bar.
TEST(Evening, EndsInTheBarAndGoesOnFromThere) {
    const Boxes boxes;
    EXPECT_EQ(PlayTarn([](Player& player) {
                  Pilot pilot(player);
                  pilot.StartNewGame();
                  const auto press = [&](int action) {
                      player.Press(Game().actionBindings->FindKeyForAction(action));
                  };
                  const auto click = [&](const char* caption) {
                      player.WaitUntil(
                          [&] { return FindButton(Game().interiorMenu->GetSystem(), caption) != nullptr; });
                      player.Click(*FindButton(Game().interiorMenu->GetSystem(), caption));
                  };
                  player.WaitUntil([] { return MyShip().IsLoaded(); });
                  WaitInFlight(player, 20, [] { return Game().phone->GetLine() == Client::Line::Connected; });
                  Game().vm->RunString("scenario.findObject('Intruder').kill();");
                  player.Wait(5);

                  PressTogether(player, Action::ModifyKey_LAlt, Action::SelectByMouse);
                  // The assertion leaves only this lambda, before the next line would dereference
                  // null.
                  ASSERT_TRUE(GetSelectedWorldObject());
                  EXPECT_EQ(GetSelectedWorldObject()->Name, "Harbour");
                  press(Action::AutopilotFlyInto);
                  WaitInFlight(player, 200, [] { return MyShip().GetDocking().IsDocked(); });
                  click("The Last Airlock");
                  player.WaitUntil([] { return GetRoom() == "Harbour_Bar"; });

                  press(Action::QuickSave);
                  press(Action::QuickLoad);
                  pilot.WaitForGame();
                  player.WaitUntil([] { return GetRoom() == "Harbour_Bar"; });
                  click("Take off");
                  WaitInFlight(player, 60, [] { return !MyShip().GetDocking().HoldsShip(); });
                  // No release follows, so the engine key stays down while the speed is awaited.
                  InjectInput(InputKind::Keyboard,
                              std::uint32_t(Game().actionBindings->FindKeyForAction(Action::Engine_Fwd)),
                              InputPressed);
                  WaitInFlight(player, 20, [] { return MyShip().GetSpeed() > 100; });
                  EXPECT_GT(MyShip().GetOutsideZoom(), 0.01f) << "speed widens the view";
              }),
              0);
    EXPECT_EQ(boxes.said, "");
}
