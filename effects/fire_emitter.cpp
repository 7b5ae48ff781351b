/*
 * Keeps a fire as a list of particles in the model's space and draws them as points in batches.
 * Setup limits the parameters and builds the frame that Spawn uses to place flames. Update ages
 * the particles, drops the old ones, moves the rest with the drift last given to SetDrift, and
 * only then adds new ones, which therefore first move in the next frame. Setup has to come first,
 * as Update and Spawn rely on its limits and on its unit direction.
 */
#include "effects/fire_emitter.h"

#include "effects/effect_haze.h"
#include "engine/core/ini_cache.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr unsigned BatchSize = 90; // points in one draw

const MeshData& Points() {
    return GetSharedMesh({"FireEmitter", VertexTexture1, 8, D3DPT_POINTLIST, BatchSize, 1,
                          [] { return NumberedVertices(BatchSize); }});
}

} // namespace

FlameParams FlameParams::Read(const std::string& file, const std::string& section, const std::string& prefix,
                              bool cruiser) {
    // What isn't set here keeps its default, so kind stays Flames. The direction is taken as the
    // file has it; Setup normalizes it.
    FlameParams params;
    params.texture = "Resources\\flame_ship.tga";
    params.colorTexture = "Resources\\flame_ship_color.tga";
    if (cruiser) {
        params.scale = {20, 20, 1};
        params.speed = 60;
        params.lifetime = 8;
        params.rate = 10;
        params.size = 6000;
        params.texture = "Resources\\flame_cruiser.tga";
        params.colorTexture = "Resources\\flame_cruiser_color.tga";
    }
    IniGetVector(params.emitter, file, section, prefix + "Emitor");
    IniGetVector(params.direction, file, section, prefix + "Direction");
    return params;
}

FireEmitter::FireEmitter()
    : effect(LoadEffect("Fire")) {
    particles.reserve(Most);
}

void FireEmitter::Setup(const FlameParams& newParams) {
    params = newParams;
    params.direction = Normalized(params.direction);
    // Update divides by both lifetime and rate, so neither may be 0.
    params.lifetime = std::max(0.01f, params.lifetime);
    params.rate = std::clamp(params.rate, 0.001f, 10000.0f);
    texture = LoadFlameTexture(params.texture.c_str());
    colorTexture = LoadFlameTexture(params.colorTexture.c_str());
    // The cross product vanishes for parallel vectors, so a direction near the z axis is crossed
    // with x instead.
    const N5mVector beside = std::abs(params.direction.z) > 0.9f ? N5mVector{1, 0, 0} : N5mVector{0, 0, 1};
    const N5mVector y = Normalized(Cross(beside, params.direction));
    frame = {Normalized(Cross(y, params.direction)) * params.scale.x, y * params.scale.y,
             params.direction * params.scale.z, params.emitter};
}

void FireEmitter::SetDrift(const N5mVector& air) {
    if (params.kind == FlameParams::Sparks)
        return;
    if (params.kind == FlameParams::Smoke) {
        constexpr float fastest = 10; // or none would be seen behind a quick ship
        // The drift nears 10 but never reaches it: air of 4 gives 8, air of 99 gives 9.9. The 1
        // also keeps still air from dividing by zero.
        drift = air * (fastest / (air.Length() + 1));
        return;
    }
    // Only what blows across the flame moves it, and it flickers.
    N5mVector along;
    N5mVector across = air - N5mVector::ProjectOnto(along, params.direction, air);
    // 2.56 is 1.6 squared, so the drift across a flame is at most 1.6 long before the random
    // factor.
    if (across.LengthSquared() > 2.56f)
        across = Normalized(across) * 1.6f;
    drift = across * RandomFraction();
}

void FireEmitter::Spawn() {
    if (params.kind != FlameParams::Flames) {
        // Takes the part along the direction out of the random vector, so that spread alone
        // decides how far the particle leaves it.
        const N5mVector chance = SignedRandomVector(),
                        aside = chance - params.direction * params.direction.DotWith(chance);
        const float random = RandomFraction(), speed = params.speed * (0.3f + 0.7f * random);
        particles.push_back(
            {params.emitter, 0, random, Normalized(params.direction + aside * params.spread) * speed});
        return;
    }
    const float s = RandomFraction(), t = RandomFraction(), u = RandomFraction();
    // A point with z = 0 lies in the plane across the direction, so scale.z has no effect on where
    // flames start.
    Particle particle{Normalized({s, t, 0}) * u, 0, RandomFraction()};
    particle.position.TransformPointSelf(frame);
    particles.push_back(particle);
}

void FireEmitter::Move(Particle& particle, float time) const {
    if (params.kind != FlameParams::Flames) {
        particle.position += (particle.velocity + drift * std::sqrt(particle.age)) * time;
        return;
    }
    const float age = particle.age / params.lifetime;
    const float speed = params.speed * std::pow((age + 1) / 2, 2.5f);
    particle.position +=
        (params.direction * speed + drift * ((30 + 60 * particle.random) * age * age)) * time;
}

float FireEmitter::GetSize(const Particle& particle) const {
    const float part = std::lerp(params.atBirth, params.atEnd, particle.age),
                chance = params.kind == FlameParams::Smoke ? 0.7f + 0.6f * particle.random : 1;
    // With the defaults a flame is 200 / 100 * 0.6 = 1.2 metres wide at birth and 3 at its end.
    return params.size / 100 * part * chance;
}

void FireEmitter::Update(float time) {
    for (Particle& particle : particles)
        particle.age += time / params.lifetime;
    std::erase_if(particles, [](const Particle& particle) { return particle.age > 1; });
    for (Particle& particle : particles)
        Move(particle, time);
    if (!enabled)
        return;
    const float interval = 1 / params.rate;
    // Limits the loop after a long frame to about 800 turns. It counts down even when the list is
    // full, so no births pile up. At a rate of 40, a clock of 0.06 gives two particles and keeps
    // 0.01.
    spawnClock = std::min(spawnClock + time, interval * float(2 * Most));
    for (; spawnClock > interval; spawnClock -= interval)
        if (particles.size() < Most)
            Spawn();
}

void FireEmitter::Render() {
    if (!effect)
        return;
    effect->SetTechniqueByName(params.kind == FlameParams::Flames ? "Fire" : "Smoke");
    SetHaze(*effect);
    effect->SetTexture("Texture", texture);
    effect->SetTexture("ColorTexture", colorTexture);
    effect->SetFloat("PictureHeight", float(GetPictureSize().height));
    D3DXVECTOR4 batch[BatchSize], forms[BatchSize];
    for (std::size_t i = 0; i < particles.size(); i += BatchSize) {
        // The last batch may be smaller: 400 particles make four draws of 90 and one of 40.
        const unsigned count = unsigned(std::min<std::size_t>(BatchSize, particles.size() - i));
        for (unsigned k = 0; k < count; ++k) {
            const Particle& particle = particles[i + k];
            batch[k] = {particle.position.x, particle.position.y, particle.position.z, particle.age};
            // The random part gives each particle its own starting angle, and its age turns it by
            // one radian over its life.
            const float turn = 6 * particle.random + particle.age;
            forms[k] = {std::cos(turn), std::sin(turn), GetSize(particle), 0};
        }
        effect->SetVectorArray("Particles", batch, count);
        effect->SetVectorArray("Forms", forms, count);
        DrawWithEffect(effect.get(), Points(), count);
    }
}
