#pragma once

struct IDirect3DTexture9;

// What happens to the whole picture after it was drawn.
class ScreenEffect {
public:
    virtual ~ScreenEffect() = default;

    // Where things draw how they bend the picture behind them.
    virtual IDirect3DTexture9* GetSceneTexture() = 0;
};
