/*
 * Leaves trails of smoke behind the flying pieces of an explosion. Each ExplosionParticle moves in
 * a straight line and drops puffs at even intervals until its life is used up. One ExplosionSmoke,
 * found or added by a piece in OnAdded, holds the puffs of all pieces, ages them and draws them in
 * one batch. So puffs remain after their piece has gone.
 */
#include "effects/explosion_smoke.h"

#include "effects/effect_scene.h"
#include "engine/application/application.h"

#include <algorithm>
#include <cmath>

// ---- The sprites

ExplosionSmoke::ExplosionSmoke(IDirect3DTexture9* texture)
    : N5aTask("TSmoke", 12, 1)
    , texture(texture) {}

void ExplosionSmoke::Update() {
    const float time = manager->clock.frameTime;
    for (Sprite& sprite : sprites) {
        sprite.alpha -= 0.3f * time;
        // Darkens faster than it thins: alpha 0.5 gives a brightness of about 0.22. The maximum
        // keeps a negative alpha out of the power.
        sprite.brightness = std::pow(std::max(sprite.alpha, 0.0f), 2.2f);
        sprite.size += 0.5f * time;
    }
    // Render converts alpha to an unsigned number and relies on none being negative.
    std::erase_if(sprites, [](const Sprite& sprite) { return sprite.alpha <= 0; });
}

void ExplosionSmoke::Render(const N5mMatrix& view, const N5mMatrix&, std::uint32_t) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    std::vector<SpriteBatch::Sprite> drawn;
    drawn.reserve(sprites.size());
    for (const Sprite& sprite : sprites) {
        // The size grows evenly but its root is drawn, so growth slows down: size 1 is 1 high,
        // size 4 is 2.
        const float height = std::sqrt(sprite.size);
        const auto light = DWORD(std::clamp(sprite.brightness, 0.0f, 1.0f) * 255);
        drawn.push_back({viewer.ToScene(sprite.position), height + 0.5f, height,
                         D3DCOLOR_ARGB(DWORD(sprite.alpha * 255), light, light, light)});
    }
    batch.Draw(drawn, texture, view);
}

// ---- The pieces

namespace {

constexpr float PuffsApart = 0.45f; // metres between two puffs

// Seconds between them. They overlap, and a quick machine draws no more of them.
float GetSmokeInterval(const N5mVector& velocity) {
    constexpr float shortest = 0.03f, longest = 0.2f;
    // At 5 metres a second a puff comes every 0.09 seconds. At 30 it would be 0.015, which is
    // raised to 0.03, so the puffs lie 0.9 metres apart. A piece at rest gets 0.2, and the small
    // minimum speed avoids a division by zero.
    return std::clamp(PuffsApart / std::max(velocity.Length(), 0.001f), shortest, longest);
}

} // namespace

ExplosionParticle::ExplosionParticle(const TVector<double>& position, const N5mVector& velocity,
                                     IDirect3DTexture9* texture, float size)
    : N5aTask("ExplosionParticle", 12, 1)
    , position(position)
    , velocity(velocity)
    , texture(texture)
    , size(size)
    , smokeInterval(GetSmokeInterval(velocity)) {}

void ExplosionParticle::OnAdded() {
    ExplosionSmoke* shared = manager->FindTask<ExplosionSmoke>();
    // The texture of the first piece serves for the smoke of all.
    if (!shared)
        manager->AddTask(shared = new ExplosionSmoke(texture));
    smoke = shared;
}

void ExplosionParticle::Update() {
    const float time = manager->clock.frameTime;
    const TVector<double> way = Widen(velocity) * time;
    for (sinceSmoke += time; sinceSmoke >= smokeInterval;) {
        sinceSmoke -= smokeInterval;
        // Puts each puff where the piece was at that moment, however long the frame. With a frame
        // of 0.1, an interval of 0.04 and nothing left over, the puffs lie at 0.4 and 0.8 of the
        // way. With a frame time of zero the loop isn't entered, as the rest is below the
        // interval.
        LeaveSmoke(position + way * (1 - sinceSmoke / time));
    }
    // Only after the puffs, which are measured from where the frame began.
    position += way;
    life -= time * 0.5f;
    if (life <= 0)
        flags |= Deleting;
}

// Small and opaque at first, large and thin at the end. Those of a fast piece lie farther apart: they are so
// large that they touch each other.
void ExplosionParticle::LeaveSmoke(const TVector<double>& place) {
    // The gap is squared because Render takes the root of the size. At 30 metres a second it is 3
    // * (0.9 - 0.45) = 1.35, so the size is at least 1.82. Up to 15 metres a second it is zero and
    // life alone decides.
    const float alpha = life / 1.5f, gap = 3 * std::max(velocity.Length() * smokeInterval - PuffsApart, 0.0f);
    if (ExplosionSmoke* shared = smoke.Get())
        shared->Add({place, std::max((1 - alpha) * size, gap * gap), alpha, 1});
}
