#include "effects/explosion_smoke.h"

#include "effects/effect_scene.h"
#include "engine/application/application.h"

#include <algorithm>
#include <cmath>
#include <span>

// ---- The sprites

ExplosionSmoke::ExplosionSmoke(IDirect3DTexture9* texture)
    : N5aTask("TSmoke", 12, 1)
    , texture(texture) {
    IDirect3DVertexBuffer9* buffer = nullptr;
    DevCreateVertexBuffer(BatchSize * 6 * sizeof(Vertex), VertexPosition | VertexDiffuse | VertexTexture1,
                          buffer, 1);
    vertices.reset(buffer);
}

void ExplosionSmoke::Update() {
    const float time = manager->clock.frameTime;
    for (Sprite& sprite : sprites) {
        sprite.alpha -= 0.3f * time;
        sprite.brightness = std::pow(std::max(sprite.alpha, 0.0f), 2.2f);
        sprite.size += 0.5f * time;
    }
    std::erase_if(sprites, [](const Sprite& sprite) { return sprite.alpha <= 0; });
}

void ExplosionSmoke::Render(const N5mMatrix& view, const N5mMatrix&, std::uint32_t) {
    if (sprites.empty() || !vertices)
        return;
    N5mMatrix cameraRotation;
    N5mMatrix::Inverse(cameraRotation, view).t = {};
    IDirect3DDevice9& device = *DevGetDevice();
    DevApplyStagePreset(0);
    device.SetRenderState(D3DRS_ZWRITEENABLE, 0);
    device.SetTextureStageState(0, D3DTSS_COLOROP, D3DTOP_ADD);
    DevSetRenderState(StateLighting, 0);
    DevSetTexture(texture, 0);
    for (std::size_t i = 0; i < sprites.size(); i += BatchSize)
        DrawBatch(&sprites[i], std::min(BatchSize, sprites.size() - i), cameraRotation);
    DevSetRenderState(StateLighting, 1);
    device.SetRenderState(D3DRS_ZWRITEENABLE, 1);
    DevApplyStagePreset(0);
}

void ExplosionSmoke::DrawBatch(const Sprite* first, std::size_t count,
                               const N5mMatrix& cameraRotation) const {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    void* memory = nullptr;
    if (DevLockBuffer(vertices.get(), memory, 0, UINT(count * 6 * sizeof(Vertex))) < 0)
        return;
    auto* vertex = static_cast<Vertex*>(memory);
    for (const Sprite& sprite : std::span(first, count)) {
        const N5mVector middle = viewer.ToScene(sprite.position);
        const float height = std::sqrt(sprite.size), width = height + 0.5f;
        const auto light = DWORD(std::clamp(sprite.brightness, 0.0f, 1.0f) * 255);
        const D3DCOLOR colour = D3DCOLOR_ARGB(DWORD(sprite.alpha * 255), light, light, light);
        for (const int corner : {0, 1, 2, 2, 1, 3}) {
            const float u = float(corner % 2), v = float(corner / 2);
            *vertex++ = {middle + cameraRotation.x * ((u - 0.5f) * width) +
                             cameraRotation.y * ((v - 0.5f) * height),
                         colour, u, v};
        }
    }
    DevUnlockBuffer(vertices.get());
    DevDrawVertexBuffer(vertices.get(), sizeof(Vertex), VertexPosition | VertexDiffuse | VertexTexture1,
                        D3DPT_TRIANGLELIST, 0, UINT(count * 2));
}

// ---- The pieces

namespace {

// Seconds between two sprites of a slow piece: they overlap, and a quick machine draws no more of them.
constexpr float SmokeInterval = 0.2f;

} // namespace

ExplosionParticle::ExplosionParticle(const TVector<double>& position, const N5mVector& velocity,
                                     IDirect3DTexture9* texture, float size)
    : N5aTask("ExplosionParticle", 12, 1)
    , position(position)
    , velocity(velocity)
    , texture(texture)
    , size(size) {}

void ExplosionParticle::OnAdded() {
    ExplosionSmoke* shared = manager->FindTask<ExplosionSmoke>();
    if (!shared)
        manager->AddTask(shared = new ExplosionSmoke(texture));
    smoke = shared;
}

void ExplosionParticle::Update() {
    const float time = manager->clock.frameTime;
    const TVector<double> way = Widen(velocity) * time;
    const double length = way.Length(), step = 3 * size;
    for (double along = step; along <= length; along += step) {
        LeaveSmoke(position + way * (along / length));
        sinceSmoke = 0;
    }
    position += way;
    sinceSmoke += time;
    if (sinceSmoke >= SmokeInterval) {
        LeaveSmoke(position);
        sinceSmoke = 0;
    }
    life -= time * 0.5f;
    if (life <= 0)
        flags |= Deleting;
}

// Small and opaque at first, large and thin at the end.
void ExplosionParticle::LeaveSmoke(const TVector<double>& place) {
    const float alpha = life / 1.5f;
    if (ExplosionSmoke* shared = smoke.Get())
        shared->Add({place, (1 - alpha) * size, alpha, 1});
}
