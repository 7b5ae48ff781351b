#pragma once

#include "engine/render/texture_holder.h"
#include "windows/screen_quads.h"

class ShipTarn;

// Round instruments, on the screen or on a target of their own. Places are parts of its width and height; a
// dial of the size 1 is as high as it.
class Dials {
public:
    explicit Dials(const ShipTarn& ship);

    void DrawRing(float x, float y, float size);
    void DrawHorizon(float x, float y, float size); // of the ground, as the ship leans

private:
    void AddBox(float x, float y, float width, float height, DWORD colour, float angle = 0);
    void AddDisc(float x, float y, float diameter, DWORD colour);

    const ShipTarn& ship;
    ScreenQuads quads;
    const TextureHolder plain, ring;
};
