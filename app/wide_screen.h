#pragma once

#include "engine/render/effect.h"

// The black bars of cut scenes, which slide in from above and below.
class WideScreen {
public:
    WideScreen();
    ~WideScreen();
    WideScreen(const WideScreen&) = delete;
    WideScreen& operator=(const WideScreen&) = delete;

    void Show() { shown = true; }
    void Hide() { shown = false; }
    void HideAtOnce() {
        shown = false;
        offset = 0;
    }

    void Update(float frameTime); // a full second from end to end
    void Draw();

    float GetOffset() const { return offset; } // 0 to 0.25 of half the screen's height

private:
    EffectHolder effect;
    IDirect3DVertexBuffer9* bars = nullptr;
    IDirect3DVertexDeclaration9* declaration = nullptr;
    bool shown = false;
    float offset = 0;
};
