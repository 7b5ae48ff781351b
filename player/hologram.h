#pragma once

#include "effects/screen_pass.h"
#include "engine/core/vector.h"
#include "engine/render/effect.h"
#include "engine/render/render_targets.h"

// Shows a picture as a hologram: behind lines that run over it, with noise, and light around it.
class Hologram {
public:
    Hologram();
    ~Hologram();
    Hologram(const Hologram&) = delete;
    Hologram& operator=(const Hologram&) = delete;

    struct Look {
        N5mVector colour;      // of the light that is added
        float lines = 80;      // over the whole height
        bool turnsOver = true; // as pictures from files are stored
    };
    void Show(IDirect3DTexture9& picture, const Look& look);
    IDirect3DTexture9* GetPicture() const {
        return isShown ? targets->Own(1) : nullptr;
    } // until the next one

    // For those who show it in many frames: a copy of the last one, made when all of it has long been drawn.
    void Keep();
    IDirect3DTexture9* GetKept() const { return isKept ? targets->Own(2) : nullptr; }

private:
    void Paint(N5xEffect& effect, IDirect3DTexture9& from, IDirect3DTexture9& into) const;

    const EffectHolder plane, glow;
    const ScreenQuad quad;
    RenderTargetSet* targets = nullptr;
    bool isShown = false, isNew = false, isKept = false;
};
