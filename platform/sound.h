#pragma once

#include "platform/threads.h"
#include "platform/types.h"

#include <functional>
#include <memory>
#include <span>
#include <vector>

// Sounds: rings of samples that the machine plays and mixes while the program refills them.
// Everything here may be called from any thread.

// How samples are stored. The first 16 bytes are those of a wave file's format.
struct WAVEFORMATEX {
    WORD wFormatTag = 1;
    WORD nChannels = 0;
    DWORD nSamplesPerSec = 0;
    DWORD nAvgBytesPerSec = 0;
    WORD nBlockAlign = 0; // bytes of one sample in all channels
    WORD wBitsPerSample = 0;
    WORD cbSize = 0;
};
constexpr WORD WAVE_FORMAT_PCM = 1;
bool IsPlayable(const WAVEFORMATEX& format); // PCM of 8 or 16 bits, any sensible rate, any number of channels

// What a buffer can do beyond playing with a volume and a balance.
constexpr DWORD DSBCAPS_CTRL3D = 0x10;
constexpr DWORD DSBCAPS_CTRLFX = 0x200;
constexpr DWORD DSBCAPS_MUTE3DATMAXDISTANCE = 0x20000;

struct DSBUFFERDESC {
    DWORD dwFlags = 0;
    DWORD dwBufferBytes = 0;
    WAVEFORMATEX wfxFormat;
};

// Sets the event when the play cursor passes the offset, or whenever the buffer stops, by itself or by Stop.
constexpr DWORD DSBPN_OFFSETSTOP = 0xFFFFFFFF;
struct DSBPOSITIONNOTIFY {
    DWORD dwOffset = 0;
    Event* event = nullptr; // outlives the buffer
};

constexpr DWORD DSBPLAY_LOOPING = 1;
constexpr DWORD DSBSTATUS_PLAYING = 1;
constexpr DWORD DSBSTATUS_LOOPING = 4;
constexpr DWORD DSBSTATUS_RINGINGOUT = 0x100; // playing, but after a soft stop

constexpr LONG DSBVOLUME_MIN = -10000; // silence; volumes and balances are hundredths of a decibel
constexpr LONG DSBVOLUME_MAX = 0;

// Changes of 3D settings count at once or from the listener's next CommitDeferredSettings on.
constexpr DWORD DS3D_IMMEDIATE = 0;
constexpr DWORD DS3D_DEFERRED = 1;

struct DSFXEcho {
    float fWetDryMix = 50;  // percent
    float fFeedback = 50;   // percent
    float fLeftDelay = 500; // milliseconds, 1 to 2000
    float fRightDelay = 500;
    LONG lPanDelay = 0; // 1: the echoes change sides each time
};

class AudioOutput;
namespace mixer {
class Mixer;
struct Place;
struct Samples;
struct Voice;
} // namespace mixer

class IDirectSoundBuffer8 {
public:
    IDirectSoundBuffer8(std::shared_ptr<mixer::Mixer> mixer, std::shared_ptr<mixer::Voice> voice);
    ~IDirectSoundBuffer8(); // silences it
    IDirectSoundBuffer8(const IDirectSoundBuffer8&) = delete;
    IDirectSoundBuffer8& operator=(const IDirectSoundBuffer8&) = delete;

    void Play(DWORD flags); // changes nothing while it plays

    // Keeps the cursor where it is. Untold, no notification comes of it.
    void Stop(bool told = true);

    // The samples fall silent at once and the cursor waits, but the echo rings on; after the time the buffer
    // stops. Play before that goes on where it was.
    void StopSoftly(DWORD milliseconds, bool told = true);
    DWORD GetStatus() const;

    // The play cursor: the byte that is heard next.
    DWORD GetCurrentPosition() const;
    void SetCurrentPosition(DWORD offset);

    // Puts samples into the ring, from its start again when its end is reached.
    HRESULT Write(DWORD offset, std::span<const BYTE> samples);

    void SetVolume(LONG volume);    // -10000..0
    void SetPan(LONG pan);          // -10000 left .. 10000 right
    void SetFrequency(DWORD hertz); // at which the samples are played; 0: as they were recorded

    void SetNotificationPositions(std::vector<DSBPOSITIONNOTIFY> positions);

    // With DSBCAPS_CTRLFX only.
    HRESULT SetEcho(const DSFXEcho& echo);

    // With DSBCAPS_CTRL3D only: relative to a listener in the origin who looks along +Z, +Y up, +X right.
    // Full volume up to the minimum distance, then falling with it.
    void SetPosition(float x, float y, float z, DWORD apply);
    void SetVelocity(float x, float y, float z, DWORD apply);
    void SetMinDistance(float distance, DWORD apply);
    void SetMaxDistance(float distance, DWORD apply);

private:
    friend class IDirectSound8;
    void ChangePlace(DWORD apply, const std::function<void(mixer::Place&)>& change);

    std::shared_ptr<mixer::Mixer> mixer;
    std::shared_ptr<mixer::Voice> voice;
};

class IDirectSound8 {
public:
    // Without sound hardware everything runs the same, unheard. Pulled, it stands still but for Render.
    enum Output { Speakers, Pulled };
    explicit IDirectSound8(Output output = Speakers, DWORD pulledRate = 44100);
    ~IDirectSound8();
    IDirectSound8(const IDirectSound8&) = delete;
    IDirectSound8& operator=(const IDirectSound8&) = delete;

    // E_INVALIDARG when the format or the size makes no sense.
    HRESULT CreateSoundBuffer(const DSBUFFERDESC& description, std::shared_ptr<IDirectSoundBuffer8>& buffer);

    // The same samples with a cursor, settings and capabilities of its own.
    std::shared_ptr<IDirectSoundBuffer8> DuplicateSoundBuffer(const IDirectSoundBuffer8& original,
                                                              DWORD capabilities);

    // The listener.
    void SetDopplerFactor(float factor);
    void CommitDeferredSettings();

    // Mixes the next frames, left and right in turn, -1..1.
    void Render(std::span<float> samples);

private:
    std::shared_ptr<IDirectSoundBuffer8> MakeBuffer(std::shared_ptr<mixer::Samples> samples,
                                                    DWORD capabilities);

    std::shared_ptr<mixer::Mixer> mixer;
    std::unique_ptr<AudioOutput> speakers;
};
