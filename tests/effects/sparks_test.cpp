/*
 * Checks sparks twice: the streaks of a bare burst must stay on the outer side of the surface and
 * within reach, and a task in the stage's game must draw for a while and then be gone.
 */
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

TEST(SparkBursts, LeaveTheSurfaceThatWasHit) {
    for (const float slant : {0.0f, 0.4f, 1.5f}) {
        SparkBurst burst({1, 20, 1, 1}, {std::sin(slant), 0, std::cos(slant)}, {0, 0, 1}, {});
        burst.Advance(0.5f);
        std::vector<Streak> streaks;
        burst.Collect(streaks);
        for (const Streak& streak : streaks) {
            EXPECT_GE(streak.start.z, -0.01f) << slant;
            EXPECT_NEAR(streak.start.Length(), 10, 5.01f) << slant;
        }
    }
}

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
    // With the four steps of 0.08 s above this comes to 0.72 s, by when the task must have gone
    // and the picture match the empty one.
    for (int i = 0; i < 4; ++i)
        Step(0.1f);
    EXPECT_FALSE(game->FindTask<Sparks>());
    EXPECT_EQ(Draw(), empty);
}
