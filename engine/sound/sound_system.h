#pragma once

#include "engine/sound/sound_buffer.h"

#include <array>
#include <atomic>
#include <functional>
#include <map>
#include <memory>
#include <mutex>
#include <string>
#include <vector>

// The one sound system: volumes, pauses, the listener. Made before all sounds and destroyed after them.
class N5sSystem {
public:
    explicit N5sSystem(IDirectSound8::Output output = IDirectSound8::Speakers);
    ~N5sSystem();
    N5sSystem(const N5sSystem&) = delete;
    N5sSystem& operator=(const N5sSystem&) = delete;

    static N5sSystem* Get();

    // 0..1; all sounds follow at once.
    float GetCategoryVolume(int category) const;
    void SetCategoryVolume(int category, float volume);
    float GetGlobalVolume() const;
    void SetGlobalVolume(float volume);
    void SetSoundEnabled(bool enabled); // off: silence
    void SetOutsideHeard(bool heard);   // off: what is outside goes on in silence, see SOUND_OUTSIDE

    // Off: both ears hear the same and no pitch changes, but what is far away is quieter all the same.
    void Set3DEnabled(bool on) { is3DEnabled = on; }
    bool Is3DEnabled() const { return is3DEnabled; }

    // While paused no sound starts, but for those with SOUND_DURING_PAUSE; the others start with the
    // resumption.
    bool IsPaused() const;
    void SetPaused(bool paused);

    // Stops what plays in the categories at this moment, without a word to its listeners, and starts it
    // again.
    void PauseCategories(std::initializer_list<int> categories);
    void ResumeCategories(std::initializer_list<int> categories);

    void SetDopplerFactor(float factor);
    void Update3DSounds(); // once a frame: applies the deferred places

    // Once a frame, with its seconds: music and engines are lower while somebody speaks, shots and the like a
    // little.
    void StepBackForSpeech(float time);

    IDirectSound8& Device() { return device; } // tests render through it

private:
    friend class N5sSoundBuffer;
    void Add(N5sSoundBuffer& sound);
    void Remove(N5sSoundBuffer& sound);
    void ForEach(const std::function<void(N5sSoundBuffer&)>& action);
    void ApplyVolumes();
    float GetAudibleVolume(int category, int flags) const;

    // The samples of a file for all who share them; they go with their last user.
    std::shared_ptr<const SoundSamples> Share(const std::string& fileName);

    IDirectSound8 device;
    std::array<std::atomic<float>, 32> categoryVolumes;
    std::atomic<float> globalVolume = 1;
    std::atomic<float> background = 1; // what speech leaves of music and engines
    std::atomic<bool> enabled = true, isOutsideHeard = true, is3DEnabled = true;
    std::atomic<bool> paused = false;

    // Held while listeners are called, and taken before the other locks. A thread whose listener deleted its
    // sound may outlive the system, so it has a share in it.
    std::shared_ptr<std::recursive_mutex> listenersLock = std::make_shared<std::recursive_mutex>();
    std::mutex soundsLock;
    std::vector<N5sSoundBuffer*> sounds;
    std::mutex poolLock;
    std::map<std::string, std::weak_ptr<const SoundSamples>> pool;
};
