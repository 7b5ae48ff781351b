#include "game/hud.h"
#include "game/menu_commands.h"
#include "player/cabin_digits.h"
#include "ships/cannon.h"
#include "ships/ship_parts.h"
#include "tests/support/pilot.h"
#include "world/ship.h"
#include "world/world.h"

#include <numbers>

namespace {

void ChangeShip(Player& player, const char* type) {
    GameApp& game = *GameApp::Get();
    game.playerShip->GetShipRecord()->typeRecord = game.world->FindEquipment(type);
    game.RecreatePlayerShip();
    player.WaitUntil([&] { return game.playerShip->IsInScene() && game.playerShip->GetCabin(); }, 60);
}

// What stands in a row of nodes: signs as their cells, digits as themselves.
std::string Read(const CabinReadings& readings, std::initializer_list<const char*> nodes) {
    constexpr int zero = 24;
    std::string text;
    for (const char* node : nodes)
        for (const CabinCell& cell : FindCells(readings))
            if (std::string_view(cell.node) == node)
                text +=
                    cell.cell >= zero ? std::to_string(cell.cell - zero) : " " + std::to_string(cell.cell);
    return text;
}

// With a gun in its turret.
void ChangeToPelican(Player& player) {
    GameApp& game = *GameApp::Get();
    ShipWeapon& gun = game.playerShip->GetShipRecord()->Weapons.Add();
    gun.PortNumber = 4;
    gun.WeaponName = "Talon";
    ChangeShip(player, "Ship Pelican");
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
        HudMenu& menu = *game.hudMenu;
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

        EXPECT_TRUE(ship.IsInside());
        ship.views.BeginFilm();
        EXPECT_FALSE(ship.IsInside()) << "a film shows his ship, not his seat";
        hands.Press(Action::NextViewMode);
        player.Photograph("filmed.png");
        ship.views.EndFilm();
        EXPECT_TRUE(ship.IsInside()) << "nobody leaves it during a film";
        hands.Press(Action::NextViewMode);
        EXPECT_EQ(ship.observerType, ShipTarn::FromShip);
    };
    EXPECT_EQ(PlayTarn(fly), 0);
}

TEST(CabinDigits, SayHowFastAndWhereTheShipIs) {
    constexpr double degree = std::numbers::pi / 180;
    CabinReadings readings{
        .speed = 250, .hasGround = true, .latitude = -30.5 * degree, .longitude = 200 * degree};
    const auto speed = {"Cifra", "Cifra01", "Cifra02", "Cifra03", "Km/s"};
    EXPECT_EQ(Read(readings, speed), "250 4");
    readings.speed = 12000;
    EXPECT_EQ(Read(readings, speed), "12 5");
    EXPECT_EQ(Read(readings, {"ln01", "ln02", "ln03"}), "30");
    EXPECT_EQ(Read(readings, {"ln04", "ln05", "ln06", "ln07", "w"}), "300 2")
        << "30 minutes, 0 seconds, south";
    EXPECT_EQ(Read(readings, {"lt01", "lt02", "lt03", "w01"}), "160 3") << "west";
    readings.longitude = 90 * degree;
    EXPECT_EQ(Read(readings, {"lt01", "lt02", "lt03", "w01"}), "90 0") << "east";
    readings.planetaryThrust = 0.5f;
    readings.fuel = 0;
    EXPECT_EQ(Read(readings, {"Power", "Power L", "Fuel", "Energy"}), " 10 0") << "what is empty isn't shown";
}

// To be looked at: digits, gauges and the radar are parts of the cockpit.
TEST(Mule, ShowsItsFlightInDigits) {
    const auto fly = [](Player& player) {
        Begin(player);
        ChangeShip(player, "Ship Mule");
        ShipTarn& ship = *GameApp::Get()->playerShip;
        ship.SetViewMode(ShipTarn::CockpitView);
        Hands(player).Hold(Action::Engine_Fwd, 20);
        player.Photograph("digits.png");
        EXPECT_TRUE(ship.GetCabin()->ShowsRadar());
        EXPECT_TRUE(ship.GetCabin()->GetCursor());
    };
    EXPECT_EQ(PlayTarn(fly), 0);
}
