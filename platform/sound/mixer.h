#pragma once

#include "platform/sound/voice.h"

#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace mixer {

// All voices and the lock that guards them. It is the last to be taken: whoever holds it calls nobody.
class Mixer {
public:
    explicit Mixer(DWORD rate)
        : rate(rate) {}

    void Render(std::span<float> samples); // left and right in turn

    std::mutex lock;
    const DWORD rate;
    float dopplerFactor = 1;
    std::vector<std::shared_ptr<Voice>> voices;
};

} // namespace mixer
