/*
 * Flies the game by injected mouse and key input and checks what the pilot gets back: turning,
 * speed, a target, spent weapon energy, views, and the lamps and pages about damage. The settings
 * are written first, then PlayTarn runs the callback, whose steps all share one ship. The damage
 * comes last, because the earlier steps need working engines and guns.
 */
#include "objects/scenario.h"
#include "player/ship_lamps.h"
#include "tests/support/pilot.h"
#include "world/selection.h"

#include <algorithm>
#include <string>

// With mouse and keys only.
TEST(FirstFlight, IsFlownByHand) {
    LayOutGame();
    WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", "ScreenWidth", "800");
    WriteProfileString("game/Profiles/Pilot/Settings.ini", "Video", "ScreenHeight", "600");
    WriteProfileString("game/Profiles/Pilot/Settings.ini", "Input", "PrimaryInput",
                       "1"); // there is no joystick
    const auto fly = [](Player& player) {
        Hands hands(player);
        Begin(player);
        GameApp::Get()->clock.fixedStepMode = true; // on a slow machine he would be shot down meanwhile
        GameApp::Get()->clock.fixedStep = 1.0f / 30;
        ShipTarn& ship = *GameApp::Get()->playerShip;

        hands.MoveMouse(100, 0);
        EXPECT_GT(ship.GetSteeringInput().x, 0) << "it turns in the same frame";
        player.Photograph("turning.png");
        // The same way back, which cancels the first move before the throttle is tried.
        hands.MoveMouse(-100, 0);
        hands.Hold(Action::Engine_Fwd, 30);
        EXPECT_GT(ship.GetSpeed(), 5);

        hands.Press(Action::SelectEnemy);
        EXPECT_TRUE(GetSelectedWorldObject());
        // Press and release are two separate inputs, so the key is still down when the picture is
        // taken.
        InjectInput(InputKind::Keyboard,
                    std::uint32_t(GameApp::Get()->actionBindings->FindKeyForAction(Action::HUDHelp)),
                    InputPressed);
        player.Wait(3);
        player.Photograph("help.png");
        InjectInput(InputKind::Keyboard,
                    std::uint32_t(GameApp::Get()->actionBindings->FindKeyForAction(Action::HUDHelp)), 0);

        // Compared with its own value after the shots, so it doesn't matter how full the weapons
        // were.
        const float energy = ship.GetWeaponEnergyRatio();
        hands.HoldButton(15);
        EXPECT_LT(ship.GetWeaponEnergyRatio(), energy) << "the guns fire";

        // The names only label the pictures. The view that is checked is the last one, which the
        // fourth press must reach.
        for (const char* view : {"horizon", "orbit", "cockpit", "chase"}) {
            hands.Press(Action::NextViewMode);
            player.Wait(10);
            player.Photograph(std::string(view) + ".png");
        }
        EXPECT_EQ(ship.behaviour, Views::Chase);

        ship.SetNodeEnergyDamage(2, 50);
        ship.SetNodeArmourDamage(2, 12);
        player.Wait(20);
        player.Photograph("smoke.png");
        const auto lamps = FindLitLamps(ship);
        EXPECT_TRUE(std::ranges::any_of(lamps, [](const ShipLamp& lamp) {
            return lamp.text.starts_with("DAMAGED");
        })) << "a wing smokes, and nobody says why";

        // Each break is told with what it means, and a launcher says why nothing leaves it.
        const Weapon* launcher = nullptr;
        // Without a break the last secondary weapon wins. If there is none, the pointer stays null
        // and the assertion stops the test before it is used.
        for (int i = 0; i < ship.GetWeapons().Count(); ++i)
            if (ship.GetWeapons()[i].kind == Weapon::Secondary)
                launcher = &ship.GetWeapons()[i];
        ASSERT_TRUE(launcher);
        // The plus signs make plain ints, so that the list has one type with the computed slot
        // number. Five things break here, but the lamp below counts four, three by name and "1
        // more": the launcher has a lamp of its own.
        for (const int system : {+FuelSystem, +EnergySystem, +LifeSystem, +ShassiSystem,
                                 FirstWeaponSlot + launcher->GetSlot()->PortNumber})
            ship.SetSystemDamaged(system, true);
        std::string told;
        for (const auto& page : GameApp::Get()->scenario->pager.GetHistory())
            told += page + "\n";
        for (const char* suffers : {"no booster", "guns load slowly", "it can't fire the Hornet"})
            EXPECT_NE(told.find(suffers), told.npos) << suffers;
        // The trigger is held while the lamps are read, and let go before the checks.
        ship.triggers.Hold(Weapon::Secondary, true);
        std::string lit;
        for (const ShipLamp& lamp : FindLitLamps(ship))
            lit += lamp.text + "\n";
        ship.triggers.Hold(Weapon::Secondary, false);
        EXPECT_NE(lit.find("BROKEN: Energy, Fuel system, Landing gear and 1 more"), lit.npos) << lit;
        EXPECT_NE(lit.find("CAN'T LAUNCH: BROKEN"), lit.npos) << lit;
    };
    EXPECT_EQ(PlayTarn(fly, {.again = true}), 0);
}
