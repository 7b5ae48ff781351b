#pragma once

#include "engine/core/matrix.h"
#include "platform/graphics.h"
#include "platform/graphics/held.h"

#include <array>

// Puts the device back to what it was: every state, the textures and shaders, the transforms and what is
// drawn to. For work on the whole picture, which may come at any moment of a frame.
class KeptStates {
public:
    KeptStates();
    ~KeptStates();
    KeptStates(const KeptStates&) = delete;
    KeptStates& operator=(const KeptStates&) = delete;

private:
    static constexpr DWORD RenderStates = 210, Stages = 4, StageStates = 33, SamplerStates = 14;

    struct Stage {
        std::array<DWORD, StageStates> states{};
        std::array<DWORD, SamplerStates> sampler{};
        graphics::Held<IDirect3DBaseTexture9> texture;
        D3DMATRIX transform{};
    };

    std::array<DWORD, RenderStates> states{};
    std::array<Stage, Stages> stages;
    graphics::Held<IDirect3DSurface9> target, depth;
    graphics::Held<IDirect3DVertexShader9> vertexShader;
    graphics::Held<IDirect3DPixelShader9> pixelShader;
    N5mMatrix world, view, projection;
    int perspective = 0;
};
