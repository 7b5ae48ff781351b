/*
 * Sends activation messages to the window procedure and checks that a game in the background stops
 * afterburner and weapons, gives up the captured slider and hears no keys.
 */
#include "app/main_window.h"

#include "engine/gui/window.h"
#include "tests/app/running_game.h"

TEST_F(WholeGame, RestsWhileItsWindowIsBehind) {
    int keys = 0;
    const auto countKeys = [](std::uint32_t type, std::int32_t, float, void* count) {
        return type == KeyDown ? ++*static_cast<int*>(count) : 0;
    };
    game->inputSystem->SetEventCallback({countKeys, &keys});
    // Windows puts the activation into the low word and a minimised window into the high one. So 1
    // | 1 << 16 is active yet minimised, and has to rest just like 0.
    const struct {
        std::uintptr_t state; // active, and minimised above it
        Log log;
        int keys; // that arrive when one is pressed
    } cases[] = {
        {1, {}, 1},
        {0, {"afterburner off", "weapons stop"}, 0},
        {1, {}, 1},
        {1 | 1 << 16, {"afterburner off", "weapons stop"}, 0},
    };
    N5wWindow slider(0, "", {});
    for (const auto& now : cases) {
        log.clear();
        keys = 0;
        N5wSetCapture(&slider); // he drags it
        EXPECT_TRUE(MainWindowProc({&window, WM_ACTIVATE, now.state, 0}));
        InjectInput(InputKind::Keyboard, 30, InputPressed);
        game->inputSystem->ReadEvents();
        EXPECT_EQ(log, now.log) << now.state;
        EXPECT_EQ(keys, now.keys) << now.state;
        EXPECT_EQ(N5wGetCapture() != nullptr, now.keys > 0) << now.state;
    }
}
