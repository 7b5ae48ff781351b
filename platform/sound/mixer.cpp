/*
 * Mixes all sounding voices into the output block by block and limits the sum to -1..1.
 */
#include "platform/sound/mixer.h"

#include <algorithm>

namespace mixer {

void Mixer::Render(std::span<float> samples) {
    // Short enough for cursors that move steadily.
    constexpr std::size_t Block = 256 * 2;

    std::fill(samples.begin(), samples.end(), 0.0f);
    while (!samples.empty()) {
        const std::span<float> block = samples.first(std::min(samples.size(), Block));
        samples = samples.subspan(block.size());
        // Taken anew for each block, so other threads get their turn during a long Render.
        const std::lock_guard guard(lock);
        for (const std::shared_ptr<Voice>& voice : voices) {
            if (voice->playing || voice->cut)
                voice->Mix(block, rate, dopplerFactor);
        }
        // Only after mixing, so an abandoned voice has had its block to fade in.
        std::erase_if(voices, [](const auto& voice) { return voice->abandoned; });
        for (float& sample : block)
            sample = std::clamp(sample, -1.0f, 1.0f);
    }
}

} // namespace mixer
