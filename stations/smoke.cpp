/*
 * Holds a limited number of smoke particles that turn and fade until they are erased; while it is
 * full, new ones are dropped.
 */
#include "stations/smoke.h"

#include "engine/core/random.h"
#include "objects/game_scene.h"

Smoke::Smoke(GameScene& game, IDirect3DTexture9* texture)
    : N5aTask("Smoke", 0, 1)
    , game(game)
    , texture(texture) {}

void Smoke::AddParticle(const N5mVector& position, DWORD colour, float size) {
    // The top byte of the colour becomes the particle's life, so 0x80 in it starts with 128. The
    // spin is random around zero, so particles turn either way.
    if (particles.size() < Most)
        particles.push_back({static_cast<float>(colour >> 24), position, 0,
                             RandomNumber() / (Random::Max + 1.0f) - 0.5f, size, colour & 0xFFFFFF});
}

void Smoke::Update() {
    const float time = game.clock.frameTime;
    for (Particle& particle : particles) {
        // At 200 a second a life of 255 lasts about 1.3 seconds.
        particle.life -= 200 * time;
        particle.angle += 10 * particle.spin * time;
    }
    std::erase_if(particles, [](const Particle& particle) { return particle.life <= 0; });
}
