/*
 * Gives a ship other than the player's the 3D sound of its engine as it passes the viewer. Load
 * makes the buffer or leaves it empty, and Update and Stop do nothing while it is empty. Update
 * places the sound in the viewer's frame, sets its volume from the thrust and starts it, or stops
 * it once the ship is out of earshot.
 */
#include "ships/ship_sounds.h"

#include "effects/effect_scene.h"
#include "engine/sound/sound_system.h"
#include "ships/ship.h"

#include <algorithm>

static constexpr float FullVolume = 150, Silence = 1000; // metres

void ShipSounds::Load(const N5String& engineFile) {
    engine.reset();
    if (ship.IsPlayer() || engineFile.IsEmpty() || !N5sSystem::Get())
        return;
    engine = std::make_unique<N5sSoundBuffer>(
        SoundParameters{std::string(engineFile), SOUND_ENGINES, SOUND_3D | SOUND_WHOLE | SOUND_POOLED});
    N5sSound3D place(*engine);
    place.SetMinDistance(FullVolume, N5sSound3D::AtOnce);
    place.SetMaxDistance(Silence, N5sSound3D::AtOnce);
}

void ShipSounds::Update() {
    const auto listener = EffectScene::FindViewer();
    if (!engine || !listener)
        return;
    const N5mVector place = listener->ToScene(ship.GetPosition());
    if (place.Length() > Silence)
        return Stop();
    // Relative to the viewer: a ship that keeps pace with him has zero velocity here.
    N5mVector velocity = ship.GetVelocity() - listener->velocity;
    velocity.TransformDirection(velocity, listener->turn);
    N5sSound3D heard(*engine);
    heard.SetPosition(place.x, place.y, place.z, N5sSound3D::Deferred);
    heard.SetVelocity(velocity.x, velocity.y, velocity.z, N5sSound3D::Deferred);
    // The strongest of the three drives counts. The orbital state adds sound above 1 only: 1.4
    // gives a volume of 0.4.
    engine->SetVolume(std::clamp(
        std::max({ship.GetForwardFraction(), ship.GetOrbitalEngineState() - 1, ship.planetaryThrust}), 0.0f,
        1.0f));
    engine->Play(true);
}

void ShipSounds::Stop() {
    if (engine && engine->IsPlaying())
        engine->Stop();
}
