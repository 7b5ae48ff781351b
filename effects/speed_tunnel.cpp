/*
 * Shows speed by a tunnel model around the pilot, whose texture slides along it. Update finds out
 * how strongly it is seen, where it points and how far the texture has moved; Render draws the
 * mesh twice, at two sizes and two speeds. The model is borrowed from the resource cache for the
 * life of the task. If it or its mesh isn't found, nothing is drawn.
 */
#include "effects/speed_tunnel.h"

#include "effects/drawing.h"
#include "effects/effect_scene.h"
#include "engine/application/application.h"
#include "engine/render/material.h"
#include "engine/render/node.h"
#include "engine/render/resource_cache.h"
#include "engine/render/state_scope.h"

#include <algorithm>
#include <cmath>

SpeedTunnel::SpeedTunnel(const char* path)
    : N5aTask("SpeedTunnel", 1, 1)
    , model(ResourceCache::Instance().AcquireModel(path))
    , tunnel(model ? model->FindByName("Cylinder02_OBJT") : nullptr) {}

SpeedTunnel::~SpeedTunnel() {
    if (model)
        ResourceCache::Instance().ReleaseModel(model);
}

void SpeedTunnel::Update() {
    constexpr float slowest = 500, fullySeen = 800, length = 140; // metres per second, metres
    constexpr float furthest = 0.03f; // in a frame: more would look as if it went back
    // Set first, so that each early return below hides the tunnel.
    opacity = 0;
    const auto viewer = EffectScene::FindViewer();
    if (!viewer || !viewer->looksOut || EffectScene::Get()->IsInAir(viewer->position))
        return;
    const float speed = viewer->velocity.Length();
    // Starts again at 3 because the larger tunnel moves two thirds as far: there the textures have
    // moved by 3 and by 2 whole lengths, and the jump to 0 isn't seen. The cap of 0.03 is 4.2
    // metres in a frame.
    moved = std::fmod(moved + std::min(speed * manager->clock.frameTime / length, furthest), 3.0f);
    if (speed <= slowest)
        return;
    // At 650 metres per second it is half seen.
    opacity = std::min((speed - slowest) / (fullySeen - slowest), 1.0f);
    way = viewer->velocity * (1 / speed);
    way.TransformDirection(way, viewer->turn);
}

void SpeedTunnel::Render(const N5mMatrix&, const N5mMatrix&, std::uint32_t) {
    const N5tMaterial* const material = tunnel && opacity > 0 ? tunnel->GetMaterial() : nullptr;
    if (!material)
        return;
    IDirect3DDevice9& device = *DevGetDevice();
    DevApplyStagePreset(0);
    {
        StateScope states;
        states.SetDepth(StateScope::DepthTested);
        states.Render(D3DRS_CULLMODE, D3DCULL_NONE);
        // White with the opacity as its alpha, in the top byte: 0.5 gives 127.
        states.Render(D3DRS_TEXTUREFACTOR, static_cast<DWORD>(255 * opacity) << 24 | 0xFFFFFF);
        states.Wrap(0);
        DevSetRenderState(StateLighting, 0);
        // Stage 0 takes this factor where it would otherwise take its first arguments from
        // elsewhere, so the opacity reaches the picture without a change to the mesh.
        for (const auto argument : {D3DTSS_COLORARG1, D3DTSS_ALPHAARG1})
            device.SetTextureStageState(0, argument, D3DTA_TFACTOR);
        DevSetTexture(material->textures[0], 0);
        DevEnableTextureTransform(true, 0);
        tunnel->BindStreams();
        const WorldPlace placed(FrameOn(way));
        DrawMoved(moved);
        const WorldPlace further(ScalingMatrix(1.5f));
        DrawMoved(moved * 2 / 3);
    }
    // What is drawn later with stage 0 must not inherit the shifted texture.
    DevSetTransform(TransformTexture0, {});
    DevEnableTextureTransform(false, 0);
    DevSetRenderState(StateLighting, 1);
    DevApplyStagePreset(0);
}

void SpeedTunnel::DrawMoved(float by) const {
    // For flat texture coordinates the third row is the one that shifts, here along the first
    // coordinate; the first two rows stretch and repeat the picture.
    DevSetTransform(TransformTexture0, {{0.5f, 0, 0}, {0, 2, 0}, {by, 0, 1}, {}});
    tunnel->Draw(DrawWithCallback | DrawUnculled);
}
