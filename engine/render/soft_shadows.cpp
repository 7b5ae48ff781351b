#include "engine/core/cross.h"
#include "engine/render/device.h"
#include "engine/render/material.h"
#include "engine/render/material_matrices.h"
#include "engine/render/node.h"
#include "engine/render/scene_lights.h"
#include "platform/graphics/held.h"

#include <cmath>

// The three passes of "SKINSHADOW" materials. Pass 0 draws the depth as light 0 sees it into texture A, pass
// 1 what that light reaches into texture B, pass 2 the mesh with the blurred shadows.

using graphics::Held;

namespace {

// What the passes draw to instead is put back before the last one. The depth surface goes too: it may be
// smaller than the shadow textures and would cut them.
struct SavedTargets {
    Held<IDirect3DSurface9> colour, depth;
};
SavedTargets savedTargets;

void SaveTargets(IDirect3DDevice9& device) {
    IDirect3DSurface9 *colour = nullptr, *depth = nullptr;
    device.GetRenderTarget(0, &colour);
    device.GetDepthStencilSurface(&depth);
    savedTargets = {Held<IDirect3DSurface9>::Adopt(colour), Held<IDirect3DSurface9>::Adopt(depth)};
    device.SetDepthStencilSurface(nullptr);
}

void RestoreTargets(IDirect3DDevice9& device) {
    if (!savedTargets.colour)
        return;
    device.SetRenderTarget(0, savedTargets.colour.Get());
    device.SetDepthStencilSurface(savedTargets.depth.Get());
    savedTargets = {};
}

void DrawInto(IDirect3DDevice9& device, IDirect3DTexture9& texture, D3DCOLOR background) {
    IDirect3DSurface9* surface = nullptr;
    texture.GetSurfaceLevel(0, &surface);
    device.SetRenderTarget(0, surface);
    surface->Release();
    DevClear(ClearTarget, DevToD3DColor(background));
}

// The axes of light 0's view of the object: to the side, up, and the way that the light goes.
struct LightFrame {
    N5mVector u, v, l;
};

// A vector that does not lie along this one. Which one it is turns the shadow pictures, and nothing else.
N5mVector Beside(const N5mVector& l) {
    const N5mVector usual = {l.z, -l.x, -l.y}; // lies along (1, -1, 1)
    return std::abs(l.DotWith(usual)) < 0.999f * l.DotWith(l) ? usual : N5mVector{l.z, l.x, l.y};
}

LightFrame FindLightFrame(const MaterialMatrices& place) {
    N5mMatrix turn = place.world, back;
    turn.t = {};
    N5mMatrix::Inverse(back, turn);
    LightFrame frame;
    (-CurrentSceneLights().towards[0]).TransformDirection(frame.l, back);
    frame.u = Normalized(Cross(frame.l, Beside(frame.l)));
    frame.v = Normalized(Cross(frame.l, frame.u));
    return frame;
}

// How far a point is along an axis, from the middle of the focus: 1 at its edge. As a shader constant, scaled
// and moved.
struct ShaderRow {
    float x, y, z, w;
};

ShaderRow Along(const N5mVector& axis, const ShadowFocus& focus, float scale, float offset) {
    const float perRadius = scale / focus.radius;
    const N5mVector row = axis * perRadius;
    return {row.x, row.y, row.z, offset - perRadius * axis.DotWith(focus.centre)};
}

void SetRows(const ShaderRow (&rows)[3]) { DevSetVertexShaderConstants(0, &rows[0].x, 3); }

void SetDepthPass(IDirect3DDevice9& device, IDirect3DTexture9& target, const LightFrame& frame,
                  const ShadowFocus& focus) {
    SetRows({Along(frame.u, focus, 1, 0), Along(frame.v, focus, 1, 0), Along(frame.l, focus, 0.5f, 0.5f)});
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 1);
    device.SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_MIN); // the surface nearest to the light stays
    device.SetRenderState(D3DRS_SRCBLEND, D3DBLEND_SRCCOLOR);
    device.SetRenderState(D3DRS_DESTBLEND, D3DBLEND_DESTCOLOR);
    device.SetRenderState(D3DRS_ZWRITEENABLE, 0);
    device.SetRenderState(D3DRS_ZENABLE, 0);
    SaveTargets(device);
    DrawInto(device, target, 0xFFFFFF00);
}

void SetMaskPass(IDirect3DDevice9& device, IDirect3DTexture9& depth, IDirect3DTexture9& target,
                 const LightFrame& frame, const ShadowFocus& focus) {
    SetRows({Along(frame.u, focus, 0.5f, 0.5f), Along(frame.v, focus, -0.5f, 0.5f),
             Along(frame.l, focus, -0.5f, 0.5f)});
    DrawInto(device, target, 0xFFFFFFFF);
    device.SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
    device.SetRenderState(D3DRS_CULLMODE, D3DCULL_NONE);
    device.SetRenderState(D3DRS_BLENDOP, D3DBLENDOP_ADD);
    DevSetTexture(&depth, 0);
}

void SetFinalPass(IDirect3DDevice9& device, const MaterialMatrices& place) {
    const SceneLights& scene = CurrentSceneLights();
    const D3DXVECTOR4 vertexConstants[] = {
        place.ToScreenColumn(0),
        place.ToScreenColumn(1),
        place.ToScreenColumn(2),
        place.ToScreenColumn(3),
        place.ToObject(place.eye, 1),
        place.ToObject(scene.towards[0], 0),
        place.ToObject(scene.towards[1], 0),
    };
    DevSetVertexShaderConstants(0, &vertexConstants[0].x, 7);
    RestoreTargets(device);
    device.SetRenderState(D3DRS_CULLMODE, D3DCULL_CW);
    device.SetRenderState(D3DRS_ZWRITEENABLE, 1);
    device.SetRenderState(D3DRS_ZENABLE, 1);
    const D3DCOLORVALUE &light0 = scene.colours[0], &light1 = scene.colours[1], &ambient = scene.ambient;
    const float pixelConstants[3][4] = {{light0.r, light0.g, light0.b, 1},
                                        {light1.r, light1.g, light1.b, 1},
                                        {ambient.r, ambient.g, ambient.b, 1}};
    DevSetPixelShaderConstants(0, pixelConstants[0], 3);
}

} // namespace

bool N5tMaterial::ApplySoftShadowPass(unsigned pass, N5tNode* node) {
    const SceneLights& scene = CurrentSceneLights();
    IDirect3DTexture9 *a = scene.shadowTextures[0], *b = scene.shadowTextures[1];
    IDirect3DDevice9& device = *DevGetDevice();
    const MaterialMatrices place;
    const bool hasShadows = a && b;
    if (pass == 2) {
        device.SetRenderState(D3DRS_ALPHABLENDENABLE, 0);
        IDirect3DTexture9* shadows = hasShadows ? DrawBlendPass(a, b, 512, 512, 3) : nullptr;
        node->BindStreams(); // the blur left its own
        SetFinalPass(device, place);
        DevSetTexture(textures[0], 0);
        DevSetTexture(textures[1], 1);
        DevSetTexture(shadows, 2);
    } else if (!hasShadows) {
        return false;
    } else {
        const ShadowFocus focus = scene.shadowFocus.value_or(ShadowFocus{node->centre, node->radius});
        const LightFrame frame = FindLightFrame(place);
        if (pass == 0)
            SetDepthPass(device, *a, frame, focus);
        else
            SetMaskPass(device, *a, *b, frame, focus);
    }
    return effect->Pass(pass);
}
