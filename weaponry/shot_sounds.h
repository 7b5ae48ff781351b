#pragma once

#include "engine/core/text.h"
#include "engine/core/vector.h"
#include "engine/sound/sound_pool.h"

#include <memory>

class LiveObject;

// The sounds of one file, for a weapon. They come from the game's store and go back there.
class PooledSounds {
public:
    PooledSounds() = default;
    ~PooledSounds();
    PooledSounds(const PooledSounds&) = delete;
    PooledSounds& operator=(const PooledSounds&) = delete;

protected:
    void Acquire(const LiveObject& owner, const N5String& file, int count, int flags);
    SoundBuffersPoolObject* sounds = nullptr; // null without a file

private:
    SoundBuffersPoolManager* pool = nullptr;
    int list = 0;
};

// One sound for all shots of a weapon. They are quieter from afar, and nobody hears those that are very far.
class ShotSounds : PooledSounds {
public:
    struct Reach { // metres
        float full = 50, silence = 1500;
    };
    void Load(const LiveObject& owner, const N5String& file, int count,
              const Reach& newReach); // so many at once
    // Of one kind of gun, for all ships together: a cruiser's turrets alone need as many.
    void Load(const LiveObject& owner, const N5String& file) { Load(owner, file, 20, {}); }
    void Play(const TVector<double>& place) const;

private:
    Reach reach;
};

// The sound of what flies by itself: it goes with it and ends with it.
class FlightSounds : PooledSounds {
public:
    struct Stop {
        void operator()(SoundBuffersPoolObject::Element* sound) const;
    };
    using Sound = std::unique_ptr<SoundBuffersPoolObject::Element, Stop>;

    void Load(const LiveObject& owner, const N5String& file, bool newLoops);
    Sound Start(const TVector<double>& place) const; // null when nobody hears it
    static void Move(const Sound& sound, const TVector<double>& place);

private:
    static void Place(const Sound& sound, const TVector<double>& place, int apply);
    bool loops = false;
};
