#pragma once

#include "engine/render/device.h"

// Draws into a texture's first level, as colours, until it ends. The depth surface stays.
class RenderTargetScope {
public:
    explicit RenderTargetScope(IDirect3DTexture9& texture) {
        IDirect3DSurface9* level = nullptr;
        texture.GetSurfaceLevel(0, &level);
        DevGetDevice()->GetRenderTarget(0, &before);
        DevGetDevice()->SetRenderTarget(0, level);
        level->Release();
    }
    ~RenderTargetScope() {
        DevGetDevice()->SetRenderTarget(0, before);
        before->Release();
    }
    RenderTargetScope(const RenderTargetScope&) = delete;
    RenderTargetScope& operator=(const RenderTargetScope&) = delete;

private:
    IDirect3DSurface9* before = nullptr;
};
