/*
 * Plays one whole session from a script: the cursor is moved over the menu, a queued video is cut
 * short by a key, and the program ends with code 0 and no GameApp left.
 */
#include "tests/support/player.h"

#include "mainmenu/menu.h"

namespace {

struct Place {
    float x, y;
};

} // namespace

TEST(Program, IsPlayedWithMouseAndKeysAndEndsInOrder) {
    // Counted outside the script, so that the check after the run also shows that the script got
    // this far.
    int frames = 0;
    const int exitCode = PlayTarn([&](Player& player) {
        player.WaitUntil([] { return GameApp::Get()->menu != nullptr; });
        for (const Place place : {Place{20, 80}, Place{90.5f, 10}}) {
            player.PointAt(place.x, place.y);
            EXPECT_NEAR(N5wGetCursorPos().x, place.x, 0.3);
            EXPECT_NEAR(N5wGetCursorPos().y, place.y, 0.3);
        }
        GameApp::Get()->QueueVideo(GAME_FOLDER "/Resources/Video/Veldhorn.avi");
        InjectInput(InputKind::Keyboard, Player::Escape, InputPressed); // skips it
        for (; frames < 5; ++frames)
            player.Wait();
        EXPECT_EQ(GameApp::Get()->requests.video, "");
        player.PointAt(50, 50); // the menu listens again
        player.Photograph("program.png");
    });
    EXPECT_EQ(exitCode, 0);
    EXPECT_EQ(frames, 5);
    EXPECT_EQ(GameApp::Get(), nullptr);
}
