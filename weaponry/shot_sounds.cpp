/*
 * Plays the sounds of weapons from buffers shared through the scene's pool. Load has to come
 * first; without a file, sound system or pool the object stays silent and the other calls do
 * nothing. ShotSounds works out volume and pan once per shot, while FlightSounds hands out a sound
 * that has to be moved along with its missile.
 */
#include "weaponry/shot_sounds.h"

#include "effects/effect_scene.h"
#include "engine/sound/sound_system.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"

// ---- The store

PooledSounds::~PooledSounds() {
    if (sounds)
        pool->Release(sounds, list);
}

void PooledSounds::Acquire(const LiveObject& owner, const N5String& file, int count, int flags) {
    // Once acquired, the sounds stay: loading again with another file changes the reach or
    // looping, but not what is heard.
    if (sounds || file.IsEmpty() || !N5sSystem::Get() || !owner.game.soundPool)
        return;
    const auto* ship = dynamic_cast<const DynamicShip*>(&owner);
    pool = owner.game.soundPool.get();
    list = ship && ship->IsPlayer() ? 1 : 0;
    sounds = pool->Acquire({std::string(file), count, SOUND_EFFECTS, list, flags});
}

// ---- At the muzzle

void ShotSounds::Load(const LiveObject& owner, const N5String& file, int count, const Reach& newReach) {
    Acquire(owner, file, count, SOUND_PAN);
    reach = newReach;
}

void ShotSounds::Play(const TVector<double>& place) const {
    const auto listener = EffectScene::FindViewer();
    if (!sounds || !listener)
        return;
    const HeardSound heard = HearSound(listener->ToScene(place), reach.full, reach.silence);
    if (heard.volume > 0)
        sounds->Play(heard.volume, heard.pan);
}

// ---- In flight

void FlightSounds::Stop::operator()(SoundBuffersPoolObject::Element* sound) const {
    // Runs when a handle is given up. The element itself stays with the pool and is free for
    // another shot.
    sound->buffer->Stop();
    sound->isHeld = false;
}

void FlightSounds::Load(const LiveObject& owner, const N5String& file, bool newLoops) {
    constexpr int most = 20;
    Acquire(owner, file, most, SOUND_3D);
    loops = newLoops;
}

FlightSounds::Sound FlightSounds::Start(const TVector<double>& place) const {
    constexpr float farthest = 6000; // metres: what begins beyond that stays silent
    const auto listener = EffectScene::FindViewer();
    if (!sounds || !listener || (place - listener->position).Length() >= farthest)
        return nullptr;
    Sound sound(sounds->FindIdle());
    if (!sound || !sound->place)
        return nullptr;
    sound->isHeld = true;
    constexpr float full = 300, silence = 3000; // metres
    sound->place->SetMinDistance(full, N5sSound3D::AtOnce);
    sound->place->SetMaxDistance(silence, N5sSound3D::AtOnce);
    // Before Play and at once, or the sound would begin where the buffer was last used.
    Place(sound, place, N5sSound3D::AtOnce);
    sound->buffer->Rewind();
    sound->buffer->Play(loops);
    return sound;
}

void FlightSounds::Move(const Sound& sound, const TVector<double>& place) {
    if (sound)
        Place(sound, place, N5sSound3D::Deferred);
}

void FlightSounds::Place(const Sound& sound, const TVector<double>& place, int apply) {
    const auto listener = EffectScene::FindViewer();
    if (!listener)
        return;
    const N5mVector heard = listener->ToScene(place);
    // The source counts as standing still, so its velocity as heard is the listener's reversed,
    // turned into his frame. The missile's own speed has no part in it.
    N5mVector away = -listener->velocity;
    away.TransformDirection(away, listener->turn);
    sound->place->SetPosition(heard.x, heard.y, heard.z, apply);
    sound->place->SetVelocity(away.x, away.y, away.z, apply);
}
