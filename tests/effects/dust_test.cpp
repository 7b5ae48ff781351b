/*
 * Draws dust, smoke and spray through the test stage and compares the pictures with an empty one,
 * or follows the particles themselves through time. The picture tests add tasks to the game, step
 * it and then draw; the puff tests need no stage and advance a cloud directly. They cover when an
 * effect may be seen at all, which side of a near and far split draws it, and whether it depends
 * on the frame rate.
 */
#include "effects/puffs.h"
#include "effects/space_dust.h"
#include "effects/speed_tunnel.h"
#include "tests/effects/stage.h"

namespace {

struct Dust : Stage {
    Picture Draw() {
        BeginPicture();
        DrawTasks();
        return EndPicture();
    }
};

} // namespace

TEST_F(Dust, ShowsHowFastAPilotFlies) {
    view = {};
    // Taken before the tasks exist, as the picture to compare with.
    const Picture empty = EmptyPicture();
    game->AddTask(new SpaceDust);
    ship->viewMode = ShipTarn::CockpitView;
    game->AddTask(new SpeedTunnel("Models\\Cabin\\Tunnel.n5t"));
    Sheet sheet(5);
    const auto look = [&](float speed) {
        ship->SetVelocity({0, 0, speed});
        // 30 steps of 0.02 make 0.6 seconds. The test moves the ship itself, by 160 at each step
        // for a speed of 8000, so that velocity and position agree.
        for (int i = 0; i < 30; ++i) {
            Step(0.02f);
            ship->SetPosition(ship->GetPosition() + TVector<double>{0, 0, speed * 0.02});
        }
        const Picture picture = Draw();
        sheet.Add(picture);
        return picture;
    };
    // At rest nothing may be drawn, although both effects are present.
    EXPECT_EQ(look(0), empty);
    for (const float speed : {60.0f, 240.0f, 650.0f, 8000.0f})
        EXPECT_NE(look(speed), empty) << speed;
    sheet.Save("dust.png");
    ship->viewMode = ShipTarn::OutsideView;
    EXPECT_EQ(look(200), empty);
}

// Ships that fly through smoke are in it, whoever looks.
TEST_F(Dust, OfBlastsIsDrawnNearOrFar) {
    game->AddTask(
        new GroundPlume(PuffCloud::Smoke, {20, 1, 30}, {0, -20, 0}, 0.2f, 10, "Resources\\land_smoke.tga"));
    // Six seconds, so that there is smoke to be seen.
    for (int i = 0; i < 60; ++i)
        Step(0.1f);
    const Picture empty = EmptyPicture();
    // The inner part draws what is nearer than the radius, the other part what is farther. At 100
    // metres, a radius of 300 puts the smoke into the inner part and one of 30 into the outer,
    // never into both.
    const auto isSeen = [&](float radius, bool inner) {
        BeginPicture();
        nearFarSplit = {radius, inner};
        DrawTasks(ExplosionElement::SplitMask);
        return EndPicture() != empty;
    };
    for (const int mode : {ShipTarn::OutsideView, ShipTarn::CockpitView}) {
        ship->viewMode = mode;
        EXPECT_TRUE(isSeen(300, true)); // it is 100 metres away
        EXPECT_FALSE(isSeen(300, false));
        EXPECT_FALSE(isSeen(30, true));
        EXPECT_TRUE(isSeen(30, false));
    }
}

TEST_F(Dust, IsSeenWhereItReachesIntoThePicture) {
    // The middles lie outside the picture, at 54.6 + 20 = 74.6 to the side or 54.6 * 0.75 + 20 =
    // 60.95 upwards. Leaving a sprite out because of its middle alone would lose the part that
    // reaches in.
    constexpr float edge = 54.6f, beside = 20, size = 160; // metres
    const N5mVector middles[] = {
        {edge + beside, 0, 0}, {-edge - beside, 0, 0}, {0, edge * 0.75f + beside, 0}};
    for (const N5mVector& middle : middles) {
        BeginPicture();
        SpriteBatch batch;
        batch.Draw(std::vector<SpriteBatch::Sprite>{{middle, size, size, 0xFFFFFFFF, 0, 0}},
                   LoadEffectTexture("Resources\\land_smoke.tga"), view);
        const Picture picture = EndPicture();
        EXPECT_NE(picture, EmptyPicture()) << middle.x;
    }
}

// Authors choose how long smoke lasts. It comes and goes softly.
TEST(Puffs, NeverVanishAtOnce) {
    for (const float lifetime : {3.0f, 5.0f, 6.0f, 30.0f}) {
        SCOPED_TRACE(lifetime);
        PuffCloud cloud(PuffCloud::Smoke, {lifetime}, {0, 0, 1000}, {0, 0, 1});
        int before = 0, most = 0;
        for (bool lasts = true; lasts;) {
            lasts = cloud.Advance(0.02f);
            std::vector<SpriteBatch::Sprite> pieces;
            if (lasts)
                cloud.Collect(pieces, 1, {});
            // The top byte is the opacity. No pieces count as 0, so the end of the cloud is a step
            // like the others and must also be smaller than 50.
            const int seen = pieces.empty() ? 0 : static_cast<int>(pieces[0].colour >> 24);
            EXPECT_LT(std::abs(seen - before), 50);
            before = seen;
            most = std::max(most, seen);
        }
        // Without this a cloud that is never visible would pass.
        EXPECT_GT(most, 240);
    }
}

// The crown of a geyser is as wide on a slow machine as on a fast one.
TEST(Puffs, SplashAsFarAtAnyFrameRate) {
    const auto width = [](int framesPerSecond) {
        float sum = 0;
        // Particles scatter by chance, so 100 clouds are added up, and the comparison still allows
        // 15 percent.
        for (int i = 0; i < 100; ++i) {
            PuffCloud cloud(PuffCloud::Water, {4, 500, 120, 0.5f, 5, 60, 0.05f}, {}, {0, 0, 1});
            // Three seconds at any rate: 60 steps at 20 frames a second, 600 at 200. The lifetime
            // of 4 isn't over by then.
            for (int frame = 0; frame < 3 * framesPerSecond; ++frame)
                cloud.Advance(1.0f / static_cast<float>(framesPerSecond));
            std::vector<SpriteBatch::Sprite> pieces;
            cloud.Collect(pieces, 1, {});
            for (const SpriteBatch::Sprite& piece : pieces)
                sum += std::hypot(piece.place.x, piece.place.y);
        }
        return sum;
    };
    const float usual = width(60);
    EXPECT_NEAR(width(20) / usual, 1, 0.15);
    EXPECT_NEAR(width(200) / usual, 1, 0.15);
}
