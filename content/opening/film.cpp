/*
 * Mixes sound from sines and noise and pipes raw pictures to ffmpeg, which joins both into an AVI
 * file. The constructor writes the finished sound to a wave file beside the video and then starts
 * the encoder, which reads it. Add sends the pictures in order, End waits for the encoder's
 * result, and the destructor removes the wave file. An encoder that could not be started is
 * reported only by End.
 */
#include "content/opening/film.h"

#include <algorithm>
#include <cmath>
#include <csignal>
#include <random>
#include <thread>
#include <utility>

// ---- Sound

void SoundTrack::AddTone(float start, float length, float frequency, float loudness) {
    const std::size_t first = static_cast<std::size_t>(start * Rate);
    // A tone that runs past the end is cut, and one that starts there adds nothing. Start and
    // length must not be negative.
    const std::size_t count =
        std::min(static_cast<std::size_t>(length * Rate), samples.size() - std::min(first, samples.size()));
    for (std::size_t i = 0; i < count; ++i) {
        const float time = static_cast<float>(i) / Rate, part = time / length;
        // Zero at both ends, so there is no click. The power of 0.6 puts the peak at about 0.31 of
        // the length.
        const float swell = std::pow(std::sin(3.14159f * std::pow(part, 0.6f)), 2.0f);
        float value = 0;
        for (int partial = 1; partial <= 5; ++partial) {
            // Each partial sounds twice, 0.13 percent apart for the first and more for the higher
            // ones, so the pair beats slowly.
            const float slightlyOff = 1 + 0.0013f * static_cast<float>(partial);
            const float angle = 6.28318f * frequency * static_cast<float>(partial) * time;
            value +=
                (std::sin(angle) + std::sin(angle * slightlyOff)) / static_cast<float>(partial * partial * 2);
        }
        samples[first + i] += value * swell * loudness;
    }
}

void SoundTrack::AddSweep(float start, float length, float loudness) {
    std::mt19937 random(3);
    float low = 0, lower = 0;
    const std::size_t first = static_cast<std::size_t>(start * Rate);
    for (std::size_t i = 0; i < static_cast<std::size_t>(length * Rate) && first + i < samples.size(); ++i) {
        const float part = static_cast<float>(i) / (length * Rate);
        const float noise = static_cast<float>(random() >> 8) / float(1 << 23) - 1;
        const float openness = 0.01f + 0.1f * part * part;
        low += (noise - low) * openness;
        // Taking the slower filter from the quicker one leaves a band of noise, which climbs as
        // openness grows from 0.01 to 0.11.
        lower += (low - lower) * openness * 0.3f;
        samples[first + i] += (low - lower) * 3 * loudness * std::pow(std::sin(3.14159f * part), 2.0f);
    }
}

std::string SoundTrack::WaveFile() const {
    std::string file = "RIFF";
    const auto bytes = static_cast<std::uint32_t>(samples.size() * 2);
    AppendWord(file, 36 + bytes);
    file += "WAVEfmt ";
    for (const std::uint32_t word : {16u, 0x10001u, std::uint32_t(Rate), std::uint32_t(Rate * 2), 0x100002u})
        AppendWord(file, word);
    file += "data";
    AppendWord(file, bytes);
    for (const float sample : samples) {
        // Added tones may go beyond 1. tanh bends them back into the 16-bit range: 1 becomes
        // 24955.
        const int value = static_cast<int>(std::tanh(sample) * 32767);
        file += static_cast<char>(value);
        file += static_cast<char>(value >> 8);
    }
    return file;
}

// ---- Pictures

namespace {

std::string EncoderCommand(const Path& sound, const Path& file) {
    const std::string size = std::to_string(Film::Width) + "x" + std::to_string(Film::Height);
    return "ffmpeg -v error -y -f rawvideo -pix_fmt rgb24 -s " + size + " -r " + std::to_string(Film::Rate) +
           " -i - -i " + Quoted(sound) + " -c:v mpeg4 -q:v 3 -c:a mp2 -b:a 128k -shortest -f avi " +
           Quoted(file);
}

} // namespace

Film::Film(const Path& file, const SoundTrack& sound)
    : file(file)
    , soundFile(file.string() + ".wav") {
    std::signal(SIGPIPE, SIG_IGN); // End tells what became of the encoder
    WriteBytes(soundFile, sound.WaveFile());
    encoder = popen(EncoderCommand(soundFile, file).c_str(), "w");
}

Film::~Film() {
    if (encoder)
        pclose(encoder);
    std::filesystem::remove(soundFile);
}

void Film::Add(const Paint& paint) {
    std::vector<unsigned char> bytes(std::size_t(Width) * Height * 3);
    // Each thread takes every step-th row from its own first one, so none writes another's bytes.
    const auto paintRows = [&](int first, int step) {
        std::minstd_rand random(static_cast<unsigned>(first + 1));
        for (int y = first; y < Height; y += step)
            for (int x = 0; x < Width; ++x) {
                const Colour colour = paint(static_cast<float>(x) + 0.5f, static_cast<float>(y) + 0.5f);
                // A little grain keeps dark gradients free of steps.
                const float grain = static_cast<float>(random() & 0xFF) / 255;
                unsigned char* to = &bytes[(std::size_t(y) * Width + std::size_t(x)) * 3];
                // The cut to whole numbers makes 10.3 an 11 in about three of ten pixels. One
                // grain for all three parts adds no tint.
                for (const float part : {colour.r, colour.g, colour.b})
                    *to++ = static_cast<unsigned char>(std::clamp(part * 255 + grain, 0.0f, 255.0f));
            }
    };
    // hardware_concurrency may give 0 when the number is not known.
    const int threads = std::clamp(static_cast<int>(std::thread::hardware_concurrency()), 1, 16);
    std::vector<std::jthread> painters;
    for (int i = 0; i < threads; ++i)
        painters.emplace_back(paintRows, i, threads);
    // Joins the threads: the bytes must be complete before they are sent.
    painters.clear();
    if (encoder)
        std::fwrite(bytes.data(), 1, bytes.size(), encoder);
}

void Film::End() {
    // The exchange leaves null behind, so the destructor does not close the pipe again.
    const int result = encoder ? pclose(std::exchange(encoder, nullptr)) : -1;
    if (result != 0)
        throw std::runtime_error(file.string() + " could not be made: is the ffmpeg program there?");
}
