#pragma once

#include "platform/graphics.h"
#include "platform/graphics/buffers.h"
#include "platform/graphics/held.h"
#include "platform/graphics/textures.h"
#include "platform/graphics/vertex_layout.h"

#include <array>
#include <cstring>

namespace graphics {

constexpr unsigned stageCount = 8, samplerCount = 16, streamCount = 16, lightCount = 8, clipPlaneCount = 6;
constexpr unsigned vertexConstantCount = 256, pixelConstantCount = 224;

// What a change of a state makes stale. The next draw brings only that up to date.
enum Change : std::uint32_t {
    ChangedVertexStage = 1 << 0,
    ChangedPixelStage = 1 << 1,
    ChangedTransforms = 1 << 2, // world, view, projection, material
    ChangedLights = 1 << 3,
    ChangedTextureMatrices = 1 << 4,
    ChangedStageConstants = 1 << 5,
    ChangedShared = 1 << 6,
    ChangedBlending = 1 << 7,
    ChangedDepth = 1 << 8,
    ChangedStencil = 1 << 9,
    ChangedRaster = 1 << 10,
    ChangedVertexConstants = 1 << 11,
    ChangedPixelConstants = 1 << 12,
    ChangedTextures = 1 << 13,
    ChangedTargets = 1 << 14,
    ChangedEverything = (1 << 15) - 1,
    ChangedConstants = ChangedTransforms | ChangedLights | ChangedTextureMatrices | ChangedStageConstants |
                       ChangedShared | ChangedVertexConstants | ChangedPixelConstants,
};

using Vector4 = std::array<float, 4>;

struct Light {
    Light();
    D3DLIGHT9 values{}; // until it is set: white, along z
    bool enabled = false;
};

struct Stream {
    Held<VertexBuffer> buffer;
    unsigned offset = 0, stride = 0;
};

// All that a program can set on the device, as it was set.
struct DeviceState {
    DeviceState();

    std::array<DWORD, 210> render{};
    std::array<std::array<DWORD, 33>, stageCount> stages{};
    std::array<std::array<DWORD, 14>, samplerCount> samplers{};
    std::array<Held<IDirect3DBaseTexture9>, samplerCount> textures;

    D3DMATRIX world, view, projection;
    std::array<D3DMATRIX, stageCount> textureMatrices;
    D3DMATERIAL9 material{};
    std::vector<Light> lights; // any number, of which the first eight that are on count
    std::array<Vector4, clipPlaneCount> clipPlanes{};

    std::array<Vector4, vertexConstantCount> vertexConstants{};
    std::array<Vector4, pixelConstantCount> pixelConstants{};

    Held<IDirect3DVertexShader9> vertexShader;
    Held<IDirect3DPixelShader9> pixelShader;

    std::array<Stream, streamCount> streams;
    Held<IndexBuffer> indices;
    DWORD fvf = 0;
    Held<VertexDeclaration> declaration;
    std::shared_ptr<const VertexLayout> layout; // of the one that was set last

    TextureStorage::Size targetSize{};

    bool IsOn(DWORD state) const { return render[state] != 0; }
    bool UsesDepth() const { return IsOn(D3DRS_ZENABLE) || IsOn(D3DRS_STENCILENABLE); }
    float AsFloat(DWORD state) const {
        float value;
        std::memcpy(&value, &render[state], sizeof value);
        return value;
    }
};

// The changes that a render, stage or sampler state brings.
std::uint32_t ChangeOfRenderState(DWORD state);
std::uint32_t ChangeOfStageState(DWORD state);

} // namespace graphics
