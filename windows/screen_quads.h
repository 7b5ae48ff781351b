#pragma once

#include "engine/render/effect.h"

#include <vector>

// Pictures that lie over the scene. Places are parts of the screen from its left upper corner, lengths are
// parts of its width: a square stays one on a 4:3 screen.
class ScreenQuads {
public:
    explicit ScreenQuads(const char* effectName);
    ~ScreenQuads();
    ScreenQuads(const ScreenQuads&) = delete;
    ScreenQuads& operator=(const ScreenQuads&) = delete;

    struct Part { // of a picture
        float left = 0, top = 0, width = 1, height = 1;
    };
    struct Shape {
        float x, y; // its middle
        float width, height;
        float angle = 0; // radians, clockwise
        DWORD colour = 0xFFFFFFFF;
        Part shown{};
    };
    void Add(const Shape& shape);
    // The corners of a frame, each a picture of so many pixels. The frame grows by some pixels.
    void AddCorners(const Shape& frame, float pixels, float growth);

    void Draw(IDirect3DTexture9* texture); // all that was added, with one picture; nothing without it

    static constexpr float Aspect = 4.f / 3;

private:
    struct Vertex {
        float x, y, z, w;
        D3DCOLOR colour;
        float u, v;
    };
    static constexpr std::size_t BufferSize = 288; // vertices
    void AddPixels(float x, float y, float width, float height, float angle, DWORD colour, const Part& shown);

    const EffectHolder effect;
    IDirect3DVertexBuffer9* buffer = nullptr;
    std::vector<Vertex> vertices;
};
