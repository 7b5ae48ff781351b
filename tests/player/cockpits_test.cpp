#include "hudmenus/hud.h"
#include "hudmenus/menu_commands.h"
#include "ships/cannon.h"
#include "ships/ship_parts.h"
#include "tests/support/pilot.h"
#include "world/ship.h"
#include "world/world.h"

namespace {

// With a gun in its turret.
void ChangeToPelican(Player& player) {
    GameApp& game = *GameApp::Get();
    dmShip& record = *game.playerShip->GetShipRecord();
    record.typeRecord = game.world->FindEquipment("Ship Pelican");
    ShipWeapon& gun = record.Weapons.Add();
    gun.PortNumber = 4;
    gun.WeaponName = "Talon";
    game.RecreatePlayerShip();
    player.WaitUntil([&] { return game.playerShip->IsInScene() && game.playerShip->GetCabin(); }, 60);
}

} // namespace

// Its cockpit has buttons for the mouse, and whoever sits in its turret aims while the autopilot flies.
TEST(Pelican, IsFlownWithButtonsAndFromItsTurret) {
    const auto fly = [](Player& player) {
        Hands hands(player);
        Begin(player);
        ChangeToPelican(player);
        GameApp& game = *GameApp::Get();
        game.clock.fixedStepMode = true;
        game.clock.fixedStep = 0.05f;
        ShipTarn& ship = *game.playerShip;
        HudMenu& menu = *game.hud->menu;
        ship.SetViewMode(ShipTarn::CockpitView);
        hands.Press(Action::AutoMouseMode);
        player.Wait(3);
        player.Click(25, 79);
        EXPECT_TRUE(menu.IsOn(HudCommand::FirstCategory)) << "friendly ships";
        EXPECT_FALSE(menu.GetTargets().empty());
        player.Photograph("buttons.png");
        player.Click(66, 93); // the map, which covers everything
        EXPECT_TRUE(menu.IsOn(HudCommand::OpenMap));
        menu.Send(HudCommand::CloseMap);
        hands.Press(Action::AutoMouseMode);

        hands.Press(Action::SelectEnemy);
        hands.Press(Action::AutopilotFlyToObject);
        hands.Press(Action::NextViewTowerMode);
        Ship::Cannon* const turret = ship.GetMannedCannon();
        ASSERT_TRUE(turret);
        const float before = turret->GetTowerAngle();
        hands.MoveMouse(100, 0);
        player.Wait(10);
        player.Photograph("turret.png");
        EXPECT_GT(ship.GetAI().GetTaskCount(), 0);
        EXPECT_NE(turret->GetTowerAngle(), before);
        hands.Press(Action::NextViewMode);
        EXPECT_EQ(ship.observerType, ShipTarn::FromShip);
    };
    EXPECT_EQ(PlayTarn(fly), 0);
}
