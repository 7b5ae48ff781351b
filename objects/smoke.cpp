/*
 * Keeps a capped list of puffs that lose life with each Update, go when it is used up, and are
 * drawn in one batch whose sizes and opacities come from the life that is left.
 */
#include "objects/smoke.h"

#include "effects/effect_haze.h"
#include "effects/effect_scene.h"
#include "effects/explosion_element.h"
#include "engine/core/random.h"
#include "objects/game_scene.h"

#include <algorithm>

Smoke::Smoke(GameScene& game, IDirect3DTexture9* texture)
    : N5aTask("Smoke", 0, ExplosionElement::SplitMask)
    , game(game)
    , texture(texture) {}

void Smoke::AddParticle(const N5mVector& position, DWORD colour, float size) {
    if (particles.size() < Most)
        particles.push_back({static_cast<float>(colour >> 24), position, 0,
                             RandomNumber() / (Random::Max + 1.0f) - 0.5f, size, colour & 0xFFFFFF});
}

void Smoke::Update() {
    const float time = game.clock.frameTime;
    for (Particle& particle : particles) {
        // A puff that starts with 255 lasts 255 / 200, about 1.3 seconds; one that starts with 100
        // lasts half a second.
        particle.life -= 200 * time;
        particle.angle += 10 * particle.spin * time;
    }
    std::erase_if(particles, [](const Particle& particle) { return particle.life <= 0; });
}

void Smoke::Render(const N5mMatrix& view, const N5mMatrix&, std::uint32_t) {
    const EffectScene::Viewer viewer = EffectScene::FindViewer().value_or(EffectScene::Viewer());
    std::vector<SpriteBatch::Sprite> puffs;
    puffs.reserve(particles.size());
    for (const Particle& particle : particles) {
        // Puffs swell as they thin out: with life 255 the size is multiplied by 0.6, with 51,
        // where thick is 0.2, by 1.08.
        const float thick = std::clamp(particle.life / 255, 0.0f, 1.0f),
                    size = particle.size * (1.2f - 0.6f * thick);
        puffs.push_back({viewer.ToScene(Widen(particle.position)), size, size,
                         particle.colour | DWORD(thick * 255) << 24, particle.angle});
    }
    batch.DrawHalf(std::move(puffs), texture, view, effectHaze.light);
}
