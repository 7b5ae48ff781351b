#pragma once

#include "platform/types.h"

#include <atomic>
#include <functional>
#include <memory>
#include <span>
#include <thread>

// Plays what a function gives it, on a thread of its own. Where there is nothing to play on, the function is
// called all the same, as fast as a loudspeaker would ask.
class AudioOutput {
public:
    using Source = std::function<void(std::span<float>)>; // left and right in turn

    explicit AudioOutput(DWORD wantedRate);
    ~AudioOutput();
    AudioOutput(const AudioOutput&) = delete;
    AudioOutput& operator=(const AudioOutput&) = delete;

    DWORD Rate() const { return rate; }
    void Start(Source source); // once

private:
    void RunSilently();

    DWORD rate;
    DWORD device = 0; // 0: none
    Source source;
    std::atomic<bool> ending = false;
    std::thread clock;
};
