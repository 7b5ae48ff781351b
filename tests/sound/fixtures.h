/*
 * Makes test sounds as 16-bit samples, writes them as wave or Ogg files into the current folder
 * and pulls mixed sound out of a device. Samples of several channels are interleaved, so a given
 * number of them lasts shorter the more channels there are.
 */
#pragma once

#include "platform/sound.h"

#include <gtest/gtest.h>

#include <cmath>
#include <cstdlib>
#include <cstring>
#include <filesystem>
#include <fstream>
#include <string>
#include <vector>

constexpr DWORD MixRate = 44100;

inline void WriteWave(const std::string& name, const std::vector<std::int16_t>& samples, int channels = 1,
                      DWORD rate = MixRate) {
    std::filesystem::remove(name); // it may be a link to one of the game's own
    const DWORD bytes = DWORD(samples.size() * 2);
    const WAVEFORMATEX format{
        WAVE_FORMAT_PCM, WORD(channels), rate, rate * channels * 2, WORD(channels * 2), 16, 0};
    std::ofstream file(name, std::ios::binary);
    const auto number = [&file](DWORD value) { file.write(reinterpret_cast<const char*>(&value), 4); };
    file << "RIFF";
    // What follows this number: 4 bytes of WAVE, 24 of the format chunk, 8 of the data header,
    // then the samples.
    number(36 + bytes);
    file << "WAVEfmt ";
    number(16);
    // Only 16 of the structure's 18 bytes, to match the size just written; the last field isn't
    // part of plain PCM.
    file.write(reinterpret_cast<const char*>(&format), 16);
    file << "data";
    number(bytes);
    file.write(reinterpret_cast<const char*>(samples.data()), std::streamsize(bytes));
}

// The same loudness all the time, 1 is full.
inline std::vector<std::int16_t> Steady(double seconds, double loudness) {
    // Cut, not rounded: a loudness of 0.5 gives 16383.
    return std::vector<std::int16_t>(std::size_t(seconds * MixRate), std::int16_t(loudness * 32767));
}

inline std::vector<std::int16_t> Tone(double seconds, double frequency, double loudness = 0.5) {
    std::vector<std::int16_t> samples = Steady(seconds, 0);
    for (std::size_t i = 0; i < samples.size(); ++i)
        samples[i] = std::int16_t(loudness * 32767 * std::sin(2 * M_PI * frequency * double(i) / MixRate));
    return samples;
}

inline void WriteOgg(const std::string& name, const std::vector<std::int16_t>& samples, int channels = 1) {
    std::filesystem::remove(name);
    WriteWave("source.wav", samples, channels);
    const std::string command = "ffmpeg -loglevel error -y -i source.wav -c:a libvorbis -q:a 8 " + name;
    // A failure ends only this function; the test that called it goes on without the file.
    ASSERT_EQ(std::system(command.c_str()), 0);
}

inline std::vector<float> Render(IDirectSound8& device, std::size_t frames) {
    // Two samples for each frame, left then right.
    std::vector<float> samples(frames * 2);
    device.Render(samples);
    return samples;
}
