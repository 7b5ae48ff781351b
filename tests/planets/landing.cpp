#include "engine/core/quaternion.h"
#include "engine/script/vm.h"
#include "tests/games/pilot.h"
#include "universe/location.h"
#include "world/location.h"
#include "world/position.h"
#include "world/world.h"

// The real program, with the player's ship on its way down.

namespace {

// The ship's wings are red; nothing else on this planet is.
int CountRed(const Picture& picture) {
    int count = 0;
    for (UINT y = 0; y < picture.height; ++y)
        for (UINT x = 0; x < picture.width; ++x) {
            const std::uint32_t pixel = picture.At(x, y);
            count += (pixel >> 16 & 255) > 120 && (pixel >> 8 & 255) < 80 && (pixel & 255) < 80;
        }
    return count;
}

} // namespace

TEST(Landing, IsFlownFromOutside) {
    const auto play = [](Player& player) {
        GameApp& game = *GameApp::Get();
        Pilot(player).StartNewGame();
        player.Wait(5);
        const dmLocation::BasePoint& site = *game.world->FindLocation("Terna")->GetBasePoint(0);
        const TVector<double> up = SphericalPosition{site.Latitude, site.Longitude, 1}.ToPoint();
        const double ground = 6010000 - game.starSystem->SurfaceDistance(up * 6010000, nullptr);
        TVector<double> ahead{0.8, 0.35, -0.2};
        ahead = ahead - up * ahead.DotWith(up);
        N5mMatrix frame;
        N5mMatrix::LookAt(frame, {}, ahead.ToFloat(), up.ToFloat());
        N5mMatrix::Inverse(frame, frame);
        const auto hover = [&](int height) {
            for (int frames = 0; frames < 8; ++frames) {
                game.playerShip->SetOrientation(N5mQuaternion().FromMatrix(frame));
                game.playerShip->SetPosition(up * (ground + height));
                game.playerShip->Stop();
                player.Wait();
            }
        };
        // Above and below the height from which on the ship shares its depths with the ground.
        for (const int height : {80000, 30000, 1050, 600, 250}) {
            hover(height);
            EXPECT_NEAR(game.playerShip->altitude, height, 30);
            EXPECT_GT(CountRed(ReadPicture(DevGetDevice())), 300) << height;
            player.Photograph("landing" + std::to_string(height) + ".png");
        }
        // The player changes the size of the picture on his way.
        for (const UINT width : {640, 1024}) {
            DevGetPresentParameters().BackBufferWidth = width;
            DevGetPresentParameters().BackBufferHeight = width * 3 / 4;
            ForceDeviceLoss();
            hover(250);
            EXPECT_EQ(ReadPicture(DevGetDevice()).width, width);
            EXPECT_GT(CountRed(ReadPicture(DevGetDevice())), 100) << width;
        }
        // The scanner shows heights, and no sky.
        game.vm->RunString("scenario.playerShip.upgrades.add('Deep Eyes');");
        hover(20000);
        player.Photograph("scanner.png");
        const Picture scanned = ReadPicture(DevGetDevice());
        EXPECT_LT(scanned.At(scanned.width * 3 / 4, scanned.height / 8) & 255, 60u);
    };
    EXPECT_EQ(PlayTarn(play), 0);
}
