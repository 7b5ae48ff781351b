#pragma once

#include "engine/gui/sound.h"
#include "engine/sound/sound_file.h"

#include <memory>
#include <stdexcept>
#include <string>
#include <thread>
#include <vector>

class N5sSystem;
class SoundStream;
struct SoundSamples;

enum SoundFlags {
    SOUND_3D = 1,            // has a place: see N5sSound3D
    SOUND_ECHO = 2,          // see SetEcho; the echo rings on after Stop
    SOUND_STREAMED = 4,      // read while it plays, whatever its size
    SOUND_WHOLE = 8,         // never read while it plays
    SOUND_EVENTS = 16,       // can have listeners
    SOUND_POOLED = 32,       // shares its samples with all others of the same file
    SOUND_DURING_PAUSE = 64, // can start while the sound system is paused
    SOUND_PAN = 128,         // heeds SetPan
    SOUND_PLAYLIST = 256,    // its file is the first of several, all streamed: see GetMusicFile
    SOUND_OUTSIDE = 512,     // not heard in rooms, like all that has a place or heeds SetPan
};

// Each category has a volume that the player sets.
enum SoundCategory { SOUND_MUSIC = 1, SOUND_EFFECTS = 2, SOUND_SPEECH = 3, SOUND_ENGINES = 4 };

struct SoundParameters {
    std::string fileName;
    int category = 0;
    int flags = 0;
};

// Misuse of the sound system: a second one, a listener for a buffer without SOUND_EVENTS and the like.
// Missing and damaged files are no reason for it.
class N5sException : public std::runtime_error {
public:
    using std::runtime_error::runtime_error;
};

// What the device takes for a volume between 0 and 1.
LONG ToDeviceVolume(float volume);

// One sound that can be played. Needs an N5sSystem, which outlives it. A file that is missing or can't be
// played becomes a moment of silence: it ends and tells its listeners like any other sound.
class N5sSoundBuffer final : public N5wSound {
public:
    class Events {
    public:
        virtual ~Events() = default;
        // The sound played to its end, or was stopped while it played. Comes on a thread of the sound system,
        // which holds the lock for listeners: set a flag here and act on the main thread, or delete the
        // buffer.
        virtual void OnStop(N5sSoundBuffer& buffer) = 0;
    };

    explicit N5sSoundBuffer(const SoundParameters& parameters);
    ~N5sSoundBuffer() override;
    N5sSoundBuffer(const N5sSoundBuffer&) = delete;
    N5sSoundBuffer& operator=(const N5sSoundBuffer&) = delete;

    // From the current position on. Changes nothing for a sound that plays.
    void Play(bool loop = false) override;
    void Stop() override; // keeps the position
    void Rewind() override;
    bool IsPlaying() const;

    void SetVolume(float volume); // 0..1, times the volumes of the category and of the whole system
    float GetVolume() const { return volume; }
    void SetPan(float pan); // -1 left .. 1 right
    void VaryPitch();       // a little, and never as for the sound before: what is heard often tires less

    float GetLength() const; // seconds, as the positions
    float GetPosition() const;
    void SetPosition(float seconds);

    // Mix and feedback in percent, delays in milliseconds; with swapped sides each echo changes its ear.
    void SetEcho(float wetDryMix, float feedback, float leftDelay, float rightDelay, bool swapSides = false);

    void AddListener(Events* listener);
    void RemoveListener(Events* listener);

    // The list of a sound made with SOUND_PLAYLIST; null for others, and when its first file can't be played.
    N5sMultiMusicFile* GetMusicFile() const;

private:
    friend class N5sSystem;
    friend class N5sSound3D;
    struct Notices;

    void Load(const std::string& fileName);
    void LoadWhole(N5sMusicFile* file);
    void StartThread();
    void EndThread();
    void Run(std::shared_ptr<Notices> notices);
    void TellListeners(Notices& notices);

    bool IsHeard() const;
    void Start(bool loop);
    void StopDevice(bool told);
    void Pause();
    void Resume();
    void ApplyVolume();

    N5sSystem& system;
    const int category;
    const int flags;
    std::shared_ptr<Notices> notices;             // with a thread only; outlives the device's buffer
    std::shared_ptr<const SoundSamples> original; // when the samples are shared
    std::unique_ptr<SoundStream> stream;          // null when the device has the whole file
    std::shared_ptr<IDirectSoundBuffer8> device;
    WAVEFORMATEX format;
    std::int64_t size = 0; // bytes of the whole file's samples

    float volume = 1;
    DSFXEcho echo;
    bool loops = false;
    // What it does when the pause is over that keeps it silent.
    enum class Waiting { No, ToStart, ToGoOn } waiting = Waiting::No;

    std::vector<Events*> listeners; // under the system's lock for listeners
    std::thread thread;
};

// Places a sound made with SOUND_3D; does nothing for others. Relative to the listener: +X right, +Y up, +Z
// ahead.
class N5sSound3D {
public:
    enum Apply { Deferred = 0, AtOnce = 1 }; // deferred: with the others at the end of the frame

    explicit N5sSound3D(const N5sSoundBuffer& buffer);
    void SetPosition(float x, float y, float z, int apply);
    void SetVelocity(float x, float y, float z, int apply);
    void SetMinDistance(float distance, int apply); // full volume up to here
    void SetMaxDistance(float distance, int apply); // silence beyond

private:
    std::shared_ptr<IDirectSoundBuffer8> buffer;
};

// For sounds that nobody keeps: deletes the buffer and itself when the sound ends.
class N5sDestroyBuffer final : public N5sSoundBuffer::Events {
public:
    void OnStop(N5sSoundBuffer& buffer) override;
};
