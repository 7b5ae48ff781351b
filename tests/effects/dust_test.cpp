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
    const Picture empty = EmptyPicture();
    game->AddTask(new SpaceDust);
    ship->viewMode = ShipTarn::CockpitView;
    game->AddTask(new SpeedTunnel("Models\\Cabin\\Tunnel.n5t"));
    Sheet sheet(5);
    const auto look = [&](float speed) {
        ship->SetVelocity({0, 0, speed});
        for (int i = 0; i < 30; ++i) {
            Step(0.02f);
            ship->SetPosition(ship->GetPosition() + TVector<double>{0, 0, speed * 0.02});
        }
        const Picture picture = Draw();
        sheet.Add(picture);
        return picture;
    };
    EXPECT_EQ(look(0), empty);
    for (const float speed : {60.0f, 240.0f, 650.0f, 8000.0f})
        EXPECT_NE(look(speed), empty) << speed;
    sheet.Save("dust.png");
    ship->viewMode = ShipTarn::OutsideView;
    EXPECT_EQ(look(200), empty);
}

// The crown of a geyser is as wide on a slow machine as on a fast one.
TEST(Puffs, SplashAsFarAtAnyFrameRate) {
    const auto width = [](int framesPerSecond) {
        float sum = 0;
        for (int i = 0; i < 100; ++i) {
            PuffCloud cloud(PuffCloud::Water, {4, 500, 120, 0.5f, 5, 60, 0.05f}, {}, {0, 0, 1});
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
