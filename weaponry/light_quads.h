#pragma once

#include "engine/core/vector.h"
#include "engine/render/effect.h"

#include <vector>

// Light with a picture, in the frame of whoever is drawn: lines that turn towards the camera, and spots that
// face it. All that was added goes in one call.
class LightQuads {
public:
    LightQuads(); // in a scene

    struct Strip { // of the picture; beyond 1 it begins anew
        float begin = 0, end = 1;
    };
    void AddLine(const N5mVector& from, const N5mVector& to, float width, float strength, const Strip& strip);
    void AddLine(const N5mVector& from, const N5mVector& to, float width, float strength) {
        AddLine(from, to, width, strength, {});
    }
    void AddSpot(const N5mVector& place, float size, float strength);
    // A gun's. Whoever sits beside it still sees where he aims; then the answer is false.
    bool AddMuzzle(const N5mVector& place, float size, float strength);
    void Draw(IDirect3DTexture9* texture);

private:
    struct Vertex {
        N5mVector place;
        D3DCOLOR colour;
        float u, v;
    };
    void AddQuad(const Vertex (&corners)[4]);
    void AddPiece(const N5mVector& from, const N5mVector& to, float width, float strength,
                  const Strip& strip);

    N5mVector eye;
    float pixel = 0; // metres at a distance of one
    std::vector<Vertex> vertices;
};
