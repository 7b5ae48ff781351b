#include "platform/sound.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <utility>
#include <vector>

namespace {

constexpr DWORD Rate = 44100;

DSBUFFERDESC Describe(int channels, int bits, DWORD rate, std::size_t bytes, DWORD capabilities = 0) {
    DSBUFFERDESC description;
    description.dwFlags = capabilities;
    description.dwBufferBytes = DWORD(bytes);
    WAVEFORMATEX& format = description.wfxFormat;
    format.nChannels = WORD(channels);
    format.wBitsPerSample = WORD(bits);
    format.nSamplesPerSec = rate;
    format.nBlockAlign = WORD(channels * bits / 8);
    format.nAvgBytesPerSec = rate * format.nBlockAlign;
    return description;
}

struct Sound {
    std::shared_ptr<IDirectSoundBuffer8> buffer;

    Sound(IDirectSound8& device, const DSBUFFERDESC& description, const std::vector<BYTE>& samples) {
        EXPECT_EQ(device.CreateSoundBuffer(description, buffer), S_OK);
        EXPECT_EQ(buffer->Write(0, samples), S_OK);
    }
    IDirectSoundBuffer8* operator->() const { return buffer.get(); }
};

// Half of full loudness all the time, in one channel of 16 bits.
Sound Tone(IDirectSound8& device, std::size_t frames, DWORD capabilities = 0) {
    std::vector<BYTE> samples(frames * 2, 0);
    for (std::size_t i = 1; i < samples.size(); i += 2)
        samples[i] = 0x40;
    return Sound(device, Describe(1, 16, Rate, samples.size(), capabilities), samples);
}

std::vector<float> Render(IDirectSound8& device, std::size_t frames) {
    std::vector<float> samples(frames * 2);
    device.Render(samples);
    return samples;
}

} // namespace

TEST(Sound, MixesEveryFormatAndLoopsWithoutAGap) {
    struct Case {
        const char* name;
        int channels, bits;
        DWORD rate;
        std::vector<BYTE> samples;
        bool loop;
        std::vector<float> left, right;
    };
    const Case cases[] = {
        {"8 bit", 1, 8, Rate, {0x80, 0xC0, 0x00}, false, {0, .5, -1, 0, 0}, {0, .5, -1, 0, 0}},
        {"16 bit stereo", 2, 16, Rate, {0, 0x40, 0, 0xC0, 0, 0x20, 0, 0}, false, {.5, .25, 0}, {-.5, 0, 0}},
        {"six channels", 6, 8, Rate, {0xC0, 0x00, 1, 2, 3, 4}, false, {.5, 0}, {-1, 0}},
        {"looped", 1, 8, Rate, {0xC0, 0xA0}, true, {.5, .25, .5, .25, .5}, {.5, .25, .5, .25, .5}},
        {"half the rate, looped",
         1,
         8,
         Rate / 2,
         {0xC0, 0x80},
         true,
         {.5, .25, 0, .25, .5},
         {.5, .25, 0, .25, .5}},
        {"twice the rate", 1, 8, Rate * 2, {0xC0, 0, 0xA0, 0}, false, {.5, .25, 0}, {.5, .25, 0}},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        IDirectSound8 device(IDirectSound8::Pulled, Rate);
        Sound sound(device, Describe(c.channels, c.bits, c.rate, c.samples.size()), c.samples);
        sound->Play(c.loop ? DSBPLAY_LOOPING : 0);
        const std::vector<float> mix = Render(device, c.left.size());
        for (std::size_t i = 0; i < c.left.size(); ++i) {
            EXPECT_NEAR(mix[i * 2], c.left[i], 1e-5) << i;
            EXPECT_NEAR(mix[i * 2 + 1], c.right[i], 1e-5) << i;
        }
        EXPECT_EQ(sound->GetStatus(), c.loop ? DSBSTATUS_PLAYING | DSBSTATUS_LOOPING : 0);
    }
}

// Whatever ends a sound or lets it go on in its middle: from one sample to the next it changes little, and
// soon there is silence.
TEST(Sound, IsCutOffWithoutAClick) {
    const struct {
        const char* name;
        DWORD capabilities;
        void (*end)(Sound&);
    } cases[] = {{"stopped", 0, [](Sound& sound) { sound->Stop(); }},
                 {"deleted", 0, [](Sound& sound) { sound.buffer.reset(); }},
                 {"rewound", 0,
                  [](Sound& sound) {
                      sound->Stop();
                      sound->SetCurrentPosition(0);
                  }},
                 {"with an echo", DSBCAPS_CTRLFX, [](Sound& sound) { sound->StopSoftly(1); }}};
    for (const auto& [name, capabilities, end] : cases) {
        SCOPED_TRACE(name);
        IDirectSound8 device(IDirectSound8::Pulled, Rate);
        Sound sound = Tone(device, Rate, capabilities);
        if (capabilities)
            sound->SetEcho({.fWetDryMix = 0});
        sound->SetCurrentPosition(2000);
        sound->Play(DSBPLAY_LOOPING);
        std::vector<float> heard = Render(device, 1000);
        EXPECT_NEAR(heard.back(), 0.5f, 0.01f);
        end(sound);
        const std::vector<float> rest = Render(device, 1000);
        heard.insert(heard.end(), rest.begin(), rest.end());
        EXPECT_EQ(heard.back(), 0);
        float before = 0, jump = 0;
        for (std::size_t i = 0; i < heard.size(); i += 2)
            jump = std::max(jump, std::abs(heard[i] - std::exchange(before, heard[i])));
        EXPECT_LT(jump, 0.02f);
    }
}

TEST(Sound, RefusesFormatsThatMakeNoSense) {
    IDirectSound8 device(IDirectSound8::Pulled);
    std::shared_ptr<IDirectSoundBuffer8> buffer;
    DSBUFFERDESC wrongAlign = Describe(2, 16, Rate, 100);
    wrongAlign.wfxFormat.nBlockAlign = 1;
    for (const DSBUFFERDESC& description : {Describe(0, 16, Rate, 100), Describe(1, 24, Rate, 99),
                                            Describe(1, 8, 0, 9), Describe(2, 16, Rate, 3), wrongAlign}) {
        EXPECT_EQ(device.CreateSoundBuffer(description, buffer), E_INVALIDARG);
        EXPECT_EQ(buffer, nullptr);
    }
}

TEST(Sound, TellsWhereItIsAndEveryStop) {
    IDirectSound8 device(IDirectSound8::Pulled, Rate);
    Event half, end, stop;
    Sound ring = Tone(device, 1000);
    ring->SetNotificationPositions({{999, &half}, {1999, &end}, {DSBPN_OFFSETSTOP, &stop}});

    ring->Play(DSBPLAY_LOOPING);
    Render(device, 499);
    EXPECT_FALSE(half.Wait(0));
    Render(device, 1);
    EXPECT_TRUE(half.Wait(0));
    EXPECT_EQ(ring->GetCurrentPosition(), 1000u);
    Render(device, 600);
    EXPECT_TRUE(end.Wait(0));
    EXPECT_FALSE(half.Wait(0));
    EXPECT_EQ(ring->GetCurrentPosition(), 200u);
    EXPECT_FALSE(stop.Wait(0));

    ring->Stop();
    EXPECT_TRUE(stop.Wait(0));
    EXPECT_EQ(ring->GetCurrentPosition(), 200u);
    ring->Stop();
    EXPECT_FALSE(stop.Wait(0)) << "it didn't play";
    ring->Play(0);
    ring->Stop(false);
    EXPECT_FALSE(stop.Wait(0)) << "untold";
    ring->Play(0);
    Render(device, 900);
    EXPECT_TRUE(end.Wait(0));
    EXPECT_TRUE(stop.Wait(0));
    EXPECT_EQ(ring->GetCurrentPosition(), 0u);
}

TEST(Sound, IsAsLoudAsItsSettingsSay) {
    struct Case {
        const char* name;
        LONG volume, pan;
        float x, z; // 3D when not both are 0
        float left, right;
    };
    const Case cases[] = {
        {"plain", 0, 0, 0, 0, .5, .5},
        {"softer", -2000, 0, 0, 0, .05, .05},
        {"mute", -10000, 0, 0, 0, 0, 0},
        {"to the right", 0, 2000, 0, 0, .05, .5},
        {"to the left", 0, -10000, 0, 0, .5, 0},
        {"near, ahead", 0, 0, 0, 9, .5, .5},
        {"twice the minimum distance, ahead", 0, 0, 0, 20, .25, .25},
        {"beside the right ear", 0, 0, 10, 0, 0, .5},
        {"too far", 0, 0, 0, 101, 0, 0},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.name);
        IDirectSound8 device(IDirectSound8::Pulled, Rate);
        const bool placed = c.x != 0 || c.z != 0;
        Sound sound = Tone(device, 1000, placed ? DSBCAPS_CTRL3D | DSBCAPS_MUTE3DATMAXDISTANCE : 0);
        sound->SetVolume(c.volume);
        sound->SetPan(c.pan);
        if (placed) {
            sound->SetMinDistance(10, DS3D_IMMEDIATE);
            sound->SetMaxDistance(100, DS3D_IMMEDIATE);
            sound->SetPosition(c.x, 0, c.z, DS3D_DEFERRED);
            device.CommitDeferredSettings();
        }
        sound->Play(0);
        const std::vector<float> mix = Render(device, 1);
        EXPECT_NEAR(mix[0], c.left, 1e-4);
        EXPECT_NEAR(mix[1], c.right, 1e-4);
    }
}

TEST(Sound, RisesInPitchWhenItComesNearer) {
    IDirectSound8 device(IDirectSound8::Pulled, Rate);
    Sound sound = Tone(device, Rate, DSBCAPS_CTRL3D);
    sound->SetPosition(0, 0, 100, DS3D_IMMEDIATE);
    sound->SetVelocity(0, 0, -1700, DS3D_IMMEDIATE);
    device.SetDopplerFactor(0.1f);
    sound->Play(DSBPLAY_LOOPING);
    Render(device, 1000);
    EXPECT_NEAR(sound->GetCurrentPosition() / 2.0, 2000, 2);
}

TEST(Sound, EchoRingsOnAfterASoftStop) {
    IDirectSound8 device(IDirectSound8::Pulled, 1000); // a frame is a millisecond
    std::vector<BYTE> samples(1000, 0xC0);
    Sound sound(device, Describe(1, 8, 1000, 1000, DSBCAPS_CTRLFX), samples);
    Event stop;
    sound->SetNotificationPositions({{DSBPN_OFFSETSTOP, &stop}});
    DSFXEcho echo;
    echo.fLeftDelay = 100;
    echo.fRightDelay = 200;
    EXPECT_EQ(sound->SetEcho(echo), S_OK);

    sound->Play(DSBPLAY_LOOPING);
    Render(device, 300);
    sound->StopSoftly(500);
    std::vector<float> mix = Render(device, 400);
    // Behind the last sample: the first echo for one delay, then the echo of the echo.
    EXPECT_GT(mix[50 * 2], 0.2f);
    EXPECT_GT(mix[150 * 2], 0.05f);
    EXPECT_LT(mix[150 * 2], mix[50 * 2]);
    EXPECT_GT(mix[150 * 2 + 1], 0.2f);
    EXPECT_EQ(sound->GetCurrentPosition(), 300u);
    EXPECT_FALSE(stop.Wait(0));

    sound->Play(DSBPLAY_LOOPING);
    Render(device, 200);
    EXPECT_EQ(sound->GetCurrentPosition(), 500u) << "went on where it was";
    sound->StopSoftly(500);
    Render(device, 500);
    EXPECT_TRUE(stop.Wait(0));
    EXPECT_EQ(sound->GetStatus(), 0u);
}

TEST(Sound, DuplicatesShareSamplesOnly) {
    IDirectSound8 device(IDirectSound8::Pulled, Rate);
    Sound first = Tone(device, 1000);
    const std::shared_ptr<IDirectSoundBuffer8> second = device.DuplicateSoundBuffer(*first.buffer, 0);
    second->SetVolume(-2000);
    second->Play(0);
    EXPECT_NEAR(Render(device, 100)[0], 0.05f, 1e-4);
    EXPECT_EQ(first->GetStatus(), 0u);
    EXPECT_EQ(first->GetCurrentPosition(), 0u);
    first.buffer.reset();
    EXPECT_NEAR(Render(device, 100)[0], 0.05f, 1e-4);
}

// Both with a loudspeaker that nobody hears and with none at all.
TEST(Sound, RunsByItself) {
    const std::string driver = std::getenv("SDL_AUDIODRIVER") ? std::getenv("SDL_AUDIODRIVER") : "";
    for (const char* name : {"dummy", "none of this name"}) {
        SCOPED_TRACE(name);
        setenv("SDL_AUDIODRIVER", name, 1);
        IDirectSound8 device;
        Sound sound = Tone(device, Rate / 10);
        Event stop;
        sound->SetNotificationPositions({{DSBPN_OFFSETSTOP, &stop}});
        sound->Play(0);
        EXPECT_TRUE(stop.Wait(20000));
        sound.buffer.reset();
    }
    setenv("SDL_AUDIODRIVER", driver.c_str(), 1);
}
