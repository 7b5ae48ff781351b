#pragma once

#include "windows/screen_quads.h"

class RunningGame;

// A row of arrows from the middle of the screen: how the mouse turns the ship, the longer the harder.
class SteeringArrows {
public:
    explicit SteeringArrows(RunningGame& game);
    ~SteeringArrows();
    SteeringArrows(const SteeringArrows&) = delete;
    SteeringArrows& operator=(const SteeringArrows&) = delete;

    void Draw(float cursorX, float cursorY); // per cent of the screen, 50 and 50 is straight on

private:
    RunningGame& game;
    ScreenQuads quads;
    IDirect3DTexture9 *arrow = nullptr, *lastArrow = nullptr;

    int most = 3;
    float radius = 1.5f, size = 3.5f, step = 2.5f; // per cent of the screen
};
