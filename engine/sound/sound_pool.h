#pragma once

#include "engine/sound/sound_buffer.h"

#include <memory>
#include <mutex>
#include <optional>
#include <string>
#include <vector>

struct SoundPoolParameters {
    std::string fileName;
    int count = 1;
    int category = 0;
    int list = 0; // 0 for everybody, 1 for the player's weapons
    int flags = 0;
};

// Several buffers of one file, for a sound that overlaps itself.
class SoundBuffersPoolObject {
public:
    struct Element {
        std::unique_ptr<N5sSoundBuffer> buffer;
        std::optional<N5sSound3D> place; // with SOUND_3D
        bool isHeld = false;             // by something that moves it, also when it has ended
    };
    explicit SoundBuffersPoolObject(const SoundPoolParameters& parameters);

    Element* FindIdle(); // the first that nobody holds and that doesn't play; or null

    // Plays one from its beginning. When all do, it takes the place of the quietest, or isn't heard when it
    // is no louder than that.
    void Play(float volume = 1, float pan = 0);

private:
    std::vector<Element> elements;
};

// Hands out one set of buffers for each file, its flags and list, and destroys it when its last user gives it
// back. Ships ask for theirs on the thread that loads them.
class SoundBuffersPoolManager {
public:
    SoundBuffersPoolObject* Acquire(const SoundPoolParameters& parameters);
    void Release(SoundBuffersPoolObject* set, int list);

private:
    struct Sound {
        std::string fileName;
        int flags = 0;
        std::unique_ptr<SoundBuffersPoolObject> set;
        int users = 0;
    };
    SoundBuffersPoolObject* Share(const SoundPoolParameters& parameters); // null for a new one

    std::mutex lock;
    std::vector<Sound> lists[2];
};
