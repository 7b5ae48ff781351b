#pragma once

#include "effects/drawing.h"

#include <span>
#include <vector>

// Draws many pictures that face the camera at once: puffs of smoke, each with its own size and colour.
class SpriteBatch {
public:
    static constexpr std::size_t Most = 3000; // in one draw

    struct Sprite {
        N5mVector place; // where the scene is drawn, as sizes in metres
        float width, height;
        D3DCOLOR colour;  // added to the texture's; the alpha is a part of the texture's
        float angle = 0;  // radians
        int quarter = -1; // of a texture that holds four pictures, 0 to 3
    };

    void Draw(std::span<const Sprite> sprites, IDirect3DTexture9* texture, const N5mMatrix& view,
              const N5mVector& light = {1, 1, 1});

    // Those of the half that is being drawn, see near_far_split.h.
    void DrawHalf(std::vector<Sprite> sprites, IDirect3DTexture9* texture, const N5mMatrix& view,
                  const N5mVector& light = {1, 1, 1});

private:
    struct Vertex {
        N5mVector position;
        D3DCOLOR colour;
        float u, v;
    };
    void DrawSome(std::span<const Sprite> sprites, const N5mMatrix& cameraRotation);

    VertexBufferHolder vertices;
};
