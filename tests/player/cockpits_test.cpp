/*
 * Plays the game by script to test the cockpits: buttons, turret, lists, warnings and digits.
 * PlayTarn runs a lambda with a Player, which changes the ship, presses keys, points the mouse and
 * then asks the game's objects or searches the screen for colours. One test writes its own cockpit
 * model and aims at its buttons by calculation; the digits are tested without a running game.
 */
#include "content/make/model_writer.h"
#include "engine/script/vm.h"
#include "game/hud.h"
#include "game/input/input_system.h"
#include "game/menu_commands.h"
#include "player/cabin_digits.h"
#include "ships/cannon.h"
#include "ships/ship_parts.h"
#include "tests/support/pilot.h"
#include "world/ship.h"
#include "world/world.h"

#include <filesystem>
#include <numbers>

namespace {

void ChangeShip(Player& player, const char* type) {
    GameApp& game = *GameApp::Get();
    // The ship is created anew from its record, so references to *game.playerShip, its cabin or
    // its weapons have to be taken after this function, as the tests do.
    game.playerShip->GetShipRecord()->typeRecord = game.world->FindEquipment(type);
    game.RecreatePlayerShip();
    EXPECT_TRUE(game.playerShip->GetCabin()) << "the next picture shows his ship from inside";
    player.WaitUntil([&] { return game.playerShip->IsInScene(); }, 60);
}

// What stands in a row of nodes: signs as their cells, digits as themselves.
std::string Read(const CabinReadings& readings, std::initializer_list<const char*> nodes) {
    // Cells from 24 on are digits and are written without a space, those below are signs and
    // follow a space: cells 26, 29, 24 and 4 read "250 4". The order is that of the nodes asked
    // for, and a node without a cell adds nothing.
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
    // The gun goes into the record before the ship is changed, because the new ship is made from
    // it.
    ShipWeapon& gun = game.playerShip->GetShipRecord()->Weapons.Add();
    gun.PortNumber = 4;
    gun.WeaponName = "Talon";
    ChangeShip(player, "Ship Pelican");
}

// In red, between the window and the buttons.
bool WarnsAboveBoard() {
    const Picture picture = ReadPicture(DevGetDevice());
    int red = 0;
    // Multiplying before dividing keeps the whole-number percentages exact enough: 480 rows are
    // searched from 336 up to 363. More than 50 red pixels are asked for, so a few stray ones
    // don't count as a warning.
    for (UINT y = picture.height * 70 / 100; y < picture.height * 76 / 100; ++y)
        for (UINT x = picture.width * 35 / 100; x < picture.width * 65 / 100; ++x) {
            const DWORD colour = picture.At(x, y);
            red += (colour >> 16 & 255) > 200 && (colour >> 8 & 255) < 130;
        }
    return red > 50;
}

// In the colour of its row, somewhere on the board. Per cent of the screen.
bool ListsChosen(UINT left, UINT right, UINT top) {
    const Picture picture = ReadPicture(DevGetDevice());
    int chosen = 0;
    for (UINT y = picture.height * top / 100; y < picture.height; ++y)
        for (UINT x = picture.width * left / 100; x < picture.width * right / 100; ++x) {
            const DWORD colour = picture.At(x, y);
            // Little red with much green and blue, the colour of a chosen row. Which row it is
            // can't be told from this, only that one is visible within the given columns and below
            // top.
            chosen += (colour >> 16 & 255) < 60 && (colour >> 8 & 255) > 160 && (colour & 255) > 160;
        }
    return chosen > 20;
}
bool ListsChosenTarget() { return ListsChosen(44, 56, 77); }
bool ListsChosenLauncher() { return ListsChosen(72, 79, 92); } // below the guns

} // namespace

// Its cockpit has buttons for the mouse, and whoever sits in its turret aims while the autopilot flies.
TEST(Pelican, IsFlownWithButtonsAndFromItsTurret) {
    const auto fly = [](Player& player) {
        Hands hands(player);
        Begin(player);
        ChangeToPelican(player);
        GameApp& game = *GameApp::Get();
        // A fixed step makes each frame advance the game equally, however long drawing takes.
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
        // Checked before the damage too, so that the red found afterwards must come from it.
        EXPECT_FALSE(WarnsAboveBoard());
        ship.SetSystemDamaged(FirstManoeuvreEngine, true);
        player.Wait();
        EXPECT_TRUE(WarnsAboveBoard()) << "what is broken";
        player.Click(66, 93); // the map, which covers everything
        EXPECT_TRUE(menu.IsOn(HudCommand::OpenMap));
        // The map covers everything, so it has to go before the flight continues; the next key
        // press then takes the mouse away from the buttons for the turret.
        menu.Send(HudCommand::CloseMap);
        hands.Press(Action::AutoMouseMode);

        hands.Press(Action::SelectEnemy);
        hands.Press(Action::AutopilotFlyToObject);
        hands.Press(Action::NextViewTowerMode);
        // Asked for only after the change to the turret's view, which is what puts the player at
        // the gun.
        Ship::Cannon* const turret = ship.GetMannedCannon();
        ASSERT_TRUE(turret);
        const float before = turret->GetTowerAngle();
        hands.MoveMouse(100, 0);
        player.Wait(10);
        player.Photograph("turret.png");
        // The mouse has turned the gun while the autopilot still has its task, so aiming didn't
        // cancel the flight.
        EXPECT_GT(ship.GetAI().GetTaskCount(), 0);
        EXPECT_NE(turret->GetTowerAngle(), before);

        EXPECT_TRUE(ship.IsInside());
        ship.views.BeginFilm();
        EXPECT_FALSE(ship.IsInside()) << "a film shows his ship, not his seat";
        // During a film the change of view must have no effect. Only the same key after EndFilm
        // leads outside, to FromShip.
        hands.Press(Action::NextViewMode);
        player.Photograph("filmed.png");
        ship.views.EndFilm();
        EXPECT_TRUE(ship.IsInside()) << "nobody leaves it during a film";
        hands.Press(Action::NextViewMode);
        EXPECT_EQ(ship.observerType, ShipTarn::FromShip);
    };
    EXPECT_EQ(PlayTarn(fly), 0);
}

// Also whoever has chosen a slow mouse sees all of his targets.
TEST(Pelican, ListsItsTargetsByTheWheel) {
    const auto scroll = [](Player& player) {
        Begin(player);
        ChangeToPelican(player);
        GameApp& game = *GameApp::Get();
        // Twelve ships stand in a line, from 20000 to 20000 + 3000 * 11 = 53000 ahead, to make the
        // list longer than its screen. The nearest, Friend 0, is selected and so has the coloured
        // row.
        game.vm->RunString("for (i = 0; i < 12; i = i + 1) scenario.createShip('Ship Kestrel',"
                           " scenario.currentWorld, 'friend', 1, false,"
                           " scenario.playerShip.position + vector(0, 0, 20000 + 3000 * i), 'Friend ' + i);"
                           "scenario.setSelectedObject(scenario.findObject('Friend 0'));");
        game.playerShip->SetViewMode(ShipTarn::CockpitView);
        // With a tenth of the usual movement the wheel must still turn the list by whole rows.
        game.inputSystem->SetMouseSensitivity(0.1f);
        Hands(player).Press(Action::AutoMouseMode);
        // The pointer has to be over the list before the wheel is turned.
        player.PointAt(60, 95);
        player.Wait(3);
        player.Photograph("list.png");
        EXPECT_TRUE(ListsChosenTarget());
        // One notch is 120, negative for turning down; the cast keeps its bits in the unsigned
        // parameter. After twelve notches, one for each new ship, the coloured row must have left
        // the screen.
        for (int notch = 0; notch < 12; ++notch)
            InjectInput(InputKind::Mouse, 8, static_cast<std::uint32_t>(-120));
        player.Wait(3);
        player.Photograph("end_of_list.png");
        EXPECT_FALSE(ListsChosenTarget()) << "it was one of the first";
    };
    EXPECT_EQ(PlayTarn(scroll), 0);
}

// There is only room for three weapons.
TEST(Pelican, ListsTheChosenLauncher) {
    const auto choose = [](Player& player) {
        Begin(player);
        GameApp& game = *GameApp::Get();
        // Added before the change of ship, like the gun, so that the new ship carries both.
        ShipWeapon& launcher = game.playerShip->GetShipRecord()->Weapons.Add();
        launcher.PortNumber = 3;
        launcher.WeaponName = "Wasp";
        ChangeToPelican(player);
        game.playerShip->SetViewMode(ShipTarn::CockpitView);
        // The names only label photographs and failures. The first round sees the launcher chosen
        // at the start, and ChooseSecondary moves on to the next for the second, whose row must be
        // visible as well.
        for (const char* const name : {"Hornet", "Wasp"}) {
            player.Wait(3);
            player.Photograph(name + std::string(".png"));
            EXPECT_TRUE(ListsChosenLauncher()) << name;
            game.playerShip->triggers.ChooseSecondary(1);
        }
    };
    EXPECT_EQ(PlayTarn(choose), 0);
}

namespace {

// Buttons and screens are meshes that lie on a slope before the pilot.
struct Plate {
    std::string name;
    float x, y, halfWidth, halfHeight; // metres
};

std::vector<Plate> ListPlates() {
    std::vector<Plate> plates{
        {"sistems", -0.42f, -0.18f, 0.1f, 0.07f},   {"main_menu", -0.2f, -0.18f, 0.1f, 0.07f},
        {"skorost", 0, -0.18f, 0.08f, 0.07f},       {"weapon", 0.18f, -0.18f, 0.08f, 0.07f},
        {"kren_tong", 0.36f, -0.18f, 0.07f, 0.07f}, {"tv", -0.35f, 0.2f, 0.08f, 0.08f},
        {"gtv", -0.35f, 0.2f, 0.07f, 0.07f},        {"Cherep", 0.35f, 0.2f, 0.03f, 0.06f}};
    // Fifteen buttons in three rows of five, named from 1: for i = 7 the name is knopka_08, in
    // column 2 and row 1, at x = -0.04 and y = -0.32. The division is one of whole numbers on
    // purpose, as it gives the row.
    for (int i = 0; i < 15; ++i)
        plates.push_back({N5String::Format("knopka_%02d", i + 1).CharPtr(), -0.4f + 0.18f * float(i % 5),
                          -0.285f - 0.035f * float(i / 5), 0.08f, 0.014f});
    return plates;
}

// The higher a point, the farther it is from the pilot: z is 1 at y = -0.3 and 1.25 at y = 0.2.
// Writing the model and aiming the mouse both use this, so they agree on where a plate is.
N5mVector FindOnSlope(float x, float y) { return {x, y, 1 + 0.5f * (y + 0.3f)}; }

void WriteCockpit(const std::string& file) {
    ModelWriter model(ModelWriter::Text);
    model.Open("MDLS", "cockpit", N5mVector(), 2.0f, 0);
    model.Open("GROP", "Panel", N5mVector(), 2.0f, N5mMatrix());
    for (const Plate& plate : ListPlates()) {
        model.Open("OBJI", plate.name, FindOnSlope(plate.x, plate.y), plate.halfWidth * 2, "DEFAULT", 5,
                   ModelColour{255, 255, 255, 255}, ModelColour{255, 255, 255, 255}, 0, 1 | 2 | 16, 4, 6, 4);
        // Corners run from the upper left by way of the upper right and lower right to the lower
        // left; the indices below join them into the triangles 0 2 1 and 0 3 2. Each corner gets
        // its own depth, so the plate itself follows the slope.
        for (const auto& [x, y] : {std::pair{-1, 1}, {1, 1}, {1, -1}, {-1, -1}})
            model.Add(
                FindOnSlope(plate.x + plate.halfWidth * float(x), plate.y + plate.halfHeight * float(y)),
                N5mVector{0, 0, -1}, 0.5f, 0.5f);
        for (const int corner : {0, 2, 1, 0, 3, 2})
            model.Add(static_cast<std::int16_t>(corner));
        model.Close();
    }
    // Closes the group and then the model, which were opened around all of the plates.
    model.Close().Close();
    ASSERT_TRUE(WriteWholeFile(file, model.Finish()));
}

} // namespace

// Every button answers and every screen shows its picture where its own mesh is, also when the group that
// holds them is called as a board would be.
TEST(ButtonCockpit, MayBeMadeOfMeshes) {
    const auto fly = [](Player& player) {
        Hands hands(player);
        Begin(player);
        GameApp& game = *GameApp::Get();
        // Works on a copy, so that the changed setting and the new model leave the original ship's
        // files as they were.
        std::filesystem::copy("Models/Pelican", "Meshes");
        WriteProfileString("Meshes/Pelican.ini", "CABIN", "CabinaModel", "Meshes/cockpit.n5t");
        game.world->FindEquipment("Ship Pelican")->Model = "Meshes/Pelican.ini";
        HudMenu& menu = *game.hudMenu;
        // Only these six buttons are compared with a command; the others need merely accept the
        // press.
        const std::pair<std::string, int> answers[] = {
            {"knopka_02", HudCommand::FirstOrder + 1},    {"knopka_05", HudCommand::FirstCategory},
            {"knopka_10", HudCommand::FirstCategory + 5}, {"knopka_13", HudCommand::OpenPhone},
            {"knopka_14", HudCommand::OpenMap},           {"knopka_15", HudCommand::OpenInfo}};
        // Has to be on the disk before ChangeShip, which makes the ship with the cabin that the
        // setting names.
        WriteCockpit("Meshes/cockpit.n5t");
        ChangeShip(player, "Ship Pelican");
        ShipTarn& ship = *game.playerShip;
        ship.SetViewMode(ShipTarn::CockpitView);
        hands.Press(Action::AutoMouseMode);
        player.Wait(3);
        player.Photograph("meshes.png");
        EXPECT_GT(ship.GetCabin()->FindTop(0.4f, 0.6f), 0.6f) << "no screen covers the window";
        hands.Press(Action::SelectEnemy);
        for (const Plate& plate : ListPlates()) {
            if (!plate.name.starts_with("knopka"))
                continue;
            const N5mVector place = FindOnSlope(plate.x, plate.y);
            // Projects the button to per cent of the screen; 0.577 and 0.433 are half the width
            // and height seen at depth 1. For knopka_08, z is 0.99, which gives about 46.5 across
            // and 87.3 down.
            player.PointAt(50 + 50 * place.x / place.z / 0.577f, 50 - 50 * place.y / place.z / 0.433f);
            EXPECT_TRUE(ship.GetCabin()->Press()) << plate.name;
            ship.GetCabin()->LetGo();
            // Holds for each entry of another name, so the command is really checked only for the
            // button just pressed.
            for (const auto& [name, command] : answers)
                EXPECT_TRUE(name != plate.name || menu.IsOn(command)) << name;
            // Phone, map or information, if just opened, must not lie over the next button.
            for (const int close : {HudCommand::ClosePhone, HudCommand::CloseMap, HudCommand::CloseInfo})
                menu.Send(close);
        }
    };
    EXPECT_EQ(PlayTarn(fly), 0);
}

TEST(CabinDigits, SayHowFastAndWhereTheShipIs) {
    constexpr double degree = std::numbers::pi / 180;
    CabinReadings readings{
        .speed = 250, .hasGround = true, .latitude = -30.5 * degree, .longitude = 200 * degree};
    const auto speed = {"Cifra", "Cifra01", "Cifra02", "Cifra03", "Km/s"};
    EXPECT_EQ(Read(readings, speed), "250 4");
    // From metres to thousands: 12000 reads 12, and the sign changes from cell 4 to cell 5.
    readings.speed = 12000;
    EXPECT_EQ(Read(readings, speed), "12 5");
    const auto height = {"Cifra04", "Cifra05", "Cifra06", "Cifra07", "Km"};
    readings.altitude = 9'999'000;
    EXPECT_EQ(Read(readings, height), "9999 7");
    // Five digits don't fit into four nodes, so the sign goes out together with the digits.
    readings.altitude = 10'000'000;
    EXPECT_EQ(Read(readings, height), "") << "it would be a wrong one";
    EXPECT_EQ(Read(readings, {"ln01", "ln02", "ln03"}), "30");
    EXPECT_EQ(Read(readings, {"ln04", "ln05", "ln06", "ln07", "w"}), "300 2")
        << "30 minutes, 0 seconds, south";
    // A longitude of 200 degrees is beyond 180 and is shown as 360 - 200 = 160 to the west, with
    // sign 3 in place of 0.
    EXPECT_EQ(Read(readings, {"lt01", "lt02", "lt03", "w01"}), "160 3") << "west";
    readings.longitude = 90 * degree;
    EXPECT_EQ(Read(readings, {"lt01", "lt02", "lt03", "w01"}), "90 0") << "east";
    readings.planetaryThrust = 0.5f;
    readings.fuel = 0;
    // Four nodes are asked for and only two cells come back, 10 and 0, both signs because they are
    // below 24.
    EXPECT_EQ(Read(readings, {"Power", "Power L", "Fuel", "Energy"}), " 10 0") << "what is empty isn't shown";
}

// To be looked at: digits, gauges and the radar are parts of the cockpit.
TEST(Mule, ShowsItsFlightInDigits) {
    const auto fly = [](Player& player) {
        Begin(player);
        ChangeShip(player, "Ship Mule");
        ShipTarn& ship = *GameApp::Get()->playerShip;
        ship.SetViewMode(ShipTarn::CockpitView);
        // Flies for a while first, so that the photograph has a speed to show.
        Hands(player).Hold(Action::Engine_Fwd, 20);
        player.Photograph("digits.png");
        EXPECT_TRUE(ship.GetCabin()->ShowsRadar());
        EXPECT_TRUE(ship.GetCabin()->GetCursor());
        EXPECT_NEAR(ship.GetCabin()->FindTop(0, 1), 0.75f, 0.05f) << "arrows stay above it";
    };
    EXPECT_EQ(PlayTarn(fly), 0);
}
