#pragma once

#include "engine/gui/texture_window.h"

// A texture of which as much is seen as the value says. It is cut off, never squeezed.
class N5wProgressBar : public N5wWindow {
public:
    N5wProgressBar(int identifier, const char* name, const N5wRectangle& place,
                   const N5wRectangle& textureRectangle, IDirect3DTexture9* texture);
    void OnDraw() override;

    float value = 1; // 0 to 1, from the left
    N5wTextureWindow bar;

protected:
    void DrawBar(const N5mMatrix& cut, const N5mMatrix& textureCut);

    N5wRectangle textureRectangle;
};

// The same from the bottom up.
class N5wVerticalProgressBar : public N5wProgressBar {
public:
    using N5wProgressBar::N5wProgressBar;
    void OnDraw() override;
};
