/*
 * Plays small generated files through a sound system and judges them by the samples that come out,
 * by what a sound says of itself and by whom it tells of its stops. With a pulled device time
 * stands still until Render asks for frames, so a test moves it on by exact amounts; the tests
 * that wait for listeners run in real time instead. Changes fade in, so a test often drops one
 * reading before it measures. One system exists at a time, and it must be there before its sounds
 * are made.
 */
#include "engine/sound/sound_pool.h"
#include "engine/sound/sound_system.h"
#include "platform/clock.h"
#include "tests/sound/fixtures.h"

#include <algorithm>
#include <atomic>
#include <functional>

namespace {

// The last of 600 samples, which is the right side of the 300th frame. Each call also moves the
// device on by these 300 frames, about 7 milliseconds.
float Loudness(N5sSystem& system) { return Render(system.Device(), 300).back(); }

// A successful wait for told also resets it, so a test can wait for one stop after another. The
// count is atomic because stops may be told from another thread than the test's.
struct Counter : N5sSoundBuffer::Events {
    std::atomic<int> stops = 0;
    Event told;
    std::function<void(N5sSoundBuffer&)> action;
    void OnStop(N5sSoundBuffer& buffer) override {
        ++stops;
        if (action)
            action(buffer);
        // Set last, so the count and the action are finished when the waiting test goes on. The
        // action may have deleted the buffer, which must not be touched any more here.
        told.Set();
    }
};

constexpr std::uint32_t Long = 20000, Short = 100; // milliseconds

} // namespace

TEST(SoundBuffer, FollowsAllVolumes) {
    WriteWave("steady.wav", Steady(10, 0.5));
    N5sSystem system(IDirectSound8::Pulled);
    N5sSoundBuffer sound({.fileName = "steady.wav", .category = SOUND_EFFECTS, .flags = SOUND_WHOLE});
    sound.Play();
    EXPECT_NEAR(Loudness(system), 0.5, 1e-3);
    system.SetCategoryVolume(SOUND_EFFECTS, 0.5f);
    system.SetCategoryVolume(SOUND_MUSIC, 0);
    Loudness(system);
    // An effects volume of 0.5 becomes -1591 hundredths of a decibel: 10^(-1591 / 2000) is about
    // 0.16, which leaves 0.08 of the 0.5. The music's volume of 0 must not count for an effect.
    EXPECT_NEAR(Loudness(system), 0.5 * std::pow(10, -1591 / 2000.0), 1e-4);
    sound.SetVolume(0);
    Loudness(system);
    EXPECT_EQ(Loudness(system), 0);

    system.SetSoundEnabled(false);
    // The volume was 0 before the sound was switched off, so whatever is heard at the end comes
    // from this value, kept until the sound is on again.
    sound.SetVolume(1);
    system.SetSoundEnabled(true);
    Loudness(system);
    EXPECT_GT(Loudness(system), 0) << "set while the player looked at another window";
}

TEST(SoundBuffer, KeepsItsPlaceInTimeWhileNobodyHearsTheOutside) {
    WriteWave("steady.wav", Steady(10, 0.5));
    const struct {
        int flags;
        bool isOutside;
    } cases[] = {{SOUND_3D, true}, {SOUND_PAN, true}, {SOUND_OUTSIDE, true}, {SOUND_WHOLE, false}};
    for (const auto& [flags, isOutside] : cases) {
        N5sSystem system(IDirectSound8::Pulled);
        system.SetOutsideHeard(false);
        N5sSoundBuffer sound({"steady.wav", SOUND_EFFECTS, flags | SOUND_WHOLE});
        sound.Play();
        Loudness(system);
        EXPECT_EQ(Loudness(system) == 0, isOutside) << flags;
        // The position is above 0 even for the sounds that gave only silence so far: they run on
        // unheard instead of waiting.
        const float heard = sound.GetPosition();
        EXPECT_GT(heard, 0) << flags;
        system.SetOutsideHeard(true);
        Loudness(system);
        EXPECT_GT(Loudness(system), 0.3) << flags;
        EXPECT_GT(sound.GetPosition(), heard) << flags;
    }
}

// Music steps back within a second while somebody speaks, and comes again behind him; what warns doesn't.
TEST(SoundBuffer, LeavesRoomForSpeech) {
    WriteWave("steady.wav", Steady(10, 0.5));
    const struct {
        int category;
        bool stepsBack;
    } cases[] = {{SOUND_MUSIC, true}, {SOUND_ENGINES, true}, {SOUND_EFFECTS, false}};
    for (const auto& [category, stepsBack] : cases) {
        N5sSystem system(IDirectSound8::Pulled);
        N5sSoundBuffer sound({"steady.wav", category, SOUND_WHOLE}),
            speech({"steady.wav", SOUND_SPEECH, SOUND_WHOLE});
        speech.SetVolume(0); // it is there all the same
        sound.Play(true);
        // Gives the system 100 steps of 0.01, a whole second, to change the volume, then drops one
        // reading. The device itself moves on by just 600 frames, so the ten seconds of the file
        // last.
        const auto hear = [&] {
            for (int frame = 0; frame < 100; ++frame)
                system.StepBackForSpeech(0.01f);
            Loudness(system);
            return Loudness(system);
        };
        const float alone = hear();
        speech.Play(true);
        EXPECT_EQ(hear() < alone / 2, stepsBack) << category;
        speech.Stop();
        EXPECT_NEAR(hear(), alone, 1e-3) << category;
    }
}

TEST(SoundBuffer, IsTheSameInBothEarsWithout3D) {
    WriteWave("steady.wav", Steady(10, 0.5));
    N5sSystem system(IDirectSound8::Pulled);
    N5sSoundBuffer placed({"steady.wav", SOUND_EFFECTS, SOUND_3D | SOUND_WHOLE}),
        panned({"steady.wav", SOUND_EFFECTS, SOUND_PAN | SOUND_WHOLE});
    for (const bool on : {true, false}) {
        system.Set3DEnabled(on);
        // Both sounds lie to the right, one by its place and one by its pan. With 3D the right
        // side has to be louder, without it it must have no lead.
        N5sSound3D(placed).SetPosition(2, 0, 0, N5sSound3D::AtOnce);
        panned.SetPan(0.1f);
        for (N5sSoundBuffer* sound : {&placed, &panned}) {
            sound->Play(true);
            const std::vector<float> heard = Render(system.Device(), 1000);
            // Left and right side of the last of the 1000 frames.
            EXPECT_EQ(heard[1998] < heard[1999], on);
            EXPECT_GT(heard[1999], 0.2f);
            sound->Stop();
            // Lets the stopped sound fade away, or its rest would be mixed into what is measured
            // next.
            Render(system.Device(), 1000);
        }
    }
}

// Two kinds of pause cross here. SetPaused spares the sound with SOUND_DURING_PAUSE, while
// PauseCategories holds that one, too. A sound held by both goes on only after both have ended.
TEST(SoundBuffer, WaitsForPauses) {
    WriteWave("steady.wav", Steady(1, 0.5));
    N5sSystem system(IDirectSound8::Pulled);
    const auto make = [](int category, int flags) {
        return std::make_unique<N5sSoundBuffer>(SoundParameters{"steady.wav", category, flags});
    };
    const auto effect = make(SOUND_EFFECTS, 0), menu = make(SOUND_EFFECTS, SOUND_DURING_PAUSE),
               stopped = make(SOUND_EFFECTS, 0), speech = make(SOUND_SPEECH, 0);
    system.SetPaused(true);
    // Asked to play during the pause, it is silent but not forgotten, and starts when the pause
    // ends. The next sound is stopped before that, which takes its request back.
    effect->Play(true);
    stopped->Play();
    stopped->Stop();
    menu->Play();
    EXPECT_FALSE(effect->IsPlaying());
    EXPECT_TRUE(menu->IsPlaying());
    system.SetPaused(false);
    EXPECT_TRUE(effect->IsPlaying());
    EXPECT_FALSE(stopped->IsPlaying());

    speech->Play();
    system.PauseCategories({SOUND_EFFECTS});
    EXPECT_FALSE(effect->IsPlaying());
    EXPECT_FALSE(menu->IsPlaying());
    EXPECT_TRUE(speech->IsPlaying());
    stopped->Play(); // only what played at that moment is paused
    EXPECT_TRUE(stopped->IsPlaying());
    // Stopped while its category is paused, so resuming must not bring it back.
    menu->Stop();
    system.ResumeCategories({SOUND_EFFECTS});
    EXPECT_FALSE(menu->IsPlaying());
    // Three seconds of a file that lasts one: only a loop can still be playing.
    Render(system.Device(), MixRate * 3);
    EXPECT_TRUE(effect->IsPlaying()) << "still looped";
    system.SetPaused(true);
    system.PauseCategories({SOUND_EFFECTS});
    effect->Play(); // it plays, as far as anybody knows
    system.SetPaused(false);
    system.ResumeCategories({SOUND_EFFECTS});
    // The second Play came without a loop, yet it must not take the loop from the paused sound.
    // The sound named stopped was played once and has ended long before.
    Render(system.Device(), MixRate * 3);
    EXPECT_TRUE(effect->IsPlaying()) << "and again";
    EXPECT_FALSE(stopped->IsPlaying());
    system.SetPaused(true);
    system.PauseCategories({SOUND_EFFECTS});
    // Above, the general pause ended first; here the one of the category does, and the effect has
    // to wait for the other.
    system.ResumeCategories({SOUND_EFFECTS});
    EXPECT_FALSE(effect->IsPlaying());
    system.SetPaused(false);
    EXPECT_TRUE(effect->IsPlaying()) << "whichever pause ends first";
}

TEST(SoundBuffer, SilenceStandsInForMissingFiles) {
    N5sSystem system(IDirectSound8::Pulled);
    testing::internal::CaptureStderr();
    for (int flags :
         {0, int(SOUND_STREAMED), int(SOUND_POOLED), int(SOUND_PLAYLIST | SOUND_STREAMED), int(SOUND_3D)}) {
        N5sSoundBuffer sound({.fileName = "nowhere.ogg", .flags = flags});
        // Whoever plays a missing file notices nothing: the sound plays, has a length and ends by
        // itself within the second rendered here.
        sound.Play();
        EXPECT_TRUE(sound.IsPlaying());
        EXPECT_GT(sound.GetLength(), 0);
        Render(system.Device(), MixRate);
        EXPECT_FALSE(sound.IsPlaying());
    }
    EXPECT_NE(testing::internal::GetCapturedStderr().find("nowhere.ogg"), std::string::npos);
}

// Six channels don't fill a round number of bytes.
TEST(SoundBuffer, HoldsAllOfALongSoundWithManyChannels) {
    N5sSystem system(IDirectSound8::Pulled);
    // 6 * 44100 samples shared by six channels are 44100 frames, one second. A frame has 12 bytes,
    // which divide no power of two, so a buffer cut to such a size wouldn't end on a whole frame.
    WriteOgg("round.ogg", Steady(6, 0.1), 6);
    const N5sSoundBuffer sound({.fileName = "round.ogg", .flags = SOUND_WHOLE});
    EXPECT_NEAR(sound.GetLength(), 1, 0.001);
}

TEST(SoundBuffer, ThrowsOnMisuse) {
    EXPECT_THROW(N5sSoundBuffer({.fileName = "steady.wav"}), N5sException) << "without a system";
    N5sSystem system(IDirectSound8::Pulled);
    EXPECT_THROW(N5sSystem(IDirectSound8::Pulled), N5sException);
    // The attempt that failed must not have taken the place of the first system.
    EXPECT_EQ(N5sSystem::Get(), &system);
    N5sSoundBuffer sound({.fileName = "steady.wav"});
    Counter listener;
    // Listeners need a sound made with SOUND_EVENTS; this one has no flags at all.
    EXPECT_THROW(sound.AddListener(&listener), N5sException);
    EXPECT_THROW(sound.SetEcho(50, 50, 500, 500), N5sException);
}

// In real time, with a loudspeaker that nobody hears.
TEST(SoundBuffer, TellsItsListenersOnceForEachStop) {
    WriteWave("moment.wav", Steady(0.2, 0.5));
    N5sSystem system;
    for (int flags : {0, int(SOUND_STREAMED), int(SOUND_POOLED)}) {
        SCOPED_TRACE(flags);
        N5sSoundBuffer sound({"moment.wav", SOUND_SPEECH, flags | SOUND_EVENTS});
        Counter listener;
        sound.AddListener(&listener);

        sound.Play();
        EXPECT_TRUE(listener.told.Wait(Long)) << "natural end";
        EXPECT_FALSE(sound.IsPlaying());

        sound.Play(true);
        // 300 milliseconds are more than the 200 of the file, so without the loop its end would
        // have been told by now.
        EXPECT_FALSE(listener.told.Wait(3 * Short)) << "it loops";
        sound.Stop();
        EXPECT_TRUE(listener.told.Wait(Long)) << "stopped";

        sound.Play(true);
        system.PauseCategories({SOUND_SPEECH});
        // A pause is no stop, though the sound falls silent. Only the Stop below is told, even if
        // nothing sounds at that moment.
        EXPECT_FALSE(listener.told.Wait(Short)) << "paused with its category";
        system.ResumeCategories({SOUND_SPEECH});
        EXPECT_TRUE(sound.IsPlaying());
        system.PauseCategories({SOUND_SPEECH});
        sound.Stop();
        EXPECT_TRUE(listener.told.Wait(Long)) << "stopped for good while paused";

        sound.RemoveListener(&listener);
        sound.Play();
        sound.Stop();
        EXPECT_FALSE(listener.told.Wait(Short)) << "removed";
        // The natural end, the stop of the loop and the stop during the pause; the one after the
        // removal doesn't count.
        EXPECT_EQ(listener.stops, 3);
    }
}

TEST(SoundBuffer, ListenersMayDeleteSounds) {
    WriteWave("moment.wav", Steady(0.05, 0.5));
    // Declared outside the block to outlive the system: it is asked only when no sound is left
    // that could still call it.
    Counter second;
    {
        N5sSystem system;
        const SoundParameters parameters{"moment.wav", SOUND_EFFECTS, SOUND_EVENTS};

        // Its own sound: those behind it hear nothing of a sound that is gone.
        auto* sound = new N5sSoundBuffer(parameters);
        Counter first;
        first.action = [](N5sSoundBuffer& buffer) { delete &buffer; };
        sound->AddListener(&first);
        sound->AddListener(&second);
        sound->Play();
        EXPECT_TRUE(first.told.Wait(Long));
        EXPECT_FALSE(second.told.Wait(Short));

        // Another one, whose thread wants to tell its own listeners at the same moment.
        N5sSoundBuffer killer(parameters);
        auto victim = std::make_unique<N5sSoundBuffer>(parameters);
        victim->AddListener(&second);
        Counter third;
        third.action = [&](N5sSoundBuffer&) {
            victim->Play();
            victim->Stop();
            // Time for the victim to get as far as telling of its stop, while this callback is
            // still running. It is deleted then, and second must hear nothing of it, neither now
            // nor later.
            SleepMilliseconds(20);
            victim.reset();
        };
        killer.AddListener(&third);
        killer.Play();
        EXPECT_TRUE(third.told.Wait(Long));

        // Sounds that nobody keeps go with the system at the latest.
        for (int i = 0; i < 20; ++i) {
            auto* forgotten = new N5sSoundBuffer(parameters);
            forgotten->AddListener(new N5sDestroyBuffer);
            // Those with an odd number loop and have no end of their own, so they are still there
            // when the system goes.
            forgotten->Play(i % 2);
        }
        // Declared after killer, third is destroyed before it, so killer must not keep a pointer
        // to it.
        killer.RemoveListener(&third);
    }
    EXPECT_EQ(second.stops, 0);
    EXPECT_EQ(N5sSystem::Get(), nullptr);
}

TEST(SoundPool, SharesSetsAndRunsOut) {
    WriteWave("shot.wav", Steady(1, 0.25));
    N5sSystem system(IDirectSound8::Pulled);
    SoundBuffersPoolManager pools;
    const SoundPoolParameters parameters{
        .fileName = "shot.wav", .count = 3, .category = SOUND_EFFECTS, .flags = SOUND_3D};
    // Equal parameters give the same set, and each Acquire needs its own Release.
    SoundBuffersPoolObject* set = pools.Acquire(parameters);
    EXPECT_EQ(pools.Acquire(parameters), set);
    for (int i = 0; i < 3; ++i) {
        SoundBuffersPoolObject::Element* element = set->FindIdle();
        ASSERT_NE(element, nullptr);
        element->place->SetPosition(0, 0, i == 0 ? 100 : 600, N5sSound3D::AtOnce);
        // Started before the next one is asked for, as only playing makes it count as busy; with
        // three playing, none is idle.
        element->buffer->Play();
    }
    EXPECT_EQ(set->FindIdle(), nullptr);
    EXPECT_NEAR(Loudness(system), 0.125, 1e-3) << "one at twice the nearest distance, two out of reach";
    pools.Release(set, 0);
    Loudness(system);
    EXPECT_GT(Loudness(system), 0) << "another one still has it";
    // The last Release silences the set at once, though its sounds of one second haven't ended.
    pools.Release(set, 0);
    EXPECT_EQ(Loudness(system), 0);
}

TEST(SoundPool, PlacesABombWhoseFileIsThatOfALaunch) {
    WriteWave("launch.wav", Steady(1, 0.25));
    N5sSystem system(IDirectSound8::Pulled);
    SoundBuffersPoolManager pools;
    // The file name alone doesn't tell sets apart. If the flags weren't compared, the second
    // request would get panned elements, which have no place.
    SoundBuffersPoolObject* const launch = pools.Acquire({.fileName = "launch.wav", .flags = SOUND_PAN});
    SoundBuffersPoolObject* const fall = pools.Acquire({.fileName = "launch.wav", .flags = SOUND_3D});
    EXPECT_TRUE(fall->FindIdle()->place);
    EXPECT_FALSE(launch->FindIdle()->place);
    pools.Release(launch, 0);
    pools.Release(fall, 0);
}

TEST(SoundPool, GivesTheLouderShotTheVoiceOfTheQuietest) {
    WriteWave("shot.wav", Steady(1, 0.25));
    N5sSystem system(IDirectSound8::Pulled);
    SoundBuffersPoolManager pools;
    SoundBuffersPoolObject* const set =
        pools.Acquire({.fileName = "shot.wav", .count = 2, .category = SOUND_EFFECTS});
    // The two voices play 0.5 and 0.2. Another 0.2 gets none, 0.3 takes that of the 0.2, and 0.25
    // finds 0.5 and 0.3 and is left out. Five calls take 3000 of the file's 44100 frames, so no
    // voice gets free by itself.
    const auto hear = [&](float volume) {
        set->Play(volume);
        Loudness(system); // what was cut off fades
        return Loudness(system);
    };
    hear(0.5f);
    const float both = hear(0.2f);
    EXPECT_FLOAT_EQ(hear(0.2f), both) << "it is no louder than who plays";
    const float louder = hear(0.3f);
    EXPECT_GT(louder, both);
    EXPECT_FLOAT_EQ(hear(0.25f), louder);
    pools.Release(set, 0);
}

TEST(SoundBuffer, FadesWhenItBeginsAnew) {
    // Climbs by one with each sample up to 16000 and stays there, so a new beginning shows as a
    // fall to 0.
    WriteWave("rising.wav", [] {
        std::vector<std::int16_t> samples = Steady(1, 0);
        for (std::size_t i = 0; i < samples.size(); ++i)
            samples[i] = std::int16_t(std::min<std::size_t>(i, 16000));
        return samples;
    }());
    N5sSystem system(IDirectSound8::Pulled);
    N5sSoundBuffer sound({"rising.wav", SOUND_EFFECTS, SOUND_WHOLE});
    sound.Play();
    // Past the climb, so this is 16000 / 32768, about 0.49.
    const float before = Render(system.Device(), 20480).back();
    sound.Stop();
    sound.Rewind();
    sound.Play();
    const std::vector<float> after = Render(system.Device(), 512);
    EXPECT_NEAR(after.front(), before, 0.01) << "a jump clicks";
    // Sample 511 is about 0.016, so the old sound has to be gone within these 512 frames.
    EXPECT_LT(after.back(), 0.02);
}
