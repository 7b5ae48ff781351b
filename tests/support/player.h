#pragma once

#include "app/entry.h"
#include "app/game_app.h"
#include "engine/gui/system.h"
#include "platform/clock.h"
#include "platform/input.h"
#include "platform/window.h"
#include "tests/support/game_files.h"
#include "tests/support/picture.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <filesystem>
#include <functional>
#include <iostream>
#include <semaphore>
#include <source_location>
#include <string>
#include <thread>

struct PlayOptions;

// Starts the real program and plays it with mouse and keys, as somebody in front of it would.
//
//     TEST(Options, AreReachedFromTheMainPage) {
//         const int exitCode = PlayTarn([](Player& player) {
//             player.WaitUntil([] { return GameApp::Get()->menu != nullptr; });
//             player.Click(50, 40);
//             player.Photograph("options.png"); // to look at it, beside the test program's other files
//             player.Press(Player::Escape);
//         });
//         EXPECT_EQ(exitCode, 0);
//     }
//
// The player acts between two frames, while the program waits: everything in it may be looked at. When he is
// through, the program is asked to end. When it ends by itself before, because he used its exit button, say,
// he is stopped at his next move.
class Player {
public:
    enum Key {
        Escape = 1,
        Backspace = 14,
        Enter = 28,
        Space = 57,
        Up = 200,
        Left = 203,
        Right = 205,
        Down = 208
    };

    void Wait(int frames = 1) {
        for (int i = 0; i < frames; ++i) {
            frame.release();
            turn.acquire();
            if (programIsOver)
                throw ProgramIsOver();
        }
    }
    void WaitUntil(const std::function<bool()>& condition, double seconds = 20,
                   std::source_location caller = std::source_location::current()) {
#ifdef __SANITIZE_ADDRESS__
        seconds *= 5; // everything takes longer
#endif
        constexpr double slowest = 0.1; // of a picture: who is slow or stood still for a while gets more time
        double seen = ClockSeconds(), waited = 0;
        for (int frames = 0; !condition(); Wait(), ++frames) {
            if (waited > seconds) {
                ADD_FAILURE_AT(caller.file_name(), int(caller.line()))
                    << "waited in vain for " << seconds << " seconds";
                return;
            }
            // Twenty pictures a second are enough: more would only take the time of tests beside this one.
            if (GameApp* game = GameApp::Get(); game && game->clock.fixedStepMode)
                game->framesToSkip = std::max(game->framesToSkip, frames % (blinks + 1) ? 1u : 0u);
            else
                std::this_thread::sleep_for(std::chrono::duration<double>(seen + 0.05 - ClockSeconds()));
            const double now = ClockSeconds();
            waited += std::min(now - seen, slowest);
            seen = now;
        }
    }

    // Places are percentages of the screen, as windows have them.
    void PointAt(float x, float y) {
        for (int tries = 0; tries < 50; ++tries) {
            const N5wPoint at = N5wGetCursorPos();
            if (std::abs(at.x - x) < 0.2f && std::abs(at.y - y) < 0.2f)
                return;
            Push(0, x - at.x);
            Push(4, y - at.y);
            Wait();
            const N5wPoint now = N5wGetCursorPos(); // how far it goes depends on the mouse's settings
            const float wanted = std::hypot(x - at.x, y - at.y),
                        moved = std::hypot(now.x - at.x, now.y - at.y);
            if (moved > 0.01f)
                speed *= std::clamp(wanted / moved, 0.2f, 5.0f);
        }
        ADD_FAILURE() << "the cursor doesn't come to " << x << ", " << y;
    }
    void PointAt(const N5wWindow& window) {
        const N5wPoint corner = window.GetScreenPosition();
        const N5wRectangle& place = window.GetRectangle();
        PointAt(corner.x + place.Width() / 2, corner.y + place.Height() / 2);
    }

    template <typename... Place>
    void Click(const Place&... place) {
        PointAt(place...);
        InjectInput(InputKind::Mouse, 12, InputPressed);
        Wait(2);
        InjectInput(InputKind::Mouse, 12, 0);
        Wait(2);
    }
    // Within one frame, so that it is one on a busy machine, too.
    void DoubleClick(const N5wWindow& window) {
        PointAt(window);
        for (const std::uint32_t state : {InputPressed, 0u, InputPressed, 0u})
            InjectInput(InputKind::Mouse, 12, state);
        Wait(4);
    }

    // Keys are scan codes, see platform/input.h.
    void Press(int key) {
        InjectInput(InputKind::Keyboard, std::uint32_t(key), InputPressed);
        Wait(2);
        InjectInput(InputKind::Keyboard, std::uint32_t(key), 0);
        Wait(2);
    }
    void Type(const std::string& text) { // small letters, digits and blanks
        static constexpr std::string_view rows[] = {"1234567890", "qwertyuiop", "asdfghjkl", "zxcvbnm", " "};
        static constexpr int firstKeys[] = {2, 16, 30, 44, Space};
        for (const char letter : text)
            for (std::size_t row = 0; row < std::size(rows); ++row)
                if (const std::size_t column = rows[row].find(letter); column != std::string_view::npos)
                    Press(firstKeys[row] + int(column));
    }

    // While he waits with a fixed step: so many frames aren't drawn for each one that is.
    int blinks = 0;

    // What the last frame showed, as a PNG file in the folder in which the test began.
    void Photograph(const std::string& name) const {
        ReadPicture(DevGetDevice()).SavePng((startFolder / name).string());
    }

private:
    friend int PlayTarn(const std::function<void(Player&)>& play, const PlayOptions& options);
    struct ProgramIsOver {};

    void Push(std::uint32_t axis, float distance) {
        const int steps = int(std::lround(distance * speed));
        InjectInput(InputKind::Mouse, axis, std::uint32_t(steps ? steps : distance > 0 ? 1 : -1));
    }

    void Play(const std::function<void(Player&)>& play) {
        turn.acquire();
        hasBegun = !programIsOver;
        try {
            if (hasBegun)
                play(*this);
        } catch (const ProgramIsOver&) {
        }
        isThrough = true;
        frame.release();
    }

    void TakeTurn() { // on the program's side
        if (isThrough)
            return;
        turn.release();
        frame.acquire();
        if (isThrough && GameApp::Get())
            GameApp::Get()->requests.quit = true;
    }

    const std::filesystem::path startFolder = std::filesystem::current_path();
    std::binary_semaphore turn{0}, frame{0};
    bool hasBegun = false, isThrough = false, programIsOver = false;
    float speed = 3; // steps of the mouse for each per cent of the screen
};

struct PlayOptions {
    std::string commandLine{};
    bool again = false; // in the folder as the run before has left it
};

// A program that could not start leaves the end of its window in the queue, which dies with the process.
inline void ForgetMessages() {
    for (Message message; PeekMessage(message);) {
    }
}

// Returns the program's exit code.
inline int PlayTarn(const std::function<void(Player&)>& play, const PlayOptions& options = {}) {
    Player player;
    if (!options.again)
        LayOutGame();
    std::filesystem::current_path("game");
    ForgetMessages();
    std::thread hands([&] { player.Play(play); });
    const int exitCode = RunProgram(options.commandLine, [&] { player.TakeTurn(); });
    player.programIsOver = true;
    player.turn.release();
    hands.join();
    std::filesystem::current_path(player.startFolder);
    EXPECT_TRUE(player.hasBegun || exitCode != 0) << "not played: another copy runs, or a signal came";
    return exitCode;
}
