#pragma once

#include "content/make/painter.h"
#include "content/make/steps.h"

#include <cstdio>

// Sound as numbers from -1 to 1, one channel.
class SoundTrack {
public:
    static constexpr int Rate = 44100; // numbers a second

    explicit SoundTrack(float seconds)
        : samples(static_cast<std::size_t>(seconds * Rate)) {}

    // A tone of soft partials that swells until its middle and dies away.
    void AddTone(float start, float length, float frequency, float loudness);
    // Wind that rises in pitch and falls silent at its end.
    void AddSweep(float start, float length, float loudness);

    std::string WaveFile() const;

private:
    std::vector<float> samples;
};

// A video file that grows picture by picture.
class Film {
public:
    static constexpr int Width = 640, Height = 480, Rate = 25; // pictures a second

    Film(const Path& file, const SoundTrack& sound);
    ~Film();
    Film(const Film&) = delete;
    Film& operator=(const Film&) = delete;

    // Paints each pixel; several at a time.
    void Add(const Paint& paint);
    void End(); // throws when the file could not be made

private:
    const Path file, soundFile;
    std::FILE* encoder;
};
