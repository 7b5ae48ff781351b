#pragma once

#include "interiors/model_render.h"
#include "player/hologram.h"

#include <memory>

class GameApp;

// The head of whoever is on the phone, as a hologram that talks.
class CallerFace {
public:
    explicit CallerFace(GameApp& game)
        : game(game) {}

    void Load();             // the game's settings: authors may look at a head without a call
    void Render(float time); // once a frame
    IDirect3DTexture9* GetPicture() const { return hologram ? hologram->GetKept() : nullptr; }

private:
    struct Look {
        N5String model, animation;
    };
    Look FindLook() const;
    void MoveMouth();

    GameApp& game;
    std::string testModel, testAnimation;
    ModelRender head;
    N5String voice;                     // that the head speaks
    float unseen = 0;                   // seconds since its last picture
    std::unique_ptr<Hologram> hologram; // while somebody is seen
};
