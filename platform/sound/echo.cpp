/*
 * Adds echoes to a stereo stream with a ring of past frames. For each frame it fetches what was
 * stored one delay ago, stores the input plus the feedback share of that, and moves the output
 * toward the delayed sound by the wet share. Until Set is called, wet is 0 and the sound passes
 * unchanged.
 */
#include "platform/sound/echo.h"

#include <algorithm>
#include <cmath>

namespace mixer {
namespace {

constexpr float LongestDelay = 2000; // milliseconds

// A fading echo would otherwise end in numbers so small that the processor takes its slow path for them.
float WithoutDust(float sample) { return std::abs(sample) < 1e-9f ? 0 : sample; }

} // namespace

Echo::Echo(DWORD rate)
    : rate(rate)
    , line((std::size_t(rate * LongestDelay / 1000) + 1) * 2) {}

void Echo::Set(const DSFXEcho& settings) {
    auto frames = [this](float milliseconds) {
        // At least one frame: a delay of 0 would read the slot about to be overwritten, which
        // holds the oldest sound.
        return std::max<std::size_t>(1,
                                     std::size_t(std::clamp(milliseconds, 1.0f, LongestDelay) * rate / 1000));
    };
    wet = std::clamp(settings.fWetDryMix, 0.0f, 100.0f) / 100;
    feedback = std::clamp(settings.fFeedback, 0.0f, 100.0f) / 100;
    leftDelay = frames(settings.fLeftDelay);
    rightDelay = frames(settings.fRightDelay);
    swapSides = settings.lPanDelay != 0;
}

void Echo::Silence() { std::fill(line.begin(), line.end(), 0.0f); }

void Echo::Process(std::span<float> samples) {
    const std::size_t frames = line.size() / 2;
    for (std::size_t i = 0; i + 1 < samples.size(); i += 2) {
        // Adding frames first keeps the unsigned sum from going below 0: now 10, delay 22050 and
        // 88201 frames give 66161.
        const float left = line[(now + frames - leftDelay) % frames * 2];
        const float right = line[(now + frames - rightDelay) % frames * 2 + 1];
        line[now * 2] = WithoutDust(samples[i] + feedback * (swapSides ? right : left));
        line[now * 2 + 1] = WithoutDust(samples[i + 1] + feedback * (swapSides ? left : right));
        samples[i] += (left - samples[i]) * wet;
        samples[i + 1] += (right - samples[i + 1]) * wet;
        now = now + 1 == frames ? 0 : now + 1;
    }
}

} // namespace mixer
