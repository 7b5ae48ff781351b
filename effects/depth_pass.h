#pragma once

#include "effects/bone_shader.h"
#include "effects/kept_states.h"
#include "effects/screen_effect.h"
#include "platform/graphics/held.h"

#include <array>
#include <optional>

// Draws meshes so that they leave nothing but how far they are out of focus, as alpha.
class DepthPass {
public:
    DepthPass();

    // Into this texture, until End.
    const DrawCallback* Begin(IDirect3DTexture9& texture, const DofParameters& dof, float focus, float range);
    void End() { kept.reset(); }

private:
    int Draw(N5tNode& node, int code);

    std::array<graphics::Held<IDirect3DVertexShader9>, MostBones + 1> vertexShaders; // by the number of bones
    graphics::Held<IDirect3DPixelShader9> pixelShader;
    std::optional<KeptStates> kept; // from Begin to End
    const DrawCallback callback;
};
