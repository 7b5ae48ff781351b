#pragma once

#include "people/model_render.h"
#include "player/hologram.h"
#include "windows/screen_quads.h"

class LiveObject;
class N5tNode;
class ShipTarn;
class dmLocationObject;

// What the player has selected, as it would be seen from his ship near by.
class TargetPicture {
public:
    explicit TargetPicture(const ShipTarn& ship)
        : ship(ship)
        , quads("Hud") {}

    void Draw(const dmLocationObject& record, float x, float y,
              float width); // its middle; parts of the screen

private:
    IDirect3DTexture9* Render(const LiveObject& object, N5tNode& model);
    void WriteNothing(float x, float y) const;

    const ShipTarn& ship;
    ScreenQuads quads;
    ModelRender render;
    Hologram hologram;
};
