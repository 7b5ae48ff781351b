#pragma once

#include "engine/gui/drawn_window.h"

// A textured quad, the look of most windows. The texture's rectangle is left, right, top, bottom in parts of
// the texture.
class N5wTextureText : public N5wgWindow {
public:
    N5wTextureText(int identifier, const char* name, const N5wRectangle& place,
                   const N5wRectangle& textureRectangle, IDirect3DTexture9* texture);
    void OnDraw() override;

private:
    N5wStrip quad;
};

// The same with a second set of texture coordinates, for effects that mix two textures.
class N5wTextureText2TexCoord : public N5wgWindow {
public:
    N5wTextureText2TexCoord(int identifier, const char* name, const N5wRectangle& place,
                            const N5wRectangle& textureRectangle, const N5wRectangle& secondRectangle,
                            IDirect3DTexture9* texture);
    void OnDraw() override;

private:
    N5wStrip quad;
};

struct N5wStateTextures {
    IDirect3DTexture9* normal = nullptr;
    IDirect3DTexture9* focused = nullptr;
    IDirect3DTexture9* pressed = nullptr;
    IDirect3DTexture9* focusedPressed = nullptr;
    IDirect3DTexture9* disabled = nullptr;
};

using N5wStateColours = std::array<DWORD, 6>; // by the state's value

// A quad with a texture or a colour for each state. The base of buttons.
class N5wTextureWindow : public N5wgWindow {
public:
    N5wTextureWindow(int identifier, const char* name, const N5wRectangle& place,
                     const N5wRectangle& textureRectangle, const N5wStateTextures& stateTextures);
    // Plain. A colour without alpha shows nothing.
    N5wTextureWindow(int identifier, const char* name, const N5wRectangle& place,
                     const N5wStateColours& colours);
    void OnDraw() override;

    N5wStateColours stateColours = {};

private:
    N5wStrip quad;
    bool textured;
};
