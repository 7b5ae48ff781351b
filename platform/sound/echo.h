#pragma once

#include "platform/sound.h"

#include <span>
#include <vector>

namespace mixer {

// Two delay lines, one for each ear, that feed themselves.
class Echo {
public:
    explicit Echo(DWORD rate);

    void Set(const DSFXEcho& settings); // keeps what is still ringing
    void Silence();
    void Process(std::span<float> samples); // left and right in turn

private:
    const DWORD rate;
    std::vector<float> line; // as long as the longest delay
    std::size_t now = 0;     // frame in the line where the next sound goes
    std::size_t leftDelay = 1, rightDelay = 1;
    float wet = 0, feedback = 0;
    bool swapSides = false;
};

} // namespace mixer
