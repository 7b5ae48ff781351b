/*
 * Plays files through a small ring buffer that is refilled while it is heard, and compares the
 * output with the file sample by sample. Player takes the part of the thread that would refill it:
 * Pull renders a little, looks whether a quarter was passed and calls Refill. So loops, ends and
 * pauses fall on exact frames. Positions of a stream are in bytes, two for each frame of these
 * files with one channel.
 */
#include "engine/sound/samples.h"
#include "engine/sound/sound_stream.h"
#include "tests/sound/fixtures.h"

#include <algorithm>

namespace {

// A streamed file, refilled by the test whenever the device asks for it.
struct Player {
    // Declared before the stream, so it is destroyed after it.
    IDirectSound8 device{IDirectSound8::Pulled, MixRate};
    std::unique_ptr<SoundStream> stream;
    Event quarter, stopped;

    explicit Player(const std::string& name) {
        stream = SoundStream::Open(device, OpenSoundFile(name), 0);
        std::vector<DSBPOSITIONNOTIFY> positions = stream->Quarters(quarter);
        // The stop is told together with the quarters, as both go into one list of positions.
        positions.push_back({DSBPN_OFFSETSTOP, &stopped});
        stream->Device()->SetNotificationPositions(positions);
    }

    void Play(bool loop) {
        stream->SetLooping(loop);
        // The ring itself always loops, even if the file is to be heard once; whether the file
        // begins again is up to the stream.
        stream->Device()->Play(DSBPLAY_LOOPING);
    }

    // The left side only.
    std::vector<float> Pull(std::size_t frames) {
        std::vector<float> left;
        while (left.size() < frames) {
            // At most 1000 frames at a time, so that a passed quarter is noticed and refilled
            // before the device comes round to old samples.
            const std::vector<float> part = Render(device, std::min<std::size_t>(1000, frames - left.size()));
            for (std::size_t i = 0; i < part.size(); i += 2)
                left.push_back(part[i]);
            if (quarter.Wait(0))
                stream->Refill();
        }
        return left;
    }
};

} // namespace

TEST(SoundStream, MixesALongOggLoopWithAShortWave) {
    WriteOgg("long.ogg", Tone(4.5, 441, 0.4));
    WriteWave("short.wav", Steady(0.5, 0.25));
    const std::unique_ptr<N5sMusicFile> file = OpenSoundFile("long.ogg");
    std::vector<std::int16_t> expected(std::size_t(file->GetSize() / 2));
    DWORD read = 0;
    ASSERT_EQ(file->Read(reinterpret_cast<BYTE*>(expected.data()), DWORD(file->GetSize()), read), S_OK);

    Player player("long.ogg");
    const SoundSamples wave = LoadSamples(player.device, OpenSoundFile("short.wav").get(), 0);
    player.Play(true);
    player.Pull(MixRate);
    wave.buffer->Play(0);
    const std::vector<float> mix = player.Pull(MixRate * 9);
    for (std::size_t i = 0; i < mix.size(); ++i) {
        // The wave starts after one second of music, hence the offset. The remainder carries the
        // comparison over the seams of the loop.
        const float music = expected[(i + MixRate) % expected.size()] / 32768.0f;
        const float extra = i < MixRate / 2 ? 0.25f : 0;
        ASSERT_NEAR(mix[i], music + extra, 1e-4) << i;
    }
    EXPECT_NEAR(player.stream->GetPosition(), MixRate * 2, 10) << "10 seconds into a loop of 4.5";
}

TEST(SoundStream, LoopsFromAnywhereAndEndsWhenItLoopsNoMore) {
    std::vector<std::int16_t> steps(std::size_t(MixRate) * 3);
    for (std::size_t i = 0; i < steps.size(); ++i)
        steps[i] = std::int16_t(1000 * (1 + i * 30 / steps.size()));
    WriteWave("long.wav", steps);
    const auto at = [&](double seconds) {
        return float(steps[std::size_t(seconds * MixRate) % steps.size()]) / 32768;
    };
    Player player("long.wav");
    player.stream->SetPosition(MixRate * 2 * 29 / 10); // less than a ring before its end
    player.Play(true);
    std::vector<float> mix = player.Pull(MixRate * 5);
    // One second after 2.9 is 3.9, the very edge of a step; 3.95 asks for its middle. In the file
    // that is 0.95, so 10000 is expected.
    EXPECT_NEAR(mix[MixRate], at(3.95), 1e-3);
    EXPECT_NEAR(mix[MixRate * 4], at(6.95), 1e-3);

    player.stream->Device()->Stop(false); // after 7.9 seconds: 1.1 are left
    // Goes on where it was stopped, 1.9 seconds into the file, but now without the loop.
    player.Play(false);
    mix = player.Pull(MixRate * 2);
    EXPECT_NEAR(mix[MixRate / 2], at(8.45), 1e-3);
    EXPECT_NEAR(mix[MixRate], at(8.95), 1e-3);
    EXPECT_EQ(mix[MixRate * 3 / 2], 0);
}

TEST(SoundStream, StopsOnceWhenAllIsHeard) {
    WriteWave("long.wav", Steady(3, 0.5));
    Player player("long.wav");
    player.Play(false);
    const std::vector<float> mix = player.Pull(MixRate * 5);
    EXPECT_NEAR(mix[3 * MixRate - 1], 0.5, 1e-3);
    // Exact zeros from the first frame behind the end: old samples left in the ring would show
    // here.
    EXPECT_EQ(std::ranges::count(mix.begin() + 3 * MixRate, mix.end(), 0.0f), 2 * MixRate)
        << "nothing of its beginning is heard behind its end";
    EXPECT_TRUE(player.stopped.Wait(0));
    EXPECT_EQ(player.stream->GetPosition(), 0);
    EXPECT_EQ(player.stream->Device()->GetStatus(), 0u);

    // Again, from the middle.
    player.stream->SetPosition(2 * MixRate * 2);
    EXPECT_EQ(player.stream->GetPosition(), 2 * MixRate * 2);
    player.Play(false);
    const std::vector<float> rest = player.Pull(MixRate * 3);
    EXPECT_NEAR(rest[MixRate - 1], 0.5, 1e-3);
    // From byte 176400, two seconds in, one second is left.
    EXPECT_EQ(rest[MixRate], 0);
    EXPECT_TRUE(player.stopped.Wait(0));
    // The wait before took the signal, so a second stop would show here.
    EXPECT_FALSE(player.stopped.Wait(0));

    // Paused right behind its end, before it could be rewound.
    player.Play(false);
    player.Pull(MixRate * 3);
    // Renders on without a refill, so the stream hasn't yet dealt with the quarter in which its
    // file ended.
    while (!player.quarter.Wait(0))
        Render(player.device, 1000);
    player.stream->Device()->Stop(false);
    player.stream->Refill();
    player.Play(false);
    EXPECT_EQ(std::ranges::count(player.Pull(MixRate), 0.0f), MixRate) << "it isn't heard again";
    EXPECT_TRUE(player.stopped.Wait(0));
}
