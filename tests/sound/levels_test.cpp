/*
 * Measures how loud some of the game's own voices and warnings come out of the mixer, and compares
 * each with one radio message. Each measurement makes and destroys its own system, as two can't
 * exist together.
 */
#include "engine/sound/sound_system.h"
#include "tests/sound/fixtures.h"

#include <algorithm>

// Decibels of the loudest third of a second.
static double GetLevel(const char* file, float volume) {
    N5sSystem system(IDirectSound8::Pulled);
    N5sSoundBuffer sound({std::string(GAME_FOLDER "/Sound/") + file, SOUND_SPEECH, SOUND_WHOLE});
    sound.SetVolume(volume);
    sound.Play(true);
    double loudest = 0;
    // Nine thirds are three seconds; the loop fills them for shorter files. Taking the loudest
    // third keeps pauses in speech from counting.
    for (int i = 0; i < 9; ++i) {
        double energy = 0;
        for (const float sample : Render(system.Device(), MixRate / 3))
            energy += double(sample) * sample;
        loudest = std::max(loudest, energy / (2.0 * MixRate / 3));
    }
    // Mean square in decibels: samples of 0.5 throughout give 0.25, about -6. The small addend
    // makes silence -120 instead of minus infinity.
    return 10 * std::log10(loudest + 1e-12);
}

// Nobody has to turn the volume up for one of them, or down for the next.
TEST(Levels, OfVoicesAndWarningsAreAlike) {
    const double radio = GetLevel("Radio/WayDown1.ogg", 1);
    const struct {
        const char* file;
        float volume;
    } sounds[] = {{"Radio/Resolute1.ogg", 1},
                  {"OnBoardComputer/Danger.ogg", 1},
                  {"Barkeeper/Dialog1.wav", 1},
                  {"Phone/ringin.wav", 1},
                  {"alarm_00.wav", 1},
                  {"FX/Weapons/TryLock.ogg", 0.4f},
                  {"FX/Vantrel/WeAttacked2.ogg", 0.4f}};
    for (const auto& [file, volume] : sounds)
        EXPECT_NEAR(GetLevel(file, volume), radio, 12) << file;
}
