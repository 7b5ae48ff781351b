/*
 * Starts 64 looping voices and has the device mix 20 seconds of sound in blocks of a fiftieth of a
 * second. Nothing waits between the blocks, so the time used, divided by the length of the sound,
 * is the load: half a second would be 2.5 %.
 */
#include "platform/clock.h"
#include "platform/sound.h"

#include <cstdio>
#include <vector>

// How much of one core 64 voices take: half of them placed and moving, 4 with echo.
int main() {
    constexpr DWORD Rate = 44100;
    constexpr int Voices = 64, Seconds = 20;
    IDirectSound8 device(IDirectSound8::Pulled, Rate);
    std::vector<std::shared_ptr<IDirectSoundBuffer8>> voices(Voices);
    for (int i = 0; i < Voices; ++i) {
        const DWORD rate = i % 3 == 0 ? 44100 : 22050;
        const WORD channels = i % 4 == 3 ? 2 : 1;
        DSBUFFERDESC description;
        // Odd voices are the placed ones. Of the even ones 0, 2, 4 and 6 get effects and the rest
        // are plain.
        description.dwFlags = i % 2   ? DSBCAPS_CTRL3D | DSBCAPS_MUTE3DATMAXDISTANCE
                              : i < 8 ? DSBCAPS_CTRLFX
                                      : 0;
        description.wfxFormat = {WAVE_FORMAT_PCM,    channels, rate, rate * channels * 2,
                                 WORD(channels * 2), 16,       0};
        // One second of sound for each voice, which then repeats.
        description.dwBufferBytes = description.wfxFormat.nAvgBytesPerSec;
        if (FAILED(device.CreateSoundBuffer(description, voices[i])))
            return 1;
        std::vector<BYTE> samples(description.dwBufferBytes);
        for (std::size_t j = 0; j < samples.size(); ++j)
            samples[j] = BYTE(j * (i + 3) / 16);
        voices[i]->Write(0, samples);
        voices[i]->SetVolume(-1000);
        voices[i]->Play(DSBPLAY_LOOPING);
    }
    // Two channels of 882 samples.
    std::vector<float> block(Rate / 50 * 2);
    const double begin = ClockSeconds();
    for (int frame = 0; frame < Seconds * 50; ++frame) {
        for (int i = 1; i < Voices; i += 2) {
            // The position moves by 1 a block, at 50 blocks a second, which agrees with the
            // velocity of 50. Deferred changes take effect together in the commit below.
            voices[i]->SetPosition(float(i), 0, float(frame % 100) - 50, DS3D_DEFERRED);
            voices[i]->SetVelocity(0, 0, 50, DS3D_DEFERRED);
        }
        device.CommitDeferredSettings();
        device.Render(block);
    }
    const double used = ClockSeconds() - begin;
    std::printf("%d voices at %u Hz: %.2f %% of one core\n", Voices, Rate, 100 * used / Seconds);
}
