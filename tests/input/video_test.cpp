/*
 * Plays short films made by ffmpeg through PlayVideo and checks how long they run, what they leave
 * on the canvas, what is heard and what ends them early. The fixture makes the films once for all
 * tests; Play returns the seconds that passed and keeps the result in exitCode, which stays empty
 * unless the program was told to quit.
 */
#include "app/video/play_video.h"
#include "game/input/input_system.h"
#include "platform/clock.h"
#include "platform/window.h"
#include "tests/platform/canvas.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <cstdlib>
#include <fstream>
#include <thread>
#include <vector>

namespace {

class Videos : public testing::Test {
protected:
    Window window{"film", 64, 64, false};
    Canvas canvas{window.Handle()};

    static void SetUpTestSuite() {
        // film.avi has pictures and sound, song.avi takes just the sound from the second input,
        // and long.avi lasts 100 seconds, so that skipping it is easily told from playing it
        // through.
        const char* make = "ffmpeg -loglevel error -y -f lavfi -i color=red:s=64x64:r=25:d=3 "
                           "-f lavfi -i sine=441:d=3:r=22050 -c:v mpeg4 -c:a pcm_s16le film.avi "
                           "-map 1 -c:a pcm_s16le song.avi "
                           "&& ffmpeg -loglevel error -y -f lavfi -i color=red:s=64x64:r=1:d=100 long.avi";
        ASSERT_EQ(std::system(make), 0);
    }

    double Play(const char* file, N5InputSystem* input = nullptr) {
        const double begin = ClockSeconds();
        exitCode = PlayVideo(file, window, *canvas.Get(), input);
        return ClockSeconds() - begin;
    }
    std::optional<int> exitCode;
};

} // namespace

TEST_F(Videos, PlayToTheirEnd) {
    EXPECT_GT(Play("film.avi"), 2.8);
    EXPECT_FALSE(exitCode);
    EXPECT_GT(canvas.At(8, 8) >> 16, 200u);
    EXPECT_GT(Play("song.avi"), 2.8) << "without pictures";
}

TEST_F(Videos, AreSilentBehindAnotherWindow) {
    setenv("SDL_AUDIODRIVER", "disk", 1); // writes down what is heard
    setenv("SDL_DISKAUDIOFILE", "heard.raw", 1);
    for (const bool isInFront : {true, false}) {
        PostMessage(window, WM_ACTIVATE, isInFront);
        Play("song.avi");
        std::ifstream file("heard.raw", std::ios::binary);
        std::vector<float> heard(44100 * 2);
        // A second of sound is 44100 stereo pairs of floats, 352800 bytes. The first one is
        // skipped and the next examined; if the file were too short, the read would fail and the
        // zeros in the buffer could not pass for silence.
        file.seekg(44100 * 2 * sizeof(float)); // a second later
        file.read(reinterpret_cast<char*>(heard.data()), std::streamsize(heard.size() * sizeof(float)));
        EXPECT_TRUE(file);
        EXPECT_EQ(std::ranges::max(heard) > 0.001f, isInFront);
    }
    setenv("SDL_AUDIODRIVER", "dummy", 1);
}

TEST_F(Videos, BrokenOnesArePassedOver) {
    std::ofstream("broken.avi") << std::string(5000, 'n');
    for (const char* file : {"broken.avi", "missing.avi"}) {
        Play(file);
        EXPECT_FALSE(exitCode) << file;
    }
}

TEST_F(Videos, KeysSkipThem) {
    const auto later = [](auto action) {
        return std::thread([action] {
            SleepMilliseconds(300);
            action();
        });
    };
    constexpr double Soon = 50; // seconds, half of the film
    // Set just before the space bar is posted. If 'A' had ended the film, Play would return with
    // this still false. The thread refers to it, so it is joined before the test goes on.
    std::atomic<bool> pressedSpace = false;
    PostMessage(window, WM_KEYDOWN, 'A');
    std::thread space = later([&] {
        pressedSpace = true;
        PostMessage(window, WM_KEYDOWN, ' ');
    });
    EXPECT_LT(Play("long.avi"), Soon);
    EXPECT_TRUE(pressedSpace) << "another key skips nothing";
    space.join();

    // During a game the keys go through its input system, which keeps its handler.
    N5InputSystem input(window);
    input.Acquire();
    int heard = 0;
    const auto hear = [](std::uint32_t, std::int32_t, float, void* heard) {
        return ++*static_cast<int*>(heard);
    };
    input.SetEventCallback({hear, &heard});
    std::thread escape = later([] { InjectInput(InputKind::Keyboard, 1, InputPressed); });
    EXPECT_LT(Play("long.avi", &input), Soon);
    escape.join();
    // Escape ended the film, yet the game's handler did not hear it: PlayVideo listens with
    // another handler meanwhile and then sets this one again, as the next check shows.
    EXPECT_EQ(heard, 0);
    EXPECT_EQ(input.SetEventCallback({}).context, &heard);

    std::thread quit = later([] { PostQuitMessage(3); });
    EXPECT_LT(Play("long.avi"), Soon);
    quit.join();
    EXPECT_EQ(exitCode, 3);
}
