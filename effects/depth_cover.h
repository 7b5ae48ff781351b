#pragma once

#include "engine/render/node.h"
#include "platform/graphics/held.h"

#include <functional>

class IDirect3DPixelShader9;
class IDirect3DVertexShader9;

// Writes the depths of what hides much of a picture before all that lies behind it is drawn, which takes as
// long where nobody sees it.
class DepthCover {
public:
    // Only meshes that are worth it; none: all whose material hides everything. Depths are multiplied.
    using Choice = bool (*)(const N5tNode& mesh);
    explicit DepthCover(float depth, Choice isWorthIt = nullptr);

    // With the matrices and the poses with which they will be drawn: the callback is for them.
    void Draw(const std::function<void(const DrawCallback& callback)>& drawAll) const;

private:
    int DrawMesh(N5tNode& mesh, int code) const;

    const float depth;
    const Choice isWorthIt;
    const graphics::Held<IDirect3DVertexShader9> vertexShader;
    const graphics::Held<IDirect3DPixelShader9> pixelShader;
};
