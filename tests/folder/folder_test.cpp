/*
 * Plays a whole game on foreign content and checks it through the ship, the scripts and the
 * colours on the screen. The folder is laid out first, then one session runs the steps in a fixed
 * order, each starting from where the last left the game: the mission ends inside the shop where
 * the purchase is made, and its reward is part of the cash counted there. Run and Ask drive and
 * question the game by script, Hover places the ship for a photograph, and LookAhead reduces the
 * view to one mean colour.
 */
#include "app/loading_screen.h"
#include "engine/script/vm.h"
#include "interiors/interior_menu.h"
#include "interiors/room.h"
#include "tests/folder/lay_over.h"
#include "tests/folder/models.h"
#include "tests/folder/pictures.h"
#include "tests/games/pilot.h"
#include "tests/hudmenus/other_layout.h"

// A folder of content by somebody who has never seen ours: a planet and its moon, a ship with its cockpit, a
// port with a shop, and a mission.

namespace {

constexpr double Radius = 900000, DegreesToRadians = 0.017453292519943295; // metres

// What is heard in the seat: a tenth of a second, which goes round.
void RecordHum(const std::string& path) {
    // One byte a sample, so 800 of them last a tenth of a second.
    constexpr std::uint32_t rate = 8000, length = 800;
    std::string file;
    // Lowest byte first, as WAV wants it: 8000, which is 0x1F40, becomes 40 1F 00 00.
    const auto write = [&file](std::uint32_t value, int bytes) {
        for (int i = 0; i < bytes; ++i)
            file += char(value >> 8 * i);
    };
    file += "RIFF";
    // What follows this number: 4 bytes of WAVE, 24 of the format chunk and 8 of the data header,
    // then the samples.
    write(36 + length, 4);
    file += "WAVEfmt ";
    for (const auto& [value, bytes] :
         {std::pair{16u, 4}, {1u, 2}, {1u, 2}, {rate, 4}, {rate, 4}, {1u, 2}, {8u, 2}})
        write(value, bytes);
    file += "data";
    write(length, 4);
    // A square wave of 80 samples, 100 Hz. Ten whole waves fit the length, so the end joins the
    // start without a click. 8-bit sound rests at 128, and the two levels lie 8 to either side.
    for (std::uint32_t i = 0; i < length; ++i)
        file += char(i % 80 < 40 ? 120 : 136);
    WriteWholeFile(path, file);
}

// The order matters: LayOver replaces files of the same name, so what is painted and built here
// comes after it. BuildModels makes no folders, so they must be there by then.
void LayOutFolder() {
    LayOutOtherWindows();
    LayOver(TEST_DATA "/content");
    PaintFolder("game");
    BuildModels("game");
    RecordHum("game/Lantern/Heron/ambient_00.wav");
}

// Metres from the centre, with the y axis through the poles. The height counts from the sphere,
// not from the ground under the place.
TVector<double> Above(const Place& place, double height) {
    const double latitude = place.latitude * DegreesToRadians, longitude = place.longitude * DegreesToRadians;
    return TVector<double>(std::cos(latitude) * std::cos(longitude), std::sin(latitude),
                           std::cos(latitude) * std::sin(longitude)) *
           (Radius + height);
}

// Looks north, and as far down as he likes.
void Hover(Player& player, const TVector<double>& place, float down) {
    N5mVector up, east, north;
    N5mVector::Normalize(up, place.ToFloat());
    // At a pole up is parallel to the y axis and this product vanishes, so the place must lie off
    // the poles.
    up.Cross(east, {0, 1, 0});
    N5mVector::Normalize(east, east);
    east.Cross(north, up);
    N5mMatrix view;
    // Down is in radians: 0 looks at the horizon, and 1.5 almost straight down, short of the right
    // angle where the view would be parallel to up.
    N5mMatrix::LookAt(view, {}, north * std::cos(down) - up * std::sin(down), up);
    N5mQuaternion turn;
    // A view matrix takes the world into the eye's axes; the ship needs the way back, hence the
    // inverse.
    MyShip().SetOrientation(turn.FromMatrix(Inverse(view)));
    MyShip().SetPosition(place);
    player.Wait(8);
}

void Run(const std::string& script) { Game().vm->RunString(script); }

// The answer passes through a script global that the next question overwrites, so it is returned
// as a string of its own.
std::string Ask(const std::string& expression) {
    Run("answer = " + expression + ";");
    return Game().vm->GetGlobalTable().Member("answer").GetString().CharPtr();
}

// Red, green and blue of what lies ahead, beside the sight.
N5mVector LookAhead() {
    const Picture picture = ReadPicture(DevGetDevice());
    N5mVector sum;
    for (UINT x = 0; x < 32; ++x)
        for (UINT y = 0; y < 32; ++y) {
            const D3DCOLOR colour = picture.At(picture.width / 2 + 60 + x, picture.height / 2 - 80 + y);
            // The patch has 32 * 32 = 1024 pixels, so this weight makes the sum a mean, from 0 to
            // 255 in each channel.
            sum += N5mVector(float(colour >> 16 & 255), float(colour >> 8 & 255), float(colour & 255)) *
                   (1 / 1024.f);
        }
    return sum;
}

void LookAtThePlanet(Player& player) {
    MyShip().SetViewMode(ShipTarn::OutsideView);
    // No later step here switches physics on again; they place the ship by Hover or by script.
    MyShip().SetPhysicsEnabled(false);
    for (const double height : {1500000.0, 4000.0}) {
        SCOPED_TRACE(height);
        const auto look = [&](const char* name, const Place& place) {
            Hover(player, Above(place, height), 1.5f);
            player.Photograph(name + std::to_string(int(height / 1000)) + ".png");
            return LookAhead();
        };
        const N5mVector woods = look("woods", InTheWoods), meadows = look("meadows", OnTheMeadows),
                        sea = look("sea", AtSea);
        // Channels are compared with one another, so light added equally to all of them cancels
        // out. If woods had red 10 over blue, meadows would need more than 30.
        EXPECT_GT(woods.y, woods.z + 10);
        EXPECT_GT(meadows.y, meadows.z + 10);
        EXPECT_GT(meadows.x - meadows.z, woods.x - woods.z + 20);
        EXPECT_GT(sea.z, sea.y + 5);
    }
}

void LookAtTheShip(Player& player) {
    EXPECT_FLOAT_EQ(MyShip().GetMass(), 14);
    EXPECT_EQ(Ask("scenario.playerShip.weapons[0].name"), "Pecker");
    Hover(player, Above(InTheWoods, 4000), 0);
    MyShip().SetViewMode(ShipTarn::CockpitView);
    player.Wait(20);
    player.Photograph("seat.png");
}

void FlyTheMission(Player& player) {
    EXPECT_EQ(Ask("scenario.mission.tasks[0].state"), "active");
    Run("scenario.playerShip.position = scenario.objects['Lamp'].position + vector(30, 0, 0);");
    // Each task must be done before the next is attempted, so the script's state is awaited and
    // not a fixed time.
    player.WaitUntil([] { return Ask("scenario.mission.tasks[0].state") == "done"; });
    player.Photograph("lamp.png");
    Run("scenario.objects['Raider'].kill();");
    player.WaitUntil([] { return Ask("scenario.mission.tasks[1].state") == "done"; });
    Run("scenario.jump('Brume', scenario.objects['Quay'].position, 1, 0, 'Quay');");
    // Before the loading screen starts it is not running either, so give the jump time to begin
    // before waiting for its end.
    player.Wait(5);
    player.WaitUntil([] { return !Game().loadingScreen->IsRunning() && Game().GetCurrentInterior(); });
    player.Wait(10);
    player.Photograph("quay.png");
    Run("scenario.enterInteriorRoom('Chandlery');");
    player.WaitUntil([] { return Ask("scenario.mission.tasks[2].state") == "done"; });
    player.Wait(10);
}

void Buy(Player& player) {
    // Needs the shop's menu to be open, which is how FlyTheMission leaves it.
    player.Click(*FindButton(Game().interiorMenu->GetSystem(), "Buy"));
    player.Photograph("shop.png");
    EXPECT_EQ(Ask("scenario.playerShip.weapons[1].name"), "Pecker");
    EXPECT_EQ(Ask("scenario.Player.cash"), "1600"); // with the reward
}

void VisitTheMoon(Player& player) {
    Run("scenario.jump('Cinder', vector(0, 0, 400000), 0);");
    player.Wait(5);
    player.WaitUntil([] { return !Game().loadingScreen->IsRunning(); });
    EXPECT_EQ(Ask("scenario.currentWorld"), "Cinder");
    MyShip().SetViewMode(ShipTarn::OutsideView);
    for (const double height : {300000.0, 5000.0}) {
        // The direction has length 1, since 0.64 + 0.36 = 1, so the first stop is 550000 metres
        // from the centre.
        Hover(player, TVector<double>(0.8, 0, 0.6) * (250000 + height), height > 10000 ? 1.3f : 0.4f);
        player.Photograph("moon" + std::to_string(int(height / 1000)) + ".png");
    }
}

} // namespace

TEST(OtherFolder, IsPlayed) {
    LayOutFolder();
    const auto play = [](Player& player) {
        // Made before the new game and read after the last step, so that it spans the whole
        // session.
        const Boxes boxes;
        Pilot(player).StartNewGame();
        LookAtThePlanet(player);
        LookAtTheShip(player);
        FlyTheMission(player);
        Buy(player);
        VisitTheMoon(player);
        EXPECT_EQ(boxes.said, "");
    };
    EXPECT_EQ(PlayTarn(play, {.again = true}), 0);
}
