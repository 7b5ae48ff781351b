#pragma once

#include "effects/sprite_batch.h"
#include "engine/core/task.h"
#include "engine/core/vector.h"
#include "platform/types.h"

#include <vector>

class GameScene;
struct IDirect3DTexture9;

// Smoke that many things puff into. Places are metres from the location's centre.
class Smoke : public N5aTask {
public:
    struct Particle {
        float life; // counts down from 255
        N5mVector position;
        float angle;
        float spin; // a tenth of the radians per second
        float size;
        DWORD colour;
    };
    static constexpr std::size_t Most = 3000;

    Smoke(GameScene& game, IDirect3DTexture9* texture);

    // The top byte of the colour is the particle's life. More than the most are left out.
    void AddParticle(const N5mVector& position, DWORD colour, float size);
    const std::vector<Particle>& Particles() const { return particles; }

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    GameScene& game;
    IDirect3DTexture9* const texture; // belongs to the texture cache
    std::vector<Particle> particles;
    SpriteBatch batch;
};
