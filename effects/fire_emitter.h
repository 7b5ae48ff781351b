#pragma once

#include "effects/drawing.h"

#include <string>
#include <vector>

// Where something burns on a ship or a cruiser, and how its fire looks.
struct FlameParams {
    // Smoke goes with the air, sparks stay beside the ship. The shape of both is their texture's alpha.
    enum Kind { Flames, Smoke, Sparks } kind = Flames;
    N5mVector emitter{};          // metres, in the model
    N5mVector direction{0, 1, 0}; // in which the flames go
    N5mVector scale{1, 1, 1};     // half axes of the ellipse from which they come
    float speed = 6;              // metres per second
    float lifetime = 2;           // seconds
    float rate = 40;              // particles in a second
    float spread = 0;             // of smoke and sparks: how far they leave the direction, 1 for 45 degrees
    float size = 200;             // 100 for each metre
    float atBirth = 0.6f, atEnd = 1.5f; // how much of that a particle has
    std::string texture, colorTexture;

    // The place and the direction stand in the keys "Emitor" and "Direction" behind the prefix.
    static FlameParams Read(const std::string& file, const std::string& section, const std::string& prefix,
                            bool cruiser);
};

// A fire of points. Its owner sets it up once, then in each frame tells it the stream of air, moves it on and
// draws it with its model's world matrix set. Put out, it burns down: it is over when it has no particles any
// more.
class FireEmitter {
public:
    static constexpr std::size_t Most = 400;

    FireEmitter();

    void Setup(const FlameParams& newParams);
    void SetDrift(const N5mVector& air); // metres per second, in the model
    void Update(float time);
    void Render();

    bool HasParticles() const { return !particles.empty(); }
    std::size_t CountParticles() const { return particles.size(); } // for tests
    bool IsEnabled() const { return enabled; }
    void SetEnabled(bool on) { enabled = on; }

private:
    struct Particle {
        N5mVector position;
        float age; // of its lifetime, 0 to 1
        float random;
        N5mVector velocity{}; // of smoke and sparks
    };
    void Spawn();
    void Move(Particle& particle, float time) const;
    float GetSize(const Particle& particle) const; // metres

    const EffectHolder effect;
    IDirect3DTexture9 *texture = nullptr, *colorTexture = nullptr;
    std::vector<Particle> particles;
    FlameParams params;
    N5mMatrix frame; // of the ellipse
    N5mVector drift;
    float spawnClock = 0; // seconds
    bool enabled = true;
};
