#pragma once

#include "content/make/synth.h"

#include <filesystem>
#include <string>
#include <string_view>
#include <vector>

// A text on its way to a voice.

struct Syllable {
    float start, length; // seconds
    char vowel;
    float height; // of the voice, times its own
};

struct Speech {
    std::vector<Syllable> syllables;
    float length = 0.05f; // seconds

    void Stretch(float seconds); // to another length
};

// Of all that speaks, and of the phone: nobody needs another volume for the next one.
constexpr float SpokenLoudness = 0.13f;

Speech Divide(std::string_view text);
Sound Sing(const Speech& speech, float pitch); // in soft tones, without words

// A mouth opens with each vowel. The shapes are those of people.cpp.
std::string MoveLips(const Speech& speech);

// The words themselves, by the speech program of the system. The options say how it speaks; files of that
// name come and go. Nothing when nobody can speak here.
std::vector<float> Pronounce(std::string_view words, const std::string& options,
                             const std::filesystem::path& file);
// A small loudspeaker has no bass: less of it the higher this is, 0 to 1.
void TakeBass(std::vector<float>& samples, float part);
