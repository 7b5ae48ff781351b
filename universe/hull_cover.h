#pragma once

#include "engine/core/vector.h"
#include "engine/render/node.h"
#include "platform/graphics/held.h"

class ArtificialObjectList;
class IDirect3DPixelShader9;
class IDirect3DVertexShader9;

// A station near by hides much of a planet, whose clouds take as long to draw where nobody sees them. So its
// hull gets depths in front of everything before the planet is drawn. They have to go before the station
// comes.
class HullCover {
public:
    HullCover();

    // With the matrices with which the objects will be drawn. The camera's place is metres. False when none
    // is so near.
    bool Draw(const ArtificialObjectList& objects, const TVector<double>& camera) const;

private:
    int DrawMesh(N5tNode& mesh, int code) const;

    const graphics::Held<IDirect3DVertexShader9> vertexShader;
    const graphics::Held<IDirect3DPixelShader9> pixelShader;
};
