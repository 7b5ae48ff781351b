#pragma once

#include "engine/render/effect.h"

class RunningGame;

// After the end of a game the picture fades to black, and then the menu comes back.
class EndGameScreenTask {
public:
    explicit EndGameScreenTask(RunningGame& game);
    ~EndGameScreenTask();
    EndGameScreenTask(const EndGameScreenTask&) = delete;
    EndGameScreenTask& operator=(const EndGameScreenTask&) = delete;

    void Start() { active = true; }
    void Reset() {
        active = false;
        fade = 0;
    }
    void Tick(float frameTime);
    void Render();

private:
    RunningGame& game;
    EffectHolder effect;
    IDirect3DVertexBuffer9* quad = nullptr;
    bool active = false;
    float fade = 0; // stays 1 until the next game
};
