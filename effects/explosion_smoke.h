#pragma once

#include "effects/sprite_batch.h"
#include "engine/core/task.h"

#include <vector>

// The smoke that flying pieces of explosions leave. All explosions share one system, with the texture of the
// first; it stays as long as the task list.
class ExplosionSmoke : public N5aTask {
public:
    struct Sprite {
        TVector<double> position;
        float size;
        float alpha;
        float brightness; // glows white at first
    };

    explicit ExplosionSmoke(IDirect3DTexture9* texture);

    void Add(const Sprite& sprite) { sprites.push_back(sprite); }
    std::size_t Count() const { return sprites.size(); }

    void Update() override;
    void Render(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass) override;

private:
    IDirect3DTexture9* const texture;
    std::vector<Sprite> sprites;
    SpriteBatch batch;
};

// A piece that flies out of an explosion for three seconds and is seen by its smoke alone.
class ExplosionParticle : public N5aTask {
public:
    ExplosionParticle(const TVector<double>& position, const N5mVector& velocity, IDirect3DTexture9* texture,
                      float size);

    void OnAdded() override;
    void Update() override;

private:
    void LeaveSmoke(const TVector<double>& place);

    TVector<double> position;
    N5mVector velocity;
    IDirect3DTexture9* const texture;
    const float size;
    const float smokeInterval; // seconds
    float life = 1.5f;         // falls by a half in a second
    float sinceSmoke = 0;      // seconds
    WeakReference<ExplosionSmoke> smoke;
};
