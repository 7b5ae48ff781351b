#pragma once

#include <memory>

class GameApp;

// Moves the picture while the main thread is inside a long step.
class LoadingScreen {
public:
    enum Mode { Progress = 0, Hyperjump = 1, FadeToBlack = 2, RotatingFade = 3 };

    virtual ~LoadingScreen() = default;

    virtual void Resume(Mode mode) = 0; // nothing changes while it runs already
    virtual void Suspend() = 0;
    virtual bool IsRunning() const = 0;
};

// Null when there is none in this program.
std::unique_ptr<LoadingScreen> MakeLoadingScreen(GameApp& game);
