/*
 * Makes the menu's sounds from numbers and writes them as Ogg files below the game's folder. Most
 * come from the table of recipes, each turned into a file of its name by MakeSound. Mumble and
 * TypedLetter build theirs by hand, since speech needs syllables made sample by sample, and the
 * letter's click sets its own peak. MakeMenuSounds runs through all of them and knows the paths.
 */
#include "content/make/speech.h"
#include "content/make/steps.h"
#include "content/make/synth.h"

#include <algorithm>
#include <cmath>
#include <random>

// The menu's sounds: soft and short, since they are heard often.

namespace {

// The name becomes the file's name, so it has to be unique here and renaming an entry renames its
// file. Pairs of sounds answer each other: CheckBoxOnPress goes from 700 to 1050 and
// CheckBoxOnRelease back, while ButtonOK steps up from 659 to 988 and ButtonCancel down to 440.
const std::vector<Recipe> recipes = {
    {"ButtonOnSetFocus", 0, 0.10f, {{0, 0.05f, 1500, 1250, 1}}},
    {"ButtonOnPress", 0, 0.28f, {{0, 0.10f, 190, 90, 1}, {0, 0.02f, 2600, 1800, 0.5f, Wave::Noise, 0.001f}}},
    {"ButtonOnRelease",
     0,
     0.24f,
     {{0, 0.16f, 587, 587, 0.8f, Wave::Bell}, {0.05f, 0.25f, 880, 880, 0.7f, Wave::Bell}},
     0.2f},
    {"CheckBoxOnSetFocus", 0, 0.08f, {{0, 0.04f, 1900, 1700, 1}}},
    {"CheckBoxOnPress", 0, 0.22f, {{0, 0.07f, 700, 1050, 1, Wave::Bell}}},
    {"CheckBoxOnRelease", 0, 0.20f, {{0, 0.08f, 1050, 700, 1, Wave::Bell}}},
    {"ButtonOK",
     0,
     0.30f,
     {{0, 0.25f, 659, 659, 0.8f, Wave::Bell},
      {0.08f, 0.5f, 988, 988, 0.8f, Wave::Bell},
      {0.08f, 0.5f, 494, 494, 0.3f}},
     0.3f},
    {"ButtonReset",
     0,
     0.26f,
     {{0, 0.14f, 740, 740, 0.7f, Wave::Bell},
      {0.09f, 0.14f, 740, 740, 0.6f, Wave::Bell},
      {0.18f, 0.3f, 622, 622, 0.7f, Wave::Bell}},
     0.25f},
    {"ButtonCancel",
     0,
     0.26f,
     {{0, 0.2f, 659, 659, 0.7f, Wave::Bell}, {0.08f, 0.4f, 440, 440, 0.8f, Wave::Bell}},
     0.25f},
    {"RadioOnSetFocus", 0, 0.08f, {{0, 0.04f, 1700, 1500, 1}}},
    {"RadioOnPress", 0, 0.22f, {{0, 0.12f, 830, 830, 1, Wave::Bell}}},
    {"ListBoxSelect", 0, 0.18f, {{0, 0.09f, 1175, 1175, 1, Wave::Bell}}},
    {"RedefineOnFocus", 0, 0.08f, {{0, 0.04f, 1600, 1400, 1}}},
    {"RedefineOnPress", 0, 0.24f, {{0, 0.2f, 523, 784, 1, Wave::Bell}}},
    {"RedefineOnSelect",
     0,
     0.28f,
     {{0, 0.2f, 784, 784, 0.8f, Wave::Bell}, {0.1f, 0.45f, 1175, 1175, 0.8f, Wave::Bell}},
     0.3f},
    {"Save",
     0,
     0.32f,
     {{0, 0.4f, 440, 440, 0.6f, Wave::Bell},
      {0.11f, 0.4f, 554, 554, 0.6f, Wave::Bell},
      {0.22f, 0.8f, 659, 659, 0.7f, Wave::Bell},
      {0, 1, 700, 2400, 0.25f, Wave::Noise, 0.5f}},
     0.35f},
    // These last as long as something is held or pointed at
    {"ListBoxButtonPress", 0.09f, 0.12f, {{0, 0.03f, 1300, 1100, 1}}},
    {"ListBoxScrollPress", 0.24f, 0.07f, {{0, 0.12f, 900, 1200, 1, Wave::Noise, 0.06f}}},
    {"Effects",
     2.6f,
     0.4f,
     {{0, 0.3f, 2200, 260, 0.8f, Wave::Bell, 0.002f, -0.5f},
      {0.28f, 0.3f, 2100, 240, 0.8f, Wave::Bell, 0.002f, 0.3f},
      {0.9f, 1.3f, 420, 50, 1.6f, Wave::Noise, 0.01f, 0.5f},
      {0.9f, 0.9f, 90, 32, 1, Wave::Sine, 0.01f, 0.5f}},
     0.3f},
};

// A voice over the radio, in no language: a buzzing throat and a mouth that changes its shape.
Sound Mumble() {
    // The three resonances of each mouth, in hertz; they decide which harmonics of the throat come
    // through.
    constexpr float mouths[][3] = {
        {730, 1090, 2440}, {270, 2290, 3010}, {570, 840, 2410}, {530, 1840, 2480}, {300, 870, 2240}};
    Sound sound(3.2f, true);
    std::mt19937 random(9);
    // The last syllable starts before 2.7 and lasts less than 0.2 seconds, so it is over before
    // the closing beep at 2.95.
    for (float start = 0.1f; start < 2.7f;) {
        const float length = 0.11f + 0.09f * static_cast<float>(random() % 100) / 100,
                    pitch = 104 + static_cast<float>(random() % 34);
        const float* mouth = mouths[random() % std::size(mouths)];
        std::vector<float> syllable(static_cast<std::size_t>(length * SampleRate));
        // Only what lies between the third harmonic and 3400 Hz is made, which gives the narrow
        // sound of a radio: a pitch of 104 runs from 312 to 3328 Hz.
        for (int harmonic = 3; static_cast<float>(harmonic) * pitch < 3400; ++harmonic) {
            const float frequency = static_cast<float>(harmonic) * pitch;
            float strength = 0;
            // A harmonic is strong near a resonance and fades within some 110 Hz of it; the second
            // and third count a half and a third. With the first mouth, 7 * 104 = 728 Hz lies
            // beside 730 and gets nearly 1.
            for (int i = 0; i < 3; ++i)
                strength +=
                    std::exp(-std::pow((frequency - mouth[i]) / 110, 2.0f)) / static_cast<float>(i + 1);
            for (std::size_t i = 0; i < syllable.size(); ++i) {
                const float part = static_cast<float>(i) / static_cast<float>(syllable.size());
                // The factor stands in the phase, so the pitch sinks by twice the 0.03: 104 Hz
                // ends near 98. The second sine swells from 0 and back, without which each
                // syllable would start and end with a click.
                syllable[i] += strength *
                               std::sin(6.2831853f * frequency * (1 - 0.03f * part) * static_cast<float>(i) /
                                        SampleRate) *
                               std::sin(3.14159265f * part);
            }
        }
        sound.Add(start, 0, syllable);
        // About one syllable in five is followed by a longer pause, as between words.
        start += length + (random() % 5 == 0 ? 0.22f : 0.012f);
    }
    for (const float start : {0.0f, 2.95f})
        sound.Add({start, 0.07f, 1250, 1250, 0.5f});
    sound.Add({0, 3.2f, 2200, 2200, 0.07f, Wave::Noise, 1.6f});
    // Comes after the last Add, when voice, beeps and noise are all in.
    sound.SetLoudness(SpokenLoudness);
    return sound;
}

// A letter of a subtitle.
Sound TypedLetter() {
    Sound letter(0.04f);
    letter.Add({0, 0.02f, 2600, 1700, 1, Wave::Noise, 0.001f});
    letter.SetPeak(0.06f);
    return letter;
}

} // namespace

void MakeMenuSounds(const Path& game) {
    const Path folder = game / "Sound" / "MainMenu";
    for (const Recipe& recipe : recipes)
        WriteBytes(folder / (std::string(recipe.name) + ".ogg"), MakeSound(recipe).OggFile(0.4f));
    WriteBytes(folder / "Speech.ogg", Mumble().OggFile(0.3f));
    WriteBytes(game / "Sound" / "FX" / "Environment" / "Subtitles.ogg", TypedLetter().OggFile(0.3f));
}
