/*
 * Plays the shop of a harbour with clicks and keys, as a player would, and checks the cash, the
 * ship's record, the ship itself and the texts in the menu. Each test starts a game, enters
 * Harbour_Shop and opens the shop by its terminal or directly. A row has to be selected before Buy
 * or Sell can act on it. Some deals ask first and need a second click, which must not follow so
 * fast that it counts as a double click; the tests wait in between.
 */
#include "mission/mission.h"
#include "objects/scenario.h"
#include "people/characters.h"
#include "ships/ship_systems.h"
#include "tests/interiors/harbour.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

#include <algorithm>

namespace {

// Lists are told apart by their command: SelectOwned for what the player has, SelectStock for what
// the shop offers. The shop must be open, as callers use the result without testing it.
N5wListBox* FindList(std::intptr_t command) {
    return FindControl<N5wListBox>(TheGame().interiorMenu->GetSystem(),
                                   [&](N5wListBox& list) { return list.command == command; });
}

// Rows are 3 units high and the middle of the first lies 2.5 below the top: row 0 is clicked at
// 2.5, row 1 at 5.5. The row is counted from the top of what is visible, so the list must not be
// scrolled.
void ClickRow(Player& player, N5wListBox& list, int row) {
    const N5wPoint corner = list.GetScreenPosition();
    player.Click(corner.x + 5, corner.y + 2.5f + 3 * static_cast<float>(row));
}

// This is real time, not the game's; half a second is the usual double click time of Windows.
void WaitOutDoubleClick() { std::this_thread::sleep_for(std::chrono::milliseconds(500)); }

} // namespace

// The terminal on the counter opens the shop. A gun is sold, another one bought; the ship has it at once. Who
// has no money left is mended all the same. An arrow key that is held turns the room, but not behind the
// shop.
TEST(Shop, IsOpenedByItsTerminal) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  GameApp& game = TheGame();
                  auto* const harbour = new Harbour(game);
                  harbour->GoToRoom(2, 1, true);
                  WaitForRoom(player, "Harbour_Shop");
                  // Whatever carries missiles is set to 6, and weapons without any stay at 0.
                  // Later the list must show "Hornet: 6" while there is no money and "Hornet: 8"
                  // once it has been paid for.
                  for (ShipWeapon& weapon : game.playerShip->GetShipRecord()->Weapons)
                      weapon.MissilesLeft = weapon.MissilesLeft > 0 ? 6 : 0;
                  game.playerShip->SetNodeArmourDamage(4, 200); // which leaves the hull whole
                  player.Wait(2);
                  EXPECT_FALSE(game.playerShip->IsSystemWorking(PlanetaryEngines));
                  for (int clicks = 0; clicks < 10 && !game.interiorMenu->IsShown(); ++clicks) {
                      player.Click(66, 48); // which is forgotten when the next picture takes too long
                      player.Wait(5);
                  }
                  player.Wait(3);
                  player.Photograph("shop.png");
                  // The key stays down until it is released near the end of the test. The yaw must
                  // not change while the shop is open and must have changed once it is closed.
                  InjectInput(InputKind::Keyboard, Player::Right, InputPressed);
                  const auto getYaw = [&] { return harbour->GetCurrentRoom()->camera.GetRotation().y; };
                  const float yaw = getYaw();

                  // cash and weapons are references to the live values, so they show each deal at
                  // once and the test can set the money itself; before and count are copies to
                  // compare with.
                  std::uint32_t& cash = game.scenario->GetMission()->characters->GetPlayer().persona.cash;
                  const ShipWeapons& weapons = game.playerShip->GetShipRecord()->Weapons;
                  const std::uint32_t before = cash, count = weapons.Count();
                  N5wSystem* const menu = game.interiorMenu->GetSystem();
                  ClickRow(player, *FindList(ShopWindow::SelectOwned), 0);
                  player.Click(*FindButton(menu, "Sell"));
                  EXPECT_GT(cash, before);
                  EXPECT_EQ(weapons.Count(), count - 1);
                  N5wListBox* const stock = FindList(ShopWindow::SelectStock);
                  ClickRow(player, *stock, 1);
                  const std::string gun = stock->GetSelectedText();
                  player.Click(*FindButton(menu, "Buy"));
                  EXPECT_EQ(weapons.Count(), count);
                  // The same row has to stay selected after the purchase. Five letters are
                  // compared, so the rest of the row may change.
                  EXPECT_EQ(stock->GetSelectedText().substr(0, 5), gun.substr(0, 5)) << "another click";
                  // The record was checked above; this asks the ship itself, which must have the
                  // gun without being loaded again.
                  EXPECT_EQ(game.playerShip->GetWeapons().Count(), static_cast<int>(count));
                  player.Photograph("shop_bought.png");
                  const auto serve = [&] {
                      player.Click(*FindControl<N5wButtonWithText>(menu, [](const N5wButtonWithText& button) {
                          return button.command == ShopWindow::RepairShip;
                      }));
                  };
                  const auto isListed = [](const std::string& text) {
                      N5wListBox& list = *FindList(ShopWindow::SelectOwned);
                      for (int row = 0; row < list.GetCount(); ++row)
                          if (list.GetItem(row)->text == text)
                              return true;
                      return false;
                  };
                  // Without money the engines are repaired, but no missiles are added. The cash is
                  // unsigned, so it must stop at 0 and not wrap round to a huge number.
                  cash = 0;
                  serve();
                  EXPECT_TRUE(game.playerShip->IsSystemWorking(PlanetaryEngines));
                  EXPECT_EQ(cash, 0u);
                  EXPECT_TRUE(isListed("Hornet: 6"));
                  cash = 1000;
                  serve();
                  EXPECT_TRUE(isListed("Hornet: 8"));

                  // Goods that somebody waits for take two clicks: the first asks, and the ice
                  // stays in the list; the second sells it. Without the wait between them the
                  // second would be taken for a double click.
                  game.vm->RunString("scenario.playerShip.cargo.add('Ice', 1);"); // somebody waits for it
                  player.Click(*FindButton(menu, "Mining"));
                  ClickRow(player, *FindList(ShopWindow::SelectOwned), 0);
                  player.Click(*FindButton(menu, "Sell"));
                  EXPECT_TRUE(isListed("Ice")) << "given away without a question";
                  WaitOutDoubleClick();
                  player.Click(*FindButton(menu, "Sell"));
                  EXPECT_FALSE(isListed("Ice"));
                  game.vm->RunString("scenario.playerShip.cargo.add('Ice', 1);");
                  player.Click(*FindButton(menu, "Mining"));
                  ClickRow(player, *FindList(ShopWindow::SelectOwned), 0);
                  // The goods vanish after their row was selected, so Sell meets a selection with
                  // nothing behind it. It must cope and drop the row.
                  game.vm->RunString("scenario.playerShip.cargo.remove('Ice');"); // it has melted
                  player.Click(*FindButton(menu, "Sell"));
                  EXPECT_FALSE(isListed("Ice"));

                  EXPECT_EQ(getYaw(), yaw);
                  player.Click(*FindButton(menu, "Close"));
                  EXPECT_FALSE(game.interiorMenu->IsShown());
                  EXPECT_NE(getYaw(), yaw);
                  InjectInput(InputKind::Keyboard, Player::Right, 0);
                  EXPECT_TRUE(FindButton(menu, "Take off")); // the rooms are listed again
                  game.interiorMenu->Show();
                  // Escape must close the shop without opening the game's own menu with the same
                  // key press.
                  player.Press(Player::Escape);
                  EXPECT_FALSE(game.interiorMenu->IsShown() || game.menu) << "one window at a time";
                  game.interiorMenu->Show();
                  // Changing the room from outside has to close the shop too, or it would stay
                  // open in the bar.
                  harbour->GoToRoom(1, 1, true); // as a script may
                  WaitForRoom(player, "Harbour_Bar");
                  EXPECT_FALSE(game.interiorMenu->IsShown());
              }),
              0);
}

// Another ship is taken for the old one; weapons and goods come along, and it flies.
TEST(Shop, ChangesShips) {
    EXPECT_EQ(PlayTarn([](Player& player) {
                  StartGame(player);
                  GameApp& game = TheGame();
                  auto* const harbour = new Harbour(game);
                  harbour->GoToRoom(2, 1, true);
                  WaitForRoom(player, "Harbour_Shop");
                  // Gives the repair further down something to mend.
                  game.playerShip->SetNodeArmourDamage(4, 200);
                  game.interiorMenu->Show();
                  player.Wait(2);
                  N5wSystem* const menu = game.interiorMenu->GetSystem();
                  player.Click(*FindButton(menu, "Ships"));
                  // Row 1 is a ship the player can't pay for, row 0 one he can. The refusal must
                  // come at the first click, and selecting the other row must take it away.
                  ClickRow(player, *FindList(ShopWindow::SelectStock), 1);
                  player.Click(*FindButton(menu, "Buy"));
                  const auto isRefused = [&] {
                      return FindControl<N5wText>(menu, [](const N5wText& text) {
                                 return text.GetText() == "You can't afford that.";
                             }) != nullptr;
                  };
                  EXPECT_TRUE(isRefused()) << "nobody is asked whether he wants what he can't pay";
                  WaitOutDoubleClick();
                  ClickRow(player, *FindList(ShopWindow::SelectStock), 0);
                  EXPECT_FALSE(isRefused()) << "this one is cheaper than his own";
                  player.Photograph("shop_ships.png");
                  // The second half of a double click must not count as the answer to the question
                  // that the first half raised.
                  player.DoubleClick(*FindButton(menu, "Buy"));
                  EXPECT_EQ(game.playerShip->GetShipRecord()->Model, "Ship Kestrel") << "he is asked first";
                  WaitOutDoubleClick();
                  // Another deal in between withdraws the question. The next Buy therefore asks
                  // again and leaves the Kestrel in place, and the one after it, past the double
                  // click time, changes the ship.
                  player.Click(*FindControl<N5wButtonWithText>(menu, [](const N5wButtonWithText& button) {
                      return button.command == ShopWindow::RepairShip;
                  }));
                  player.Click(*FindButton(menu, "Buy"));
                  EXPECT_EQ(game.playerShip->GetShipRecord()->Model, "Ship Kestrel") << "nobody reads it now";
                  WaitOutDoubleClick();
                  player.Click(*FindButton(menu, "Buy"));
                  EXPECT_EQ(game.playerShip->GetShipRecord()->Model, "Ship Scorpion");
                  player.Click(*FindButton(menu, "Close"));
                  player.Click(*FindButton(menu, "Hangar"));
                  WaitForRoom(player, "Harbour_Hangar");
                  // The room can be entered before the new ship is in the scene, so the picture
                  // waits for it.
                  player.WaitUntil([&] { return game.playerShip->IsInScene(); });
                  player.Wait(3);
                  player.Photograph("hangar_other_ship.png");
                  const auto isInHangar = [&] { return harbour->GetCurrentRoom()->name == "Harbour_Hangar"; };
                  // A click may get lost, so it is repeated up to ten times, but no longer than
                  // the player is in the hangar.
                  for (int clicks = 0; clicks < 10 && isInHangar(); ++clicks) {
                      player.Click(38, 77); // its terminal leads to where the goods are
                      player.Wait(5);
                  }
                  WaitForRoom(player, "Harbour_Shop");
                  EXPECT_FALSE(isInHangar());
                  player.Click(*FindButton(menu, "Take off"));
                  // After taking off there is no current interior, so harbour and its rooms aren't
                  // used from here on.
                  player.WaitUntil([&] { return !game.GetCurrentInterior(); });
                  player.Wait(10);
                  EXPECT_GT(game.playerShip->GetWeapons().Count(), 0);
                  EXPECT_TRUE(game.playerShip->IsInScene());
              }),
              0);
}

// The turret of a Pelican carries nothing but its gun.
TEST(Shop, MendsAGunInAWholeHull) {
    EXPECT_EQ(
        PlayTarn([](Player& player) {
            StartGame(player);
            GameApp& game = TheGame();
            // The last argument of the jump names the ship the player gets, which is how this test
            // comes by a Pelican without buying one.
            game.vm->RunString("scenario.jump('Terna', scenario.findObject('Harbour').position, false, 0,"
                               " 'Harbour', 0, 'Ship Pelican');");
            // The record names the new model before the ship has to be loaded, so both are waited
            // for before the shop is entered.
            player.WaitUntil([&] { return game.playerShip->GetShipRecord()->Model == "Ship Pelican"; }, 60);
            player.WaitUntil([&] { return game.playerShip->IsLoaded(); });
            game.vm->RunString("scenario.enterInteriorRoom('Shop');");
            WaitForRoom(player, "Harbour_Shop");
            // The turret is a node of the ship and the gun a system in its fifth weapon slot,
            // counted from FirstWeaponSlot. Damage is done to the node and must show in the
            // system.
            constexpr int turret = 6, gun = FirstWeaponSlot + 4;
            game.playerShip->SetNodeArmourDamage(turret, 95);
            player.Wait(2);
            EXPECT_FALSE(game.playerShip->IsSystemWorking(gun));
            game.interiorMenu->Show();
            player.Wait(2);
            // The button is found by the beginning of its text, so whatever follows "Repairs" may
            // vary.
            player.Click(*FindControl<N5wButtonWithText>(
                game.interiorMenu->GetSystem(), [](const N5wButtonWithText& button) {
                    return std::string(button.GetText()).starts_with("Repairs");
                }));
            EXPECT_TRUE(game.playerShip->IsSystemWorking(gun));
        }),
        0);
}
