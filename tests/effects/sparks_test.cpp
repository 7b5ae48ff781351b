#include "effects/sparks.h"
#include "tests/effects/stage.h"

namespace {

struct HitSparks : Stage {
    Picture Draw() {
        BeginPicture();
        DrawTasks();
        return EndPicture();
    }
};

} // namespace

TEST_F(HitSparks, FlyOffAndFade) {
    const Picture empty = EmptyPicture();
    game->AddTask(new Sparks({-20, 0, -70}, {1, 0, 0}, {0, 0, -1}, {0, 40, 0}));
    Step(0.02f); // the first step takes no time
    Sheet sheet(4);
    for (int i = 0; i < 4; ++i) {
        Step(0.08f);
        const Picture picture = Draw();
        sheet.Add(picture);
        EXPECT_NE(picture, empty) << i;
    }
    sheet.Save("sparks.png");
    for (int i = 0; i < 4; ++i)
        Step(0.1f);
    EXPECT_FALSE(game->FindTask<Sparks>());
    EXPECT_EQ(Draw(), empty);
}
