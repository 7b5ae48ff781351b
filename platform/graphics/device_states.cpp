/*
 * Stores the states, textures, transforms, lights, shaders and constants that a program sets, and
 * notes in changes what the next draw has to refresh. A setter checks its arguments, writes into
 * state and adds Change bits; a getter reads the same state back and leaves changes alone. Many
 * setters compare first, so a repeated value adds no bits. Each Device method here holds the
 * context's lock throughout, which keeps state and changes in step. A refused call returns
 * D3DERR_INVALIDCALL and leaves the stored state as it was.
 */
#include "platform/graphics/device.h"

#include <algorithm>
#include <span>

namespace graphics {
namespace {

// SetLight and LightEnable grow the list up to the index they are given, so this bounds its size:
// 1023 is the highest index accepted.
constexpr DWORD mostLights = 1024;

// Returns a pointer into the given state, or null for a transform that is not kept, which the
// callers turn into D3DERR_INVALIDCALL. D3DTS_TEXTURE3 gives textureMatrices[3]; of the world
// matrices only the first is known, so D3DTS_WORLDMATRIX(1) gives null.
D3DMATRIX* FindMatrix(DeviceState& state, DWORD transform) {
    switch (transform) {
    case D3DTS_VIEW:
        return &state.view;
    case D3DTS_PROJECTION:
        return &state.projection;
    case D3DTS_WORLD:
        return &state.world;
    default:
        return transform >= D3DTS_TEXTURE0 && transform <= D3DTS_TEXTURE7
                   ? &state.textureMatrices[transform - D3DTS_TEXTURE0]
                   : nullptr;
    }
}

// Expects a transform that FindMatrix has accepted, because the default takes whatever is left for
// a texture matrix. The view marks the lights too; the world matrix does not.
std::uint32_t ChangeOfTransform(DWORD transform) {
    switch (transform) {
    case D3DTS_VIEW:
        return ChangedTransforms | ChangedLights;
    case D3DTS_PROJECTION:
        return ChangedTransforms | ChangedPixelStage; // the kind of fog depends on it
    case D3DTS_WORLD:
        return ChangedTransforms;
    default:
        return ChangedTextureMatrices;
    }
}

using Constants = std::span<Vector4>;

// Copies whole registers or nothing. Subtracting after the first test keeps the sum from wrapping:
// of 256 registers, start 250 with 6 vectors fits and 7 is refused, and so is a count of
// 0xFFFFFFFF, though 250 plus that would wrap to 249.
HRESULT Write(Constants constants, UINT start, const float* data, UINT vectors) {
    if (!data || start > constants.size() || vectors > constants.size() - start)
        return D3DERR_INVALIDCALL;
    std::memcpy(constants.data() + start, data, vectors * sizeof(Vector4));
    return D3D_OK;
}

HRESULT Read(Constants constants, UINT start, float* data, UINT vectors) {
    if (!data || start > constants.size() || vectors > constants.size() - start)
        return D3DERR_INVALIDCALL;
    std::memcpy(data, constants.data() + start, vectors * sizeof(Vector4));
    return D3D_OK;
}

} // namespace

// Sets are mostly repeats: what stays the same costs nothing at the next draw.
HRESULT Device::SetRenderState(DWORD index, DWORD value) {
    LockGuard guard(*context);
    // The array has 210 entries because the highest render state, D3DRS_BLENDOPALPHA, is number
    // 209. Unused numbers below that are accepted and stored.
    if (index >= state.render.size())
        return D3DERR_INVALIDCALL;
    if (state.render[index] != value) {
        state.render[index] = value;
        changes |= ChangeOfRenderState(index);
    }
    return D3D_OK;
}

HRESULT Device::GetRenderState(DWORD index, DWORD* value) {
    LockGuard guard(*context);
    if (index >= state.render.size() || !value)
        return D3DERR_INVALIDCALL;
    *value = state.render[index];
    return D3D_OK;
}

HRESULT Device::SetTextureStageState(DWORD stage, DWORD index, DWORD value) {
    LockGuard guard(*context);
    // The stage must be tested first, since the second test already indexes with it.
    if (stage >= stageCount || index >= state.stages[stage].size())
        return D3DERR_INVALIDCALL;
    if (state.stages[stage][index] != value) {
        state.stages[stage][index] = value;
        changes |= ChangeOfStageState(index);
    }
    return D3D_OK;
}

HRESULT Device::GetTextureStageState(DWORD stage, DWORD index, DWORD* value) {
    LockGuard guard(*context);
    if (stage >= stageCount || index >= state.stages[stage].size() || !value)
        return D3DERR_INVALIDCALL;
    *value = state.stages[stage][index];
    return D3D_OK;
}

HRESULT Device::SetSamplerState(DWORD sampler, DWORD index, DWORD value) {
    LockGuard guard(*context);
    if (sampler >= samplerCount || index >= state.samplers[sampler].size())
        return D3DERR_INVALIDCALL;
    if (state.samplers[sampler][index] != value) {
        state.samplers[sampler][index] = value;
        // Whichever sampler state it was, the same bit is set; the shader stages are not touched.
        changes |= ChangedTextures;
    }
    return D3D_OK;
}

HRESULT Device::GetSamplerState(DWORD sampler, DWORD index, DWORD* value) {
    LockGuard guard(*context);
    if (sampler >= samplerCount || index >= state.samplers[sampler].size() || !value)
        return D3DERR_INVALIDCALL;
    *value = state.samplers[sampler][index];
    return D3D_OK;
}

HRESULT Device::SetTexture(DWORD sampler, IDirect3DBaseTexture9* texture) {
    LockGuard guard(*context);
    if (sampler >= samplerCount)
        return D3DERR_INVALIDCALL;
    auto& bound = state.textures[sampler];
    if (bound.Get() == texture)
        return D3D_OK;
    // The stages' texts depend on whether there is a texture, and of which kind.
    const TextureStorage* before = StorageOf(bound.Get());
    // Both kinds are read before the slot is reassigned, since letting go of the old texture may
    // destroy it. Going from one texture to another of the same kind leaves the pixel stage valid;
    // going to or from null does not.
    const TextureStorage* after = StorageOf(texture);
    if (!before || !after || before->Kind() != after->Kind())
        changes |= ChangedPixelStage;
    bound = Held<IDirect3DBaseTexture9>(texture);
    return D3D_OK;
}

// The caller receives a reference of its own and must release it; SavedSlots::Save does so by
// adopting it. An empty sampler succeeds too.
HRESULT Device::GetTexture(DWORD sampler, IDirect3DBaseTexture9** texture) {
    LockGuard guard(*context);
    if (sampler >= samplerCount || !texture)
        return D3DERR_INVALIDCALL;
    *texture = state.textures[sampler].Counted();
    return D3D_OK;
}

HRESULT Device::SetTransform(DWORD transform, const D3DMATRIX* matrix) {
    LockGuard guard(*context);
    D3DMATRIX* target = FindMatrix(state, transform);
    if (!target || !matrix)
        return D3DERR_INVALIDCALL;
    // Compares bytes, not numbers, so 0.0 against -0.0 counts as a change. That costs a refresh at
    // most and never misses one.
    if (std::memcmp(target, matrix, sizeof *matrix) != 0) {
        *target = *matrix;
        changes |= ChangeOfTransform(transform);
    }
    return D3D_OK;
}

HRESULT Device::GetTransform(DWORD transform, D3DMATRIX* matrix) {
    LockGuard guard(*context);
    const D3DMATRIX* source = FindMatrix(state, transform);
    if (!source || !matrix)
        return D3DERR_INVALIDCALL;
    *matrix = *source;
    return D3D_OK;
}

HRESULT Device::SetClipPlane(DWORD index, const float* plane) {
    LockGuard guard(*context);
    if (index >= clipPlaneCount || !plane)
        return D3DERR_INVALIDCALL;
    std::copy_n(plane, 4, state.clipPlanes[index].begin());
    // Set without comparing, so repeating the same plane still marks the shared values.
    changes |= ChangedShared;
    return D3D_OK;
}

HRESULT Device::SetMaterial(const D3DMATERIAL9* material) {
    LockGuard guard(*context);
    if (!material)
        return D3DERR_INVALIDCALL;
    state.material = *material;
    changes |= ChangedTransforms; // they share a block
    return D3D_OK;
}

HRESULT Device::GetMaterial(D3DMATERIAL9* material) {
    LockGuard guard(*context);
    return Give(state.material, material);
}

// Replaces the light's values but keeps whether it is on. Marks the vertex stage besides the
// lights, and does so even when nothing differs.
HRESULT Device::SetLight(DWORD index, const D3DLIGHT9* light) {
    LockGuard guard(*context);
    if (!light || index >= mostLights || light->Type < D3DLIGHT_POINT || light->Type > D3DLIGHT_DIRECTIONAL)
        return D3DERR_INVALIDCALL;
    // Setting light 5 in an empty list creates six: 0 to 4 get the start values and stay off. The
    // list only grows here.
    if (index >= state.lights.size())
        state.lights.resize(index + 1);
    state.lights[index].values = *light;
    changes |= ChangedLights | ChangedVertexStage;
    return D3D_OK;
}

HRESULT Device::LightEnable(DWORD index, BOOL enable) {
    LockGuard guard(*context);
    if (index >= mostLights)
        return D3DERR_INVALIDCALL;
    // Enabling a light that was never set is allowed: it shines with the values from Light's
    // constructor, white and along z.
    if (index >= state.lights.size())
        state.lights.resize(index + 1);
    state.lights[index].enabled = enable;
    changes |= ChangedLights | ChangedVertexStage;
    return D3D_OK;
}

HRESULT Device::GetLightEnable(DWORD index, BOOL* enable) {
    LockGuard guard(*context);
    // A light that was skipped when the list grew reports off, while an index past the end of the
    // list is an error.
    if (!enable || index >= state.lights.size())
        return D3DERR_INVALIDCALL;
    *enable = state.lights[index].enabled;
    return D3D_OK;
}

// ---- shaders

HRESULT Device::SetVertexShader(IDirect3DVertexShader9* shader) {
    LockGuard guard(*context);
    if (state.vertexShader.Get() != shader) {
        state.vertexShader = Held<IDirect3DVertexShader9>(shader);
        changes |=
            ChangedVertexStage | ChangedPixelStage | ChangedVertexConstants; // it may read more of them
    }
    return D3D_OK;
}

HRESULT Device::GetVertexShader(IDirect3DVertexShader9** shader) {
    LockGuard guard(*context);
    return Give(state.vertexShader, shader);
}

HRESULT Device::SetPixelShader(IDirect3DPixelShader9* shader) {
    LockGuard guard(*context);
    if (state.pixelShader.Get() != shader) {
        state.pixelShader = Held<IDirect3DPixelShader9>(shader);
        // The constants are marked along with the shader, since another shader may use other
        // registers than the last one.
        changes |= ChangedPixelStage | ChangedPixelConstants;
    }
    return D3D_OK;
}

HRESULT Device::GetPixelShader(IDirect3DPixelShader9** shader) {
    LockGuard guard(*context);
    return Give(state.pixelShader, shader);
}

// Registers are counted in vectors of four floats, so data must hold vectors * 4 floats. The bit
// covers the whole array, whichever part is written.
HRESULT Device::SetVertexShaderConstantF(UINT start, const float* data, UINT vectors) {
    LockGuard guard(*context);
    changes |= ChangedVertexConstants;
    return Write(state.vertexConstants, start, data, vectors);
}

HRESULT Device::GetVertexShaderConstantF(UINT start, float* data, UINT vectors) {
    LockGuard guard(*context);
    return Read(state.vertexConstants, start, data, vectors);
}

HRESULT Device::SetPixelShaderConstantF(UINT start, const float* data, UINT vectors) {
    LockGuard guard(*context);
    changes |= ChangedPixelConstants;
    return Write(state.pixelConstants, start, data, vectors);
}

HRESULT Device::GetPixelShaderConstantF(UINT start, float* data, UINT vectors) {
    LockGuard guard(*context);
    return Read(state.pixelConstants, start, data, vectors);
}

} // namespace graphics
