/*
 * Loads ahead of time what the effects need and draws with it. PrepareEffects builds a
 * SpareEffects, fills its sounds from the settings, lets it draw into a small target and hands it
 * to the application as a task. That task has no Update of its own; by living on it keeps effects
 * and sound samples in use.
 */
#include "effects/prepare_effects.h"

#include "effects/effect_haze.h"
#include "effects/explosion_billboards.h"
#include "effects/explosion_ring.h"
#include "effects/explosion_smoke.h"
#include "effects/fire_emitter.h"
#include "effects/flame_particles.h"
#include "effects/kept_states.h"
#include "effects/mega_explosion.h"
#include "effects/screen_pass.h"
#include "effects/streaks.h"
#include "effects/traces.h"
#include "engine/application/application.h"
#include "engine/core/ini_cache.h"
#include "engine/render/render_targets.h"
#include "engine/sound/sound_buffer.h"
#include "engine/sound/sound_system.h"

#include <memory>
#include <string>

namespace {

using Sounds = std::vector<std::unique_ptr<N5sSoundBuffer>>; // others of the same files share their samples

// The textures stay in their cache once they are asked for.
void LoadExplosions(const std::string& settings, Sounds& sounds) {
    // False when the key is missing or its texture does not load, which is what ends the loops
    // over numbered keys.
    const auto load = [&](const std::string& key) {
        std::string name;
        return IniGetString(name, settings, "Explosion", key) && LoadEffectTexture(name.c_str());
    };
    // False without a sound system, too, so the loop over an event's sounds ends at once. For
    // samples to be loaded, the sound system must exist before PrepareEffects is called.
    const auto loadSound = [&](const std::string& key) {
        std::string name;
        if (!N5sSystem::Get() || !IniGetString(name, settings, "Explosion", key) || name.empty())
            return false;
        sounds.push_back(
            std::make_unique<N5sSoundBuffer>(SoundParameters{name, SOUND_EFFECTS, SOUND_POOLED}));
        return true;
    };
    const auto loadAll = [&](const std::string& key, int first) {
        for (int i = first; load(key + std::to_string(i)); ++i) {
        }
    };
    // Kind 1 asks for effect1texture and then effect1texture1 onwards; its first event for
    // effect1Event0Texture, then effect1Event0Texture0 and effect1Event0Sound0 onwards. A kind
    // counts from 1, as MegaExplosion does when it looks for its textures.
    for (const unsigned kind : MegaExplosion::Kinds) {
        const std::string prefix = "effect" + std::to_string(kind);
        for (const char* key : {"texture", "colorTexture", "flashtexture", "RingTexture", "ParticleTexture"})
            load(prefix + key);
        loadSound(prefix + "sound");
        loadAll(prefix + "texture", 1);
        std::string event;
        for (int i = 0; IniGetString(event, settings, "Explosion", prefix + "Event" + std::to_string(i));
             ++i) {
            load(prefix + "Event" + std::to_string(i) + "Texture");
            load(prefix + "Event" + std::to_string(i) + "ColorTexture");
            loadAll(prefix + "Event" + std::to_string(i) + "Texture", 0);
            for (int k = 0; loadSound(prefix + "Event" + std::to_string(i) + "Sound" + std::to_string(k));
                 ++k) {
            }
        }
    }
}

// One of each, so that their effects stay loaded.
class SpareEffects final : public N5aTask {
public:
    SpareEffects()
        : N5aTask("SpareEffects", 0, 0) {
        const char* texture = "Resources\\Explosions\\puff0.tga";
        const TVector<double> place{0, 0, 5};
        elements.push_back(std::make_unique<MegaExplosionPart>(texture, texture, place, 1, 0, 10, 4));
        elements.push_back(std::make_unique<MegaExplosionFlash>(texture, place, 1, 4));
        elements.push_back(std::make_unique<MegaExplosionEmbmPart>(texture, place, 1, 1, 4));
        elements.push_back(std::make_unique<ExplosionRing>(texture, place, 1, ExplosionRing::Front,
                                                           N5mVector{0, 0.6f, 0.8f}, 4));
        for (const auto& element : elements) {
            element->localSpace = true;
            // A quarter into their lifetime of 4, so that they are not drawn at their very start.
            element->Advance(1);
        }
        smoke.Add({place, 1, 1, 1});
        FlameParams look = FlameParams::Read("", "", "", false);
        hullFire.Setup(look);
        look.kind = FlameParams::Smoke;
        hullSmoke.Setup(look);
        flame.intensity = 1;
        // Twenty steps of 0.1 let the emitters and the flame run for a time of 2 before they are
        // drawn, and give the trace twenty points from x = 0 to 1.9.
        for (int i = 0; i < 20; ++i) {
            hullFire.Update(0.1f);
            hullSmoke.Update(0.1f);
            flame.Update(0.1f, {}, {}, {});
            rocketTrace.AddPoint(place + TVector<double>{i * 0.1, 0, 0}, 1);
        }
    }

    Sounds sounds;

    // Drivers may put off work on a shader until it is first drawn with, so loading alone does not
    // get everything done. Without a render target it stays at loading.
    void DrawOnce() {
        RenderTargetSet* target = AcquireRenderTargets(16, 16, TextureA8R8G8B8, 1, 0);
        if (!target)
            return;
        // To be made before the target and the transforms change, as it brings back what it finds
        // now.
        const KeptStates kept;
        DrawInto(*target->Own(0));
        DevApplyStagePreset(0);
        DevSetDepthTest(1);
        N5mMatrix projection;
        DevSetTransform(TransformProjection, N5mMatrix::PerspectiveFov(projection, 1, 1, 1, 100), 1);
        DevSetTransform(TransformView, {});
        DevSetTransform(TransformWorld, {});
        for (const float density : {0.0f, 0.001f}) { // in haze they need other shaders
            effectHaze.density = density;
            for (const auto& element : elements)
                element->Render({}, projection, 0);
            ExplosionRing::ShowGlow();
            smoke.Render({}, projection, 0);
            hullFire.Render();
            hullSmoke.Render();
            flame.Render();
            rocketTrace.Render();
        }
        // The haze is shared; without this the density of 0.001 would stay on for whatever is
        // drawn later.
        effectHaze = {};
        ReleaseRenderTargets(target);
    }

private:
    std::vector<std::unique_ptr<ExplosionElement>> elements;
    ExplosionSmoke smoke{nullptr};
    // The shots and sparks are not drawn in DrawOnce; holding them keeps them loaded.
    const EffectHolder shots{LoadEffect("Maser")};
    const StreakPen sparks{"Resources\\sparks.tga"};
    FireEmitter hullFire, hullSmoke;
    FlameParticles flame{{0, 0, 5}, {0, 1, 0}, 1, 1, 1, 4};
    RocketTrace rocketTrace{nullptr};
};

} // namespace

void PrepareEffects(N5aApplication& application) {
    auto spare = std::make_unique<SpareEffects>();
    LoadExplosions(application.settingsPath, spare->sounds);
    spare->DrawOnce();
    // The application takes over the object. Were it destroyed here, its effects and sounds would
    // be let go with it.
    application.AddTask(spare.release());
}
