#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "engine/sound/sound_pool.h"

class StaticObject;

// One sound for all shots of a weapon. They are quieter from afar, and nobody hears those that are very far.
class ShotSounds {
public:
    ShotSounds() = default;
    ~ShotSounds();
    ShotSounds(const ShotSounds&) = delete;
    ShotSounds& operator=(const ShotSounds&) = delete;

    void Load(const StaticObject& owner, const N5String& file, int count); // so many at the same time
    void Play(const TVector<double>& place) const;

private:
    SoundBuffersPoolManager* pool = nullptr;
    SoundBuffersPoolObject* sounds = nullptr;
    int list = 0;
};
