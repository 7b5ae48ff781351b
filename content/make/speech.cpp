/*
 * Turns a text into something to hear and a mouth to see. Divide finds syllables and pauses from
 * the letters alone; Sing and MoveLips both work from its times, so a Stretch has to come before
 * them. Pronounce goes another way, through the speech program, and TakeBass thins samples in
 * place.
 */
#include "content/make/speech.h"

#include "content/make/steps.h"
#include "platform/files.h"

#include <cstdint>
#include <cstdlib>
#include <filesystem>

Speech Divide(std::string_view text) {
    constexpr float syllable = 0.14f;
    Speech speech;
    bool inVowel = false;
    std::size_t sentence = 0; // its first syllable
    for (const char letter : text) {
        const char small = static_cast<char>(letter | 32);
        const bool isVowel = std::string_view("aeiouy").find(small) != std::string_view::npos;
        // A run of vowels makes one syllable, named by its first: "you" gives a single one with y.
        if (isVowel && !inVowel) {
            // Varies the height by letter and place, the same on each run: a first small a gives
            // 679 % 9 = 4, so a height of 1.01.
            const auto turn = static_cast<float>((letter * 7 + speech.syllables.size() * 5) % 9) / 9;
            speech.syllables.push_back({speech.length, syllable, small, 0.9f + 0.25f * turn});
            speech.length += syllable;
        }
        inVowel = isVowel;
        if (letter == ' ')
            speech.length += 0.03f;
        else if (letter == ',')
            speech.length += 0.12f;
        else if ((letter == '.' || letter == '?' || letter == '!') && speech.syllables.size() > sentence) {
            // Reached only with a new syllable since the last end, so of three dots just the first
            // counts, and back() has something to change.
            speech.syllables.back().height = letter == '?' ? 1.35f : 0.78f;
            speech.length += 0.25f;
            sentence = speech.syllables.size();
        }
    }
    return speech;
}

void Speech::Stretch(float seconds) {
    const float part = seconds / length;
    for (Syllable& one : syllables)
        one.start *= part, one.length *= part;
    length = seconds;
}

Sound Sing(const Speech& speech, float pitch) {
    Sound sound(speech.length + 0.1f);
    for (const Syllable& one : speech.syllables) {
        const float height = pitch * one.height;
        // From 0 for u to 1 for a; higher values strengthen the overtones. The vowel must be one
        // of these six, as Divide makes sure.
        const auto open = static_cast<float>(std::string_view("uoiyea").find(one.vowel)) / 5;
        const float length = one.length * 1.25f;
        sound.Add({one.start, length, height, height * 0.94f, 1, Wave::Sine, 0.03f});
        sound.Add({one.start, length, 2 * height, 1.9f * height, 0.25f + 0.3f * open, Wave::Sine, 0.03f});
        sound.Add({one.start, length, 3 * height, 2.8f * height, 0.2f * open, Wave::Bell, 0.04f});
        sound.Add({one.start, 0.03f, 2400, 1800, 0.12f, Wave::Noise});
    }
    sound.Hall(0.08f);
    sound.SetLoudness(SpokenLoudness);
    return sound;
}

std::string MoveLips(const Speech& speech) {
    // The number of keys stands before them, so it must stay in step with the two written per
    // syllable.
    std::string text = "{ MANI line\n face\n 0.0\n " + std::to_string(2 * speech.syllables.size()) + "\n";
    const auto key = [&](float time, const std::string& shape) {
        text += "{ MFRM key\n " + std::to_string(time) + "\n " + shape + "\n}\n";
    };
    for (const Syllable& one : speech.syllables) {
        key(one.start, std::string(1, one.vowel));
        key(one.start + 0.8f * one.length, "sl");
    }
    return text + "}\n";
}

std::vector<float> Pronounce(std::string_view text, const std::string& options, const Path& file) {
    const Path words = file.string() + ".txt", speech = file.string() + ".wav";
    WriteBytes(words, text);
    const std::string command =
        "espeak-ng " + options + " -f " + Quoted(words) + " -w " + Quoted(speech) + " 2>/dev/null";
    const bool spoken = std::system(command.c_str()) == 0;
    const std::string bytes = spoken ? ReadWholeFile(speech.string()).value_or("") : "";
    std::filesystem::remove(words);
    std::filesystem::remove(speech);
    constexpr std::size_t header = 44; // the samples behind it come at half our rate
    std::vector<float> samples;
    // Each step needs the next sample too, for the middle value, so n samples give 2(n - 1). After
    // a failure bytes is empty and nothing is read.
    for (std::size_t i = header; i + 3 < bytes.size(); i += 2) {
        const auto read = [&](std::size_t at) {
            return static_cast<float>(
                       static_cast<std::int16_t>(static_cast<unsigned char>(bytes[at]) |
                                                 static_cast<unsigned char>(bytes[at + 1]) << 8)) /
                   32768;
        };
        samples.push_back(read(i));
        samples.push_back((read(i) + read(i + 2)) / 2);
    }
    return samples;
}

void TakeBass(std::vector<float>& samples, float part) {
    float slow = 0;
    for (float& sample : samples) {
        // Here slow follows the samples as a low-pass, and what it holds is taken away: with part
        // 0.1 a steady 1 becomes 0.9, then 0.81. Part 0 changes nothing, part 1 leaves silence.
        slow += part * (sample - slow);
        sample -= slow;
    }
}
