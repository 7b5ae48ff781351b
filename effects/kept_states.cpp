/*
 * Takes down the device's state when an object is made and puts it back when the object goes, so
 * it stands as a local around the drawing. Several of them have to nest, the last made going
 * first. Shader constants and vertex streams are not kept.
 */
#include "effects/kept_states.h"

#include "engine/render/device.h"

using graphics::Held;

KeptStates::KeptStates() {
    IDirect3DDevice9& device = *DevGetDevice();
    // Not every number below 210 is a state. Where the device refuses one, the destructor, which
    // asks again, leaves it out.
    for (DWORD i = 0; i < RenderStates; ++i)
        device.GetRenderState(i, &states[i]);
    for (DWORD i = 0; i < Stages; ++i) {
        Stage& stage = stages[i];
        for (DWORD k = 0; k < StageStates; ++k)
            device.GetTextureStageState(i, k, &stage.states[k]);
        for (DWORD k = 0; k < SamplerStates; ++k)
            device.GetSamplerState(i, k, &stage.sampler[k]);
        // The getters add a reference, which Adopt takes over. The pointer starts as null, so an
        // empty slot is set to null again later.
        IDirect3DBaseTexture9* texture = nullptr;
        device.GetTexture(i, &texture);
        stage.texture = Held<IDirect3DBaseTexture9>::Adopt(texture);
        device.GetTransform(D3DTS_TEXTURE0 + i, &stage.transform);
    }
    IDirect3DSurface9 *colours = nullptr, *depths = nullptr;
    device.GetRenderTarget(0, &colours);
    device.GetDepthStencilSurface(&depths);
    target = Held<IDirect3DSurface9>::Adopt(colours);
    depth = Held<IDirect3DSurface9>::Adopt(depths);
    IDirect3DVertexShader9* vertices = nullptr;
    IDirect3DPixelShader9* pixels = nullptr;
    device.GetVertexShader(&vertices);
    device.GetPixelShader(&pixels);
    vertexShader = Held<IDirect3DVertexShader9>::Adopt(vertices);
    pixelShader = Held<IDirect3DPixelShader9>::Adopt(pixels);
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection, &perspective);
}

KeptStates::~KeptStates() {
    IDirect3DDevice9& device = *DevGetDevice();
    // Setting the target also resets the viewport to the target's full size.
    device.SetRenderTarget(0, target.Get());
    device.SetDepthStencilSurface(depth.Get());
    // Only what differs is set, which spares the device needless changes.
    DWORD now = 0;
    for (DWORD i = 0; i < RenderStates; ++i)
        if (device.GetRenderState(i, &now) == D3D_OK && now != states[i])
            device.SetRenderState(i, states[i]);
    for (DWORD i = 0; i < Stages; ++i) {
        const Stage& stage = stages[i];
        for (DWORD k = 0; k < StageStates; ++k)
            if (device.GetTextureStageState(i, k, &now) == D3D_OK && now != stage.states[k])
                device.SetTextureStageState(i, k, stage.states[k]);
        for (DWORD k = 0; k < SamplerStates; ++k)
            if (device.GetSamplerState(i, k, &now) == D3D_OK && now != stage.sampler[k])
                device.SetSamplerState(i, k, stage.sampler[k]);
        device.SetTexture(i, stage.texture.Get());
        device.SetTransform(D3DTS_TEXTURE0 + i, &stage.transform);
    }
    device.SetVertexShader(vertexShader.Get());
    device.SetPixelShader(pixelShader.Get());
    DevSetTransform(TransformWorld, world);
    DevSetTransform(TransformView, view);
    DevSetTransform(TransformProjection, projection, perspective);
}
