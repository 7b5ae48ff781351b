/*
 * Renders sounds into two rows of float samples, one for each ear, and packs them as Ogg Vorbis or
 * WAV bytes. Tones are mixed in first, computed sample by sample from a phase and an envelope;
 * Echo and Hall then work on what is already there, and the volume is set last, since the earlier
 * steps change it. MakeSound keeps this order for a Recipe. An endless sound takes its positions
 * modulo its length, so what runs past its end is heard at its beginning; any other is cut off
 * there.
 */
#include "content/make/synth.h"

#include <algorithm>
#include <cmath>
#include <random>
#include <stdexcept>

#include <vorbis/vorbisenc.h>

namespace {

constexpr float Turn = 6.2831853f;

// Of a phase in turns.
float Sine(float phase) { return std::sin(Turn * phase); }

// All harmonics at once, each weaker than the one before by this factor.
float Harmonics(float phase, float factor) {
    const float sine = std::sin(Turn * phase), cosine = std::cos(Turn * phase);
    // The closed form of an endless sum: the first harmonic, plus factor times the second, plus
    // factor squared times the third, and so on. factor has to stay below 1: at 1 the divisor
    // would reach 0 where the cosine is 1.
    return sine / (1 - 2 * factor * cosine + factor * factor);
}

// A band of noise round a frequency that may change.
class Band {
public:
    explicit Band(std::uint32_t seed)
        : random(seed) {}
    float Next(float frequency) {
        const float white = static_cast<float>(random() >> 8) / float(1 << 23) - 1;
        // The filter feeds its own state back at each sample and would swing out of control if
        // step grew too large, so the frequency is held at 8000, where step is about 1.08. low and
        // middle carry over, so each tone needs a Band of its own.
        const float step = 2 * std::sin(Turn / 2 * std::min(frequency, 8000.0f) / SampleRate);
        low += step * middle;
        const float high = white - low - 0.5f * middle;
        middle += step * high;
        return middle * 0.6f;
    }

private:
    std::mt19937 random;
    float low = 0, middle = 0;
};

} // namespace

Sound::Sound(float seconds, bool endless)
    : endless(endless) {
    for (std::vector<float>& ear : ears)
        ear.resize(static_cast<std::size_t>(seconds * SampleRate));
}

void Sound::Add(float seconds, float side, const std::vector<float>& samples) {
    // side -1 gives the angle 0 and the volumes 1 and 0, side 0 gives 0.71 for both ears. The
    // squares add up to 1, so a tone moved sideways stays equally strong.
    const float angle = (side + 1) * Turn / 8, volumes[2] = {std::cos(angle), std::sin(angle)};
    const auto first = static_cast<std::size_t>(seconds * SampleRate);
    for (std::size_t i = 0; i < samples.size(); ++i) {
        // In an endless sound of 44100 samples, number 200 of a tone put at 44000 lands at 100.
        // seconds must not be negative, as the position is unsigned.
        if (!endless && first + i >= Count())
            return;
        for (int ear = 0; ear < 2; ++ear)
            ears[ear][(first + i) % Count()] += samples[i] * volumes[ear];
    }
}

void Sound::Add(const Tone& tone) {
    std::vector<float> samples(static_cast<std::size_t>(tone.length * SampleRate));
    Band band(static_cast<std::uint32_t>(tone.from * 7 + tone.start * 1000));
    // The same factor at each sample makes the pitch glide evenly: from 400 to 800 hertz it is 566
    // halfway, not 600. Both ends must be above 0.
    const float glide = std::pow(tone.to / tone.from, 1 / static_cast<float>(samples.size()));
    float frequency = tone.from, phase = 0, second = 0.3f;
    for (std::size_t i = 0; i < samples.size(); ++i, frequency *= glide) {
        // fall stays at 1 until the attack is over and reaches 0 at the end: with length 1 and
        // attack 0.2 it is 0.5 at 0.6 seconds, and its square makes that a quarter of the volume.
        // attack must be above 0; if it fills the whole tone, the 1e-4 keeps the divisor from
        // being 0.
        const float time = static_cast<float>(i) / SampleRate, rise = std::min(time / tone.attack, 1.0f),
                    fall = std::min((tone.length - time) / std::max(tone.length - tone.attack, 1e-4f), 1.0f);
        phase += frequency / SampleRate;
        phase -= phase >= 1 ? 1 : 0;
        float value = 0, shape = rise * fall * fall;
        switch (tone.wave) {
        case Wave::Sine:
            value = Sine(phase);
            break;
        case Wave::Bell:
            value = Sine(phase + 0.29f * fall * fall * fall * Sine(phase * 3));
            break;
        case Wave::Pad: {
            second += frequency * 1.004f / SampleRate;
            second -= second >= 1 ? 1 : 0;
            const float brightness = 0.42f + 0.16f * Sine(time * 0.09f);
            value = 0.35f * (Harmonics(phase, brightness) + Harmonics(second, brightness));
            shape = rise * rise * (3 - 2 * rise) * std::sqrt(fall);
            break;
        }
        case Wave::Noise:
            value = band.Next(frequency);
            break;
        }
        samples[i] = value * shape * tone.volume;
    }
    Add(tone.start, tone.side, samples);
}

// Gusts that overlap, in both ears at once: one after the other they would go from ear to ear.
void Sound::Blow(float from, float to, float volume) {
    constexpr float pause = 0.25f, length = 0.9f;
    for (int i = 0; static_cast<std::size_t>(pause * static_cast<float>(i) * SampleRate) < Count(); ++i)
        for (const float side : {-0.5f, 0.5f}) // each with its own noise
            Add({pause * static_cast<float>(i), length, from * (1 + 0.02f * side), to, volume, Wave::Noise,
                 0.4f, side});
}

void Sound::Echo(float seconds, float strength) {
    const auto delay = static_cast<std::size_t>(seconds * SampleRate);
    // The second round of an endless sound hears the echoes of the first.
    for (int round = 0; round < (endless ? 2 : 1); ++round) {
        const std::vector<float> dry[2] = {ears[0], ears[1]};
        // Each ear hears the other. An endless sound of 1000 samples with a delay of 300 hears at
        // 100 what was at 800; Count() is added before the delay is taken off because the numbers
        // are unsigned. A sound that ends has nothing to hear before the delay.
        for (std::size_t i = endless ? 0 : delay; i < Count(); ++i)
            for (int ear = 0; ear < 2; ++ear)
                ears[ear][i] += (round == 0 ? strength : strength * strength) *
                                dry[1 - ear][(i + Count() - delay % Count()) % Count()];
    }
}

void Sound::Hall(float strength) {
    constexpr int delays[2][4] = {{1687, 1931, 2293, 2647}, {1759, 2017, 2213, 2741}};
    for (int ear = 0; ear < 2; ++ear) {
        std::vector<float> wet(Count());
        for (const int delay : delays[ear]) {
            std::vector<float> line(static_cast<std::size_t>(delay));
            float dull = 0;
            // The first round over an endless sound just fills the line, and the second is written
            // down, so the hall of its end is already there at its beginning.
            for (std::size_t i = 0, rounds = endless ? 2 : 1; i < rounds * Count(); ++i) {
                float& slot = line[i % line.size()];
                dull += 0.45f * (slot - dull);
                const float heard = slot;
                // What was in the slot has to be read before this, for it went in one line length
                // ago. 0.86 must stay below 1 for the hall to die away.
                slot = ears[ear][i % Count()] + 0.86f * dull;
                if (i >= (rounds - 1) * Count())
                    wet[i % Count()] += heard * 0.25f;
            }
        }
        for (std::size_t i = 0; i < Count(); ++i)
            ears[ear][i] = ears[ear][i] * (1 - strength) + wet[i] * strength;
        // It would be cut off where the sound ends.
        const std::size_t fading = endless ? 0 : std::min<std::size_t>(Count(), SampleRate / 10);
        for (std::size_t i = 0; i < fading; ++i)
            ears[ear][Count() - 1 - i] *= static_cast<float>(i) / static_cast<float>(fading);
    }
}

void Sound::SetPeak(float peak) {
    float loudest = 1e-6f;
    for (const std::vector<float>& ear : ears)
        for (const float sample : ear)
            loudest = std::max(loudest, std::abs(sample));
    for (std::vector<float>& ear : ears)
        for (float& sample : ear)
            sample *= peak / loudest;
}

void Sound::SetLoudness(float level) {
    constexpr std::size_t block = SampleRate / 20;
    double energy = 1e-12, weighted = 1e-12; // a block counts by its own energy
    for (std::size_t start = 0; start < Count(); start += block) {
        double part = 0;
        for (const std::vector<float>& ear : ears)
            for (std::size_t i = start; i < std::min(start + block, Count()); ++i)
                part += ear[i] * ear[i];
        energy += part;
        weighted += part * part;
    }
    // weighted / energy is a mean energy of the blocks in which loud ones count most. One block of
    // energy E among nine silent ones gives E, not E / 10, so pauses do not raise the gain. The
    // small starting values keep silence from dividing by 0.
    const float gain = level / static_cast<float>(std::sqrt(weighted / energy / (2 * block)));
    for (std::vector<float>& ear : ears)
        for (float& sample : ear)
            sample = std::clamp(sample * gain, -1.0f, 1.0f);
}

void Sound::Master(float level) {
    double energy = 1e-9;
    for (const std::vector<float>& ear : ears)
        for (const float sample : ear)
            energy += sample * sample;
    const float gain = level / static_cast<float>(std::sqrt(energy / static_cast<double>(2 * Count())));
    for (std::vector<float>& ear : ears)
        for (float& sample : ear)
            sample = std::tanh(sample * gain);
}

std::string Sound::WaveFile() const {
    constexpr std::uint32_t rate = SampleRate / 2, bytes = 2;
    const auto size = static_cast<std::uint32_t>(Count() / 2 * bytes);
    std::string file;
    const auto word = [&](std::uint32_t value, int count) {
        for (int i = 0; i < count; ++i)
            file += static_cast<char>(value >> (8 * i));
    };
    file += "RIFF";
    word(36 + size, 4);
    file += "WAVEfmt ";
    word(16, 4);
    word(1, 2); // plain samples
    word(1, 2);
    word(rate, 4);
    word(rate * bytes, 4);
    word(bytes, 2);
    word(8 * bytes, 2);
    file += "data";
    word(size, 4);
    for (std::size_t i = 0; i < Count() / 2; ++i) {
        const float sum = ears[0][2 * i] + ears[1][2 * i] + ears[0][2 * i + 1] + ears[1][2 * i + 1];
        // The detour over a signed number keeps negative samples whole: -1 becomes -32767, whose
        // two low bytes are 01 and 80 in hex.
        word(static_cast<std::uint32_t>(static_cast<std::int32_t>(std::clamp(sum / 4, -1.0f, 1.0f) * 32767)),
             bytes);
    }
    return file;
}

std::string Sound::OggFile(float quality) const {
    vorbis_info info;
    vorbis_info_init(&info);
    if (vorbis_encode_init_vbr(&info, 2, SampleRate, quality) != 0)
        throw std::runtime_error("the sound encoder does not start");
    vorbis_comment comment;
    vorbis_comment_init(&comment);
    vorbis_dsp_state state;
    vorbis_analysis_init(&state, &info);
    vorbis_block block;
    vorbis_block_init(&state, &block);
    ogg_stream_state stream;
    ogg_stream_init(&stream, 1);

    std::string file;
    ogg_page page;
    const auto write = [&] {
        file.append(reinterpret_cast<char*>(page.header), static_cast<std::size_t>(page.header_len));
        file.append(reinterpret_cast<char*>(page.body), static_cast<std::size_t>(page.body_len));
    };
    ogg_packet headers[3];
    vorbis_analysis_headerout(&state, &comment, &headers[0], &headers[1], &headers[2]);
    for (ogg_packet& header : headers)
        ogg_stream_packetin(&stream, &header);
    while (ogg_stream_flush(&stream, &page) != 0)
        write();

    // 5000 samples go in as 4096 and 904, and then one more pass with 0 tells the encoder that the
    // stream is over. That pass adds 1 to done, which ends the loop.
    for (std::size_t done = 0; done <= Count();) {
        const std::size_t count = std::min<std::size_t>(Count() - done, 4096);
        if (count > 0) {
            float** buffer = vorbis_analysis_buffer(&state, static_cast<int>(count));
            for (int ear = 0; ear < 2; ++ear)
                std::copy_n(ears[ear].begin() + static_cast<std::ptrdiff_t>(done), count, buffer[ear]);
        }
        vorbis_analysis_wrote(&state, static_cast<int>(count)); // 0 ends the stream
        done += std::max<std::size_t>(count, 1);
        while (vorbis_analysis_blockout(&state, &block) == 1) {
            vorbis_analysis(&block, nullptr);
            vorbis_bitrate_addblock(&block);
            ogg_packet packet;
            while (vorbis_bitrate_flushpacket(&state, &packet) != 0) {
                ogg_stream_packetin(&stream, &packet);
                while (ogg_stream_pageout(&stream, &page) != 0)
                    write();
            }
        }
    }
    while (ogg_stream_flush(&stream, &page) != 0)
        write();

    // The encoder state still points to info, so info is cleared last.
    ogg_stream_clear(&stream);
    vorbis_block_clear(&block);
    vorbis_dsp_clear(&state);
    vorbis_comment_clear(&comment);
    vorbis_info_clear(&info);
    return file;
}

Sound MakeSound(const Recipe& recipe) {
    float end = recipe.length;
    // With no length given, the sound lasts until the last tone is over, and longer for the hall
    // to fade: start 0.5, length 1 and hall 0.3 give 0.5 + 1 + 0.6 + 0.01 = 2.11 seconds.
    for (const Tone& tone : recipe.tones)
        if (recipe.length <= 0)
            end = std::max(end, tone.start + tone.length + 2 * recipe.hall + 0.01f);
    Sound sound(end, recipe.length > 0);
    for (const Tone& tone : recipe.tones)
        sound.Add(tone);
    if (recipe.hall > 0)
        sound.Hall(recipe.hall);
    sound.SetPeak(recipe.peak);
    return sound;
}
