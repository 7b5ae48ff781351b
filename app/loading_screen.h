#pragma once

#include "platform/threads.h"

#include <atomic>
#include <cstdint>

class GameApp;

// Keeps the picture moving while the main thread is inside a long step: a thread of its own draws about
// twenty times a second.
//
// It draws while it holds the game's loading lock. The main thread takes that lock around everything that
// these pictures use, and never within a scene of its own: there it holds the device, which the other one
// waits for.
class LoadingScreen {
public:
    enum Mode { Progress = 0, Hyperjump = 1, FadeToBlack = 2, RotatingFade = 3 };

    explicit LoadingScreen(GameApp& game);
    ~LoadingScreen();
    LoadingScreen(const LoadingScreen&) = delete;
    LoadingScreen& operator=(const LoadingScreen&) = delete;

    // For the main thread.
    void ShowProgress(); // from the bar's beginning
    // Nothing changes while it runs already. It wants to be seen for so many seconds, see IsTooShort.
    void Resume(Mode mode, double shortest = 0);
    void Suspend(); // once the picture at work is finished
    void Finish();  // the same, with a full bar where there is one
    bool IsRunning() const { return running; }
    bool IsTooShort() const { return running && Elapsed() < shortest * 1000; }

private:
    void Run();
    void DrawPicture();
    void DrawProgress();
    void DrawHyperjump();
    void DrawFade();
    void DrawRotation();
    std::uint32_t Elapsed() const; // milliseconds in this mode

    GameApp& game;
    std::atomic<Mode> mode = Progress;
    std::uint32_t startTime = 0;
    double shortest = 0;
    int lastStep = 0; // of the fade, tenths of a second
    bool running = false;
    std::atomic<bool> ending = false;
    Thread thread; // the last member: it uses the others
};
