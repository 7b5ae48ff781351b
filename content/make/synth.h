#pragma once

#include <cstdint>
#include <string>
#include <vector>

// Sounds made of tones and noise, in stereo.

constexpr int SampleRate = 44100;

enum class Wave {
    Sine,
    Bell,  // bright at first, pure as it fades
    Pad,   // soft, from two strings that are slightly out of tune
    Noise, // round the frequency
};

struct Tone {
    float start, length; // seconds
    float from, to;      // hertz; it glides
    float volume;        // 0 to 1
    Wave wave = Wave::Sine;
    float attack = 0.004f; // seconds until it is at its loudest; then it fades
    float side = 0;        // -1 left to 1 right
};

class Sound {
public:
    // What an endless sound has at its end goes on at its beginning.
    explicit Sound(float seconds, bool endless = false);

    void Add(const Tone& tone);
    void Add(float seconds, float side, const std::vector<float>& samples);
    void Blow(float from, float to, float volume); // air, all the time and round the head
    void Echo(float seconds, float strength);      // from ear to ear
    void Hall(float strength);
    void SetPeak(float peak);      // the loudest sample, 0 to 1
    void SetLoudness(float level); // of what is heard, whatever pauses it has: 0 to 1
    // As loud on the whole as a track that is listened to: quiet passages come up, the loudest are rounded
    // off.
    void Master(float level); // 0 to 1, the mean

    std::string OggFile(float quality) const; // 0 to 1
    std::string WaveFile() const;             // for voices: one ear, half the samples

private:
    std::size_t Count() const { return ears[0].size(); }

    const bool endless;
    std::vector<float> ears[2];
};

struct Recipe {
    const char* name;
    float length; // seconds, of what goes on at its beginning; 0: until the last tone is over
    float peak;
    std::vector<Tone> tones;
    float hall = 0;
};
Sound MakeSound(const Recipe& recipe);
