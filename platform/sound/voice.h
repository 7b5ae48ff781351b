#pragma once

#include "platform/sound.h"
#include "platform/sound/echo.h"

#include <cstdint>
#include <memory>
#include <span>
#include <vector>

namespace mixer {

struct Samples {
    WAVEFORMATEX format;
    std::vector<BYTE> bytes;

    std::size_t Frames() const { return bytes.size() / format.nBlockAlign; }
};

struct Vector {
    float x = 0, y = 0, z = 0;
};

struct Place {
    Vector position, velocity;
    float minDistance = 1;
    float maxDistance = 1e9f;
};

struct Gains {
    float left = 1, right = 1;
};

// One buffer as the mixer sees it. Guarded by the mixer's lock.
struct Voice {
    std::shared_ptr<Samples> samples;
    DWORD capabilities = 0;

    bool playing = false;
    bool looping = false;
    std::uint64_t position = 0; // in frames, the lower 32 bits are the part between two
    std::uint64_t lastsFor = 0; // frames until a soft stop ends; 0 when there is none
    bool stopIsTold = true;

    LONG volume = DSBVOLUME_MAX;
    LONG pan = 0;
    DWORD frequency = 0;        // hertz; 0: that of the samples
    Place place, nextPlace;     // the next counts from the listener's commit on
    bool waitsForPlace = false; // it begins where it belongs, not where it was before
    std::unique_ptr<Echo> echo;
    std::vector<DSBPOSITIONNOTIFY> notifications;

    bool justStarted = true; // its gains have nothing to glide from
    Gains gains;

    // What was cut off in the middle fades within the next block: it would click.
    bool cut = false;
    std::uint64_t cutAt = 0;
    std::unique_ptr<Samples> cutFrom; // its samples as they were, where others have taken their place since
    bool abandoned = false;           // nobody has it any more, but for that

    void Start(bool loop);
    void Stop(bool told);
    void CutOff();
    void Write(std::size_t offset, std::span<const BYTE> bytes); // goes on at the beginning

    // Adds the next frames to the mix, left and right in turn.
    void Mix(std::span<float> mix, DWORD rate, float dopplerFactor);

private:
    bool IsPlaced() const { return capabilities & DSBCAPS_CTRL3D; }
    std::uint64_t Step(DWORD rate, float dopplerFactor) const;
    Gains WantedGains() const;
    std::size_t Reach(std::size_t frames, std::uint64_t step) const;
    void Resample(const Samples& source, std::span<float> sound, std::uint64_t from,
                  std::uint64_t step) const;
    void End(bool told);
    void Advance(std::uint64_t distance);
    void Notify(std::size_t from, std::size_t distance) const;
    void MixCutOff(std::span<float> mix, std::uint64_t step);
    void AddTo(std::span<float> mix, std::span<const float> sound, Gains wanted);
};

} // namespace mixer
