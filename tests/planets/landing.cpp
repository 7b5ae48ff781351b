/*
 * Starts a new game in each test, holds the player's ship at a chosen place above the planet and
 * counts pixels of certain colours in what the device shows. Places are vectors in metres from the
 * planet's centre, mostly a direction of length 1 times a distance. The game runs on meanwhile, so
 * place, orientation and standstill are set again before each frame, and a picture is read only
 * after such frames. The details, the clock and the sun are changed through the running game
 * before it is held.
 */
#include "engine/core/quaternion.h"
#include "engine/script/vm.h"
#include "mission/live_objects.h"
#include "objects/location.h"
#include "tests/games/pilot.h"
#include "world/location.h"
#include "world/location_system.h"
#include "world/position.h"
#include "world/world.h"

// The real program, with the player's ship on its way down.

namespace {

// Takes each pixel apart into red, green and blue from 0 to 255 and leaves the choice to the
// caller. It is a plain function pointer, so a lambda given here can't capture anything.
int Count(const Picture& picture, bool (*isMeant)(unsigned red, unsigned green, unsigned blue)) {
    int count = 0;
    for (UINT y = 0; y < picture.height; ++y)
        for (UINT x = 0; x < picture.width; ++x) {
            const std::uint32_t pixel = picture.At(x, y);
            count += isMeant(pixel >> 16 & 255, pixel >> 8 & 255, pixel & 255);
        }
    return count;
}

// LookAt makes the matrix that leads from the world to an eye at the origin, and its inverse is
// the orientation of a body that looks ahead. Both directions must not be parallel, or there is no
// right-hand side to be found.
N5mMatrix Facing(const TVector<double>& ahead, const TVector<double>& up) {
    N5mMatrix frame;
    N5mMatrix::LookAt(frame, {}, ahead.ToFloat(), up.ToFloat());
    return Inverse(frame);
}

// The dome is looked up in the world of the running game, so a game must have been started before.
TVector<double> FindDome() {
    return FindObjectByDescription(*Pilot::Game().world->FindObject("Greenhouse"))->GetPosition();
}

// The ship's wings are red; nothing else on this planet is.
int CountRed(const Picture& picture) {
    // Grey and white never pass, as their channels are alike and none can be above 120 and below
    // 80 at once.
    return Count(picture, [](unsigned red, unsigned green, unsigned blue) {
        return red > 120 && green < 80 && blue < 80;
    });
}

} // namespace

TEST(Landing, IsFlownFromOutside) {
    const auto play = [](Player& player) {
        GameApp& game = *GameApp::Get();
        Pilot(player).StartNewGame();
        player.Wait(5);
        const dmLocation::BasePoint& site = *game.world->FindLocation("Terna")->GetBasePoint(0);
        const TVector<double> up = SphericalPosition{site.Latitude, site.Longitude, 1}.ToPoint();
        // The distance of the ground from the centre, measured from a point 6010 kilometres out:
        // with 9000 metres down to the surface it is 6001000.
        const double ground = 6010000 - game.starSystem->SurfaceDistance(up * 6010000, nullptr);
        TVector<double> ahead{0.8, 0.35, -0.2};
        // Takes away the part that points up, which leaves a level direction. This holds only
        // because up has the length 1.
        ahead = ahead - up * ahead.DotWith(up);
        const N5mMatrix frame = Facing(ahead, up);
        const auto hover = [&](int height) {
            // Everything is set again for each of the eight frames, so that what the game does to
            // the ship in one of them can't add up.
            for (int frames = 0; frames < 8; ++frames) {
                game.playerShip->SetOrientation(N5mQuaternion().FromMatrix(frame));
                game.playerShip->SetPosition(up * (ground + height));
                game.playerShip->Stop();
                player.Wait();
            }
        };
        // Above and below the height from which on the ship shares its depths with the ground.
        for (const int height : {80000, 30000, 1050, 600, 250}) {
            player.WaitUntil([&] { // until the ground and the ship are there
                hover(height);
                // The altitude is the game's own and shows that it has noticed the new place. The
                // red pixels show that the ship is drawn.
                return std::abs(game.playerShip->altitude - height) < 30 &&
                       CountRed(ReadPicture(DevGetDevice())) > 300;
            });
            player.Photograph("landing" + std::to_string(height) + ".png");
        }
        // The player changes the size of the picture on his way.
        for (const UINT width : {640, 1024}) {
            // The new size, 640 by 480 and then 1024 by 768, is written before the device is lost,
            // since it is needed when the device is set up again.
            DevGetPresentParameters().BackBufferWidth = width;
            DevGetPresentParameters().BackBufferHeight = width * 3 / 4;
            ForceDeviceLoss();
            player.WaitUntil([&] {
                hover(250);
                // Fewer pixels are asked for than above: at 640 by 480 the ship covers about two
                // fifths of what it covers at 1024 by 768.
                return CountRed(ReadPicture(DevGetDevice())) > 100;
            });
            EXPECT_EQ(ReadPicture(DevGetDevice()).width, width);
        }
        // The scanner shows heights, and no sky.
        game.vm->RunString("scenario.playerShip.upgrades.add('Deep Eyes');");
        // The place that is looked at is in the upper right of the picture, an eighth of the
        // height from the top. A blue sky would have much more than 60 of blue there.
        player.WaitUntil([&] {
            hover(20000);
            const Picture scanned = ReadPicture(DevGetDevice());
            return (scanned.At(scanned.width * 3 / 4, scanned.height / 8) & 255) < 60;
        });
        player.Photograph("scanner.png");
    };
    EXPECT_EQ(PlayTarn(play), 0);
}

// On the last metres in the clouds its roof is seen through thin mist, red and grey as it is.
TEST(Landing, ShowsTheDomeBelowTheClouds) {
    const auto play = [](Player& player) {
        GameApp& game = *GameApp::Get();
        Pilot(player).StartNewGame();
        const TVector<double> dome = FindDome(), up = dome * (1 / dome.Length());
        // The second direction is at right angles to up, whatever up is: up.x * up.y - up.y * up.x
        // is 0.
        const N5mMatrix frame = Facing(-up, {up.y, -up.x, 0});
        // This is the way the light goes, not the way to the sun, so the sun stands straight above
        // the dome.
        game.world->FindLocationSystem("Alba")->SunDirection = (-up).ToFloat();
        const auto seesRed = [&] { // to the right of the middle
            game.playerShip->SetOrientation(N5mQuaternion().FromMatrix(frame));
            game.playerShip->SetPosition(up * 6006860);
            game.playerShip->Stop();
            player.Wait();
            const Picture picture = ReadPicture(DevGetDevice());
            const std::uint32_t roof = picture.At(picture.width / 2 + 45, picture.height / 2);
            // Mist lightens red and green alike, so their difference is looked at and not red
            // alone. A grey pixel has none.
            return (roof >> 16 & 255) > (roof >> 8 & 255) + 25;
        };
        player.WaitUntil(seesRed);
        player.Photograph("dome_in_mist.png");
    };
    EXPECT_EQ(PlayTarn(play), 0);
}

// Beside the dome, where no trees stand.
TEST(Landing, ShowsTheShadowOfWhoeverIsLow) {
    const auto play = [](Player& player) {
        GameApp& game = *GameApp::Get();
        Pilot(player).StartNewGame();
        const TVector<double> dome = FindDome();
        const TVector<double> up = dome * (1 / dome.Length());
        TVector<double> east, north;
        // Cross writes into its first argument. East has to be normalized, as the y axis and up
        // aren't at right angles, but north is made of two such directions of length 1 and has
        // this length already.
        TVector<double>{0, 1, 0}.Cross(east, up).Normalize();
        up.Cross(north, east);
        // Looks north and about 17 degrees down, as the tangent is 0.3, so that the ground near
        // the ship fills the lower part.
        const N5mMatrix frame = Facing(north - up * 0.3, up);
        // 615 metres east of the dome, brought back to length 1. The ground is measured below this
        // place and not below the dome.
        const TVector<double> way = (dome + east * 615) * (1 / (dome + east * 615).Length());
        const double ground = 6010000 - game.starSystem->SurfaceDistance(way * 6010000, nullptr);
        // The step is the time that passes in the game with each frame. Long steps let it settle,
        // and tiny ones draw it again with hardly anything moved.
        const auto hover = [&](int frames, float step) {
            game.clock.fixedStepMode = true;
            game.clock.fixedStep = step;
            while (frames-- > 0) {
                game.playerShip->SetOrientation(N5mQuaternion().FromMatrix(frame));
                game.playerShip->SetPosition(way * (ground + 9));
                game.playerShip->Stop();
                player.Wait();
            }
        };
        const auto countShaded = [&](double sunHeight) { // pixels that are darker than without shadows
            // With 1 the light falls steeply down, and with -0.5 it comes from below the horizon.
            game.world->FindLocationSystem("Alba")->SunDirection = (east * 0.5 - up * sunHeight).ToFloat();
            game.requests.environmentMap = true; // the dome reflects the sky
            hover(6, 0.1f);
            game.WaitForModels();
            Picture pictures[2];
            // Both pictures are taken within a few tiny steps, so a pixel that differs owes it to
            // the shadows. The flag is also the index: 0 is without them and 1 with them.
            for (const bool on : {false, true}) {
                game.details.SetEnabled(Details::ObjectShadows, on);
                hover(2, 1e-5f);
                pictures[on] = ReadPicture(DevGetDevice());
                player.Photograph("shadow" + std::to_string(int(sunHeight * 10)) + (on ? "on" : "off") +
                                  ".png");
            }
            int count = 0;
            // Only the lower half counts, which lies below the line of sight. A pixel is shaded
            // when its green has lost more than 12.
            for (UINT y = pictures[0].height / 2; y < pictures[0].height; ++y)
                for (UINT x = 0; x < pictures[0].width; ++x)
                    count += (pictures[0].At(x, y) >> 8 & 255) > (pictures[1].At(x, y) >> 8 & 255) + 12;
            return count;
        };
        EXPECT_GT(countShaded(1), 1000);
        EXPECT_LT(countShaded(-0.5), 100) << "at night";
    };
    EXPECT_EQ(PlayTarn(play), 0);
}

TEST(Landing, HidesWhatIsBelowClouds) {
    const auto play = [](Player& player) {
        GameApp& game = *GameApp::Get();
        Pilot(player).StartNewGame();
        const TVector<double> dome = FindDome();
        const TVector<double> up = dome * (1 / dome.Length());
        const N5mMatrix frame = Facing(up * -1.0, {0, 1, 0});
        game.playerShip->viewMode = ShipTarn::CockpitView;
        game.clock.fixedStepMode = true; // nobody calls meanwhile
        game.vm->RunString("scenario.createShip('Ship Mule', 'Terna', 'friend', 2, 0, "
                           "scenario.playerShip.position + vector(0, 500, 0), 'Diver');");
        // Looks straight down from 9000 metres above the dome while the other ship is held at the
        // given height above it. At 50000 metres that ship is behind the camera and out of the
        // picture.
        const auto look = [&](bool withClouds, double diver) { // over the dome
            game.details.SetEnabled(Details::Clouds, withClouds);
            for (int frames = 0; frames < 8; ++frames) {
                game.playerShip->SetOrientation(N5mQuaternion().FromMatrix(frame));
                game.playerShip->SetPosition(dome + up * 9000);
                game.playerShip->Stop();
                LiveObject& ship = *FindObjectByDescription(*game.world->FindObject("Diver"));
                ship.SetPosition(dome + up * diver + TVector<double>{0, 200, 0}); // beside the cross
                // The camera's frame turned by a quarter about its x axis. One axis changes its
                // sign, without which this would be a mirror image and no orientation.
                ship.SetOrientation(N5mQuaternion().FromMatrix({frame.x, -frame.z, frame.y, {}})); // level
                player.Wait();
            }
            game.WaitForModels();
            // Without instruments, which come back when the game saves itself.
            game.capturingSavePicture = true;
            player.Wait(2);
            player.Photograph("dome" + std::to_string(int(diver)) + (withClouds ? "_clouds.png" : ".png"));
            return ReadPicture(DevGetDevice());
        };
        constexpr double farAway = 50000;
        const int seen = CountRed(look(false, farAway)); // the dome's roof has red stripes
        EXPECT_LT(CountRed(look(true, farAway)), seen - 100);
        const auto isYellow = [](unsigned red, unsigned green, unsigned blue) { // freight
            return red > blue + 60 && green > blue + 30;
        };
        const auto countYellow = [&](double diver) { return Count(look(true, diver), isYellow); };
        // The freighter is 600 metres below the camera here, and 2500 metres below it in the next
        // line.
        EXPECT_GT(countYellow(8400), 200) << "it flies above the clouds";
        EXPECT_LT(countYellow(6500), 120);

        const TVector<double> highland{-0.120024, -0.496619, 0.859630}; // below closed clouds
        // Looks straight up from 6400 metres above a radius of 6000 kilometres. A ship at 6900 is
        // 500 metres overhead and one at 7150 is 750, with the clouds' lower side between them.
        const auto countFreight = [&](double diver) {
            for (int frames = 0; frames < 8; ++frames) {
                game.playerShip->SetOrientation(N5mQuaternion().FromMatrix(Facing(highland, {0, 1, 0})));
                game.playerShip->SetPosition(highland * (6e6 + 6400));
                game.playerShip->Stop();
                FindObjectByDescription(*game.world->FindObject("Diver"))
                    ->SetPosition(highland * (6e6 + diver) + TVector<double>{0, 100, 0});
                player.Wait();
            }
            player.Photograph("highland" + std::to_string(int(diver)) + ".png");
            return Count(ReadPicture(DevGetDevice()), isYellow);
        };
        const int none = countFreight(farAway); // but yellow instruments
        EXPECT_GT(countFreight(6900), none + 200);
        EXPECT_LT(countFreight(7150), none + 50) << "seen from below";

        constexpr double overClouds = 6e6 + 7550; // there; higher ones reach it
        // The height is given from the planet's centre but look wants it from the dome: for a dome
        // at 6001000 metres it is 6550. This call also brings both ships back from the highland.
        look(true, overClouds - dome.Length());
        game.vm->RunString("scenario.findObject('Diver').kill();");
        player.Wait(30);
        player.Photograph("dome_burst.png");
        EXPECT_GT(Count(ReadPicture(DevGetDevice()),
                        [](unsigned red, unsigned, unsigned blue) { return red > blue + 40; }),
                  500)
            << "it bursts above the clouds";
    };
    EXPECT_EQ(PlayTarn(play), 0);
}
