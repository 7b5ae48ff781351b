/*
 * Draws a view of space through a screen effect, keeps it as a picture, and then runs a tunnel
 * made from that same effect. Comparing pictures follows the flight: its first frame is close to
 * the last view, a later one is far from it, and the inside goes on changing.
 */
#include "universe/hyperjump_tunnel.h"

#include "effects/screen_effect.h"
#include "engine/sound/sound_system.h"
#include "planets/unseen_picture.h"
#include "platform/clock.h"
#include "tests/universe/stage.h"
#include "universe/sky.h"

class Tunnel : public Stage {
protected:
    // The sum takes the three low bytes of each pixel and leaves out the highest. Both pictures
    // need the same size, and not zero. A single pixel that differs by 30 in one channel gives 30
    // / 3 = 10.
    static int Difference(const Picture& a, const Picture& b) { // the mean of all channels, 0 to 255
        std::int64_t sum = 0;
        for (std::size_t i = 0; i < a.pixels.size(); ++i)
            for (const int shift : {0, 8, 16})
                sum += std::abs(int(a.pixels[i] >> shift & 255) - int(b.pixels[i] >> shift & 255));
        return int(sum / std::int64_t(3 * a.pixels.size()));
    }

    N5sSystem sounds{IDirectSound8::Pulled};
};

TEST_F(Tunnel, GrowsOutOfTheLastPicture) {
    game->screenEffect = MakeScreenEffect("./tarn.ini");
    const auto space = MakeDeepSpace();
    space->LoadTextures();
    DevBeginScene();
    game->screenEffect->begin();
    space->Render(LookTo({0.9f, 0.1f, 0.3f}), Lens(1, 1000), 1);
    game->screenEffect->end(1, false);
    DevEndScene();
    const Picture before = Read();
    { // the next place is made ready meanwhile
        const UnseenPicture unseen(*game);
    }

    const auto tunnel = MakeTubeEffect("./tarn.ini", game->screenEffect);
    const auto fly = [&](double seconds, const char* name) {
        // A flight of 0.01 s ends after one frame, since the pause alone takes 20 ms.
        for (const double end = ClockSeconds() + seconds; ClockSeconds() < end; SleepMilliseconds(20)) {
            tunnel->Update();
            DevBeginScene();
            DevClear(ClearTarget | ClearDepth, 0);
            tunnel->Draw();
            DevEndScene();
        }
        return Save(name);
    };
    EXPECT_LT(Difference(fly(0.01, "jump0.png"), before), 12);
    fly(0.4, "jump1.png");
    fly(0.4, "jump2.png");
    fly(0.4, "jump3.png");
    fly(0.4, "jump4.png");
    fly(0.4, "jump5.png");
    const Picture inside = fly(1, "jump6.png");
    EXPECT_GT(Difference(inside, before), 40);
    EXPECT_GT(Difference(fly(0.3, "jump7.png"), inside), 5) << "it moves";
}
