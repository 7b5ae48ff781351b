#pragma once

#include "platform/sound/voice.h"

#include <memory>
#include <mutex>
#include <span>
#include <vector>

namespace mixer {

// All voices and the lock that guards them. Notifications are set under the lock: their events take none.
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
