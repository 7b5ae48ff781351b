/*
 * Makes the looping engine sounds and the short signs that a pilot hears, and writes them under
 * the game's folder. Two tables hold the numbers: MakeEngine turns each row of engines into a
 * sound, and MakeSound does so for each recipe in signs. MakeSeatSounds walks both and writes Ogg
 * files whose paths come from the rows' names, so a new row is enough for a new file. The cabin's
 * ambience and the attack alarm are written apart from the tables, as wave files.
 */
#include "content/make/steps.h"
#include "content/make/synth.h"

#include <algorithm>
#include <cmath>

// What a pilot hears of his ship: engines that never end, and short signs that something has happened.

namespace {

// A hum of whole periods with gusts over it: nobody hears where it begins again.
struct Engine {
    const char* name;
    float pitch, air; // hertz
    // Weighed against the hum, whose strengths MakeEngine fixes: 1.3 goes to Blow as 0.91.
    float loudness;   // of the air
    float peak;
};
constexpr Engine engines[] = {
    {"Vantrel/OrbitalEngine", 55, 420, 1.3f, 0.25f},
    {"Vantrel/PlanetaryEngine2", 74, 640, 1.8f, 0.22f},
    {"Vantrel/maneuverEngineUp_Down", 96, 900, 2, 0.15f},
    {"Vantrel/ManeurEngine", 110, 1300, 2.4f, 0.12f},
    {"Vantrel/booster", 41, 300, 2.2f, 0.25f},
    {"Environment/Atmofire", 33, 520, 3, 0.5f},
    {"Weapons/Flight", 88, 1700, 3, 0.4f}, // of missiles
    {"../MainMenu/Engines", 41, 260, 1.2f, 0.22f},
};

Sound MakeEngine(const Engine& engine) {
    // Two seconds hold a whole number of periods of any whole frequency. With 1.5 seconds, 83
    // hertz would end in the middle of one.
    constexpr float length = 2;
    Sound sound(length, true);
    std::vector<float> hum(static_cast<std::size_t>(length * SampleRate));
    // Rounding comes after the harmonic: 55 hertz times 1.5 is 82.5, which becomes 83 and makes
    // 166 periods. The fmod keeps the sine's argument within one turn; without it the argument
    // would pass a thousand radians, where a float is coarse.
    for (const auto& [harmonic, strength] :
         {std::pair{1.0f, 1.0f}, {1.5f, 0.4f}, {2.0f, 0.5f}, {3.0f, 0.22f}})
        for (std::size_t i = 0; i < hum.size(); ++i)
            hum[i] += strength * std::sin(6.2831853f * std::fmod(std::round(engine.pitch * harmonic) *
                                                                     static_cast<float>(i) / SampleRate,
                                                                 1.0f));
    sound.Add(0, 0, hum);
    sound.Blow(engine.air, engine.air * 1.2f, 0.7f * engine.loudness);
    // Set last, when hum and gusts are both in the sound.
    sound.SetPeak(engine.peak);
    return sound;
}

const std::vector<Recipe> signs = {
    // These go on until all is well
    {"Vantrel/FuelEmpty",
     1.2f,
     0.2f,
     {{0, 0.12f, 520, 520, 1, Wave::Bell}, {0.2f, 0.12f, 415, 415, 1, Wave::Bell}}},
    {"Vantrel/WeAttacked2",
     0.7f,
     0.95f,
     {{0, 0.33f, 880, 880, 1},
      {0.1f, 0.23f, 880, 880, 0.6f},
      {0.35f, 0.33f, 660, 660, 1},
      {0.45f, 0.23f, 660, 660, 0.6f}}},
    // These are heard once
    {"Vantrel/EnergyEmpty", 0, 0.25f, {{0, 0.3f, 620, 180, 1}, {0, 0.25f, 900, 300, 0.4f, Wave::Noise}}},
    {"Vantrel/WeaponEmpty", 0, 0.25f, {{0, 0.03f, 2400, 1500, 1, Wave::Noise}, {0.06f, 0.05f, 300, 180, 1}}},
    {"Vantrel/AutopilotFail",
     0,
     0.25f,
     {{0, 0.15f, 440, 440, 1, Wave::Bell}, {0.16f, 0.4f, 311, 311, 1, Wave::Bell}}},
    {"Vantrel/TransformVantrel",
     0,
     0.3f,
     {{0, 1.4f, 90, 150, 0.7f, Wave::Sine, 0.3f},
      {0, 1.3f, 700, 1100, 0.5f, Wave::Noise, 0.4f},
      {1.35f, 0.12f, 120, 60, 1.2f}}},
    {"Weapons/TryLock", 0, 0.95f, {{0, 0.08f, 1250, 1250, 1}, {0.024f, 0.056f, 1250, 1250, 0.6f}}},
    {"Weapons/DamagedWeapon", 0, 0.28f, {{0, 0.18f, 1800, 700, 1, Wave::Noise}, {0, 0.1f, 240, 120, 0.8f}}},
    {"Explosions/ChangeGeomery",
     0,
     0.45f,
     {{0, 0.7f, 500, 80, 1.4f, Wave::Noise}, {0, 0.5f, 90, 35, 1}},
     0.3f},
    {"Vantrel/InstallSatellite",
     0,
     0.35f,
     {{0, 0.12f, 140, 70, 1}, {0.1f, 0.9f, 800, 1600, 0.5f, Wave::Noise, 0.2f}},
     0.2f},
    {"Vantrel/InstallDrill",
     0,
     0.4f,
     {{0, 0.5f, 60, 40, 1.2f}, {0.05f, 0.4f, 900, 200, 0.8f, Wave::Noise}},
     0.2f},
    {"Environment/Formation2",
     0,
     0.22f,
     {{0, 0.25f, 523, 523, 1, Wave::Bell}, {0.14f, 0.6f, 784, 784, 1, Wave::Bell}},
     0.2f},
    {"Environment/Landing",
     0,
     0.45f,
     {{0, 0.45f, 75, 38, 1.2f}, {0, 0.3f, 260, 90, 0.8f, Wave::Noise}},
     0.2f},
    {"Environment/Landing2",
     0,
     0.45f,
     {{0, 0.5f, 110, 55, 1}, {0.02f, 0.9f, 392, 390, 0.25f, Wave::Bell}},
     0.4f},
    {"Environment/CollisionObjects2",
     0,
     0.5f,
     {{0, 0.4f, 320, 60, 1.5f, Wave::Noise}, {0, 0.5f, 85, 30, 1.2f}},
     0.25f},
    {"Environment/ShieldDamaged",
     0,
     0.35f,
     {{0, 0.5f, 1300, 420, 0.8f, Wave::Bell}, {0, 0.3f, 2600, 900, 0.6f, Wave::Noise}},
     0.3f},
    {"Environment/ShieldDamaged2",
     0,
     0.35f,
     {{0, 0.5f, 1050, 350, 0.8f, Wave::Bell}, {0, 0.3f, 2200, 700, 0.6f, Wave::Noise}},
     0.3f},
    {"../CannotSave",
     0,
     0.25f,
     {{0, 0.1f, 233, 233, 1, Wave::Bell}, {0.12f, 0.25f, 185, 185, 1, Wave::Bell}}},
};

// Somebody attacks, or a missile comes.
const Recipe attack = {
    "alarm_00",
    0.9f,
    0.22f,
    {{0, 0.4f, 520, 780, 1, Wave::Sine, 0.05f}, {0.45f, 0.4f, 520, 780, 1, Wave::Sine, 0.05f}}};

} // namespace

void MakeSeatSounds(const Path& game) {
    // Names may hold folders, and those that begin with two dots leave FX again: the sign for a
    // failed save lands directly in Sound.
    const auto write = [&](const char* name, const Sound& sound) {
        WriteBytes(game / "Sound" / "FX" / (std::string(name) + ".ogg"), sound.OggFile(0.3f));
    };
    for (const Engine& engine : engines)
        write(engine.name, MakeEngine(engine));
    // The path is spelled out here, since it is neither in FX nor an Ogg file; MakeEngine does not
    // read the name.
    WriteBytes(game / "Sound" / "Cabin" / "ambient_00.wav",
               MakeEngine({"", 50, 240, 0.8f, 0.45f}).WaveFile());
    for (const Recipe& sign : signs)
        write(sign.name, MakeSound(sign));
    WriteBytes(game / "Sound" / (std::string(attack.name) + ".wav"), MakeSound(attack).WaveFile());
}
