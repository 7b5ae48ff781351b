#pragma once

#include "people/model_render.h"
#include "player/hologram.h"

#include <memory>

class RunningGame;

// Somebody without a picture of his own is a stranger.
inline constexpr char StrangerModel[] = "Models\\Characters\\Unknown_TH\\Unknown_TH.N5T",
                      StrangerAnimation[] = "Animations\\TalkingHeads\\Unknown_TH\\Unknown_TH.N5A";

// The head of whoever is on the phone, as a hologram that talks.
class CallerFace {
public:
    explicit CallerFace(RunningGame& game)
        : game(game) {}

    void Load();             // the game's settings: authors may look at a head without a call
    void Render(float time); // once a frame
    IDirect3DTexture9* GetPicture() const { return hologram ? hologram->GetKept() : nullptr; }

private:
    struct Look {
        N5String model, animation, lips;
    };
    Look FindLook() const;
    void MoveMouth(const N5String& lips);

    RunningGame& game;
    std::string testModel, testAnimation;
    ModelRender head;
    N5String voice;                     // that the head speaks
    float unseen = 0;                   // seconds since its last picture
    bool isReady = false;               // has been drawn, unseen
    std::unique_ptr<Hologram> hologram; // while somebody is seen
};
