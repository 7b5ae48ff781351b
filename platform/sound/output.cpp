/*
 * Calls the source for frames either from SDL's audio callback or, when no device opens, from a
 * thread that keeps the same pace and throws the frames away. The rate is settled in the
 * constructor, so it can be asked for before Start.
 */
#include "platform/sound/output.h"

#include <SDL.h>

#include <algorithm>
#include <chrono>
#include <vector>

AudioOutput::AudioOutput(DWORD wantedRate)
    : rate(wantedRate) {
    if (SDL_InitSubSystem(SDL_INIT_AUDIO) != 0)
        return;
    SDL_AudioSpec wanted{}, got{};
    wanted.freq = int(wantedRate);
    wanted.format = AUDIO_F32SYS;
    wanted.channels = 2;
    wanted.samples = 512;
    wanted.userdata = this;
    wanted.callback = [](void* output, Uint8* bytes, int size) {
        static_cast<AudioOutput*>(output)->source(
            {reinterpret_cast<float*>(bytes), std::size_t(size) / sizeof(float)});
    };
    // Only the rate may differ from the wanted one; SDL converts the rest. The device opens
    // paused, so the callback cannot reach the still empty source before Start.
    device = SDL_OpenAudioDevice(nullptr, 0, &wanted, &got, SDL_AUDIO_ALLOW_FREQUENCY_CHANGE);
    if (device)
        rate = DWORD(got.freq);
    else
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
}

AudioOutput::~AudioOutput() {
    ending = true;
    if (clock.joinable())
        clock.join();
    if (device) {
        // Waits for a callback that is still running, as it uses the source.
        SDL_CloseAudioDevice(device);
        SDL_QuitSubSystem(SDL_INIT_AUDIO);
    }
}

void AudioOutput::Start(Source newSource) {
    // Set before the device or the thread runs, since both read it without a lock.
    source = std::move(newSource);
    if (device)
        SDL_PauseAudioDevice(device, 0);
    else
        clock = std::thread([this] { RunSilently(); });
}

void AudioOutput::RunSilently() {
    using Clock = std::chrono::steady_clock;
    // A hundredth of a second: 441 frames, or 882 values, at 44100 Hz.
    std::vector<float> samples(rate / 100 * 2);
    const auto length = std::chrono::duration_cast<Clock::duration>(
        std::chrono::duration<double>(double(samples.size() / 2) / rate));
    for (auto next = Clock::now(); !ending; next += length) {
        std::this_thread::sleep_until(next);
        // After a long halt of the machine the lost time stays lost, as it does with a loudspeaker.
        next = std::max(next, Clock::now() - 10 * length);
        source(samples);
    }
}
