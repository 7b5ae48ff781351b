/*
 * Makes the looping sounds of a ship's engines, each a hum under overlapping gusts of noise, and
 * writes one Ogg file for each row of the table. Given the same folder, MakeSeatSounds names these
 * paths too, so the order of the two calls matters.
 */
#include "content/make/steps.h"
#include "content/make/synth.h"

#include <cmath>

// What a ship's engines sound like, without an end.

namespace {

struct Engine {
    const char* name;
    float pitch;     // hertz, of the hum
    float low, high; // hertz, of the roar
    float hum, roar; // how loud
};

constexpr Engine engines[] = {
    {"PlanetaryEngine2", 54, 160, 240, 0.7f, 1.2f},
    {"OrbitalEngine", 38, 520, 900, 0.9f, 0.8f},
    {"maneuverEngineUp_Down", 72, 340, 420, 0.35f, 1},
    {"ManeurEngine", 96, 1300, 1700, 0.15f, 1},
};

Sound Run(const Engine& engine) {
    constexpr float length = 3;
    Sound sound(length, true);
    std::vector<float> hum(static_cast<std::size_t>(length) * SampleRate);
    // Whole periods of every tone.
    for (const auto& [multiple, strength] :
         {std::pair{1.0f, 1.0f}, {2.0f, 0.5f}, {3.0f, 0.3f}, {5.0f, 0.12f}}) {
        // Rounded to thirds of a hertz, which fit the 3 seconds: 54.4 would become 163 periods, or
        // 54.33 hertz.
        const float frequency = std::round(engine.pitch * multiple * length) / length;
        for (std::size_t i = 0; i < hum.size(); ++i)
            hum[i] += engine.hum * strength *
                      std::sin(6.2831853f * std::fmod(frequency * static_cast<float>(i) / SampleRate, 1.0f));
    }
    sound.Add(0, 0, hum);
    // Ten starts 0.3 seconds apart spread evenly over the length: from the last, at 2.7, to the
    // next round is 0.3 again.
    for (int gust = 0; gust < 10; ++gust)
        sound.Add({static_cast<float>(gust) * 0.3f, 1.1f, engine.low, engine.high, engine.roar, Wave::Noise,
                   0.5f, gust % 2 == 0 ? -0.4f : 0.4f});
    sound.SetPeak(0.5f);
    return sound;
}

} // namespace

void MakeShipSounds(const Path& game) {
    for (const Engine& engine : engines)
        WriteBytes(game / "Sound" / "FX" / "Vantrel" / (std::string(engine.name) + ".ogg"),
                   Run(engine).OggFile(0.25f));
}
