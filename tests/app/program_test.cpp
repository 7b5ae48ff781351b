#include "tests/support/player.h"

TEST(Program, RunsUntilItIsLeft) {
    int frames = 0;
    const int exitCode = PlayTarn([&](Player& player) {
        for (; frames < 5; ++frames)
            player.Wait();
        player.Photograph("program.png");
    });
    EXPECT_EQ(exitCode, 0);
    EXPECT_EQ(frames, 5);
    EXPECT_EQ(GameApp::Get(), nullptr);
}
