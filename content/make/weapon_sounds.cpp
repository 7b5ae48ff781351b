#include "content/make/steps.h"
#include "content/make/synth.h"

// Who shoots can be heard: beams sing, plasma puffs, lead rattles, rockets hiss, and what is heavy is deep.
// All of them are short and dull, for a fight has thousands.

namespace {

const std::vector<Recipe> shots = {
    // Beams
    {"FX/Weapons/Laser", // of the Stilet, and of weapons that have no sound of their own
     0,
     0.3f,
     {{0, 0.16f, 1500, 420, 1},
      {0, 0.1f, 3000, 900, 0.15f},
      {0, 0.03f, 2200, 1200, 0.3f, Wave::Noise, 0.001f}},
     0.1f},
    {"FX/Weapons/Lighthouse",
     0,
     0.5f,
     {{0, 0.9f, 112, 98, 0.9f, Wave::Pad, 0.03f},
      {0, 0.7f, 336, 290, 0.5f, Wave::Bell, 0.02f, -0.3f},
      {0, 0.8f, 1500, 700, 0.5f, Wave::Noise, 0.05f, 0.3f}},
     0.2f},
    {"FX/Weapons/Damper", // a breath that is taken away
     0,
     0.35f,
     {{0, 0.5f, 620, 130, 0.8f, Wave::Sine, 0.03f},
      {0, 0.5f, 655, 134, 0.8f, Wave::Sine, 0.03f},
      {0, 0.45f, 1300, 250, 0.7f, Wave::Noise, 0.15f}},
     0.15f},
    {"FX/Weapons/Broom", 0, 0.2f, {{0, 0.2f, 1400, 2300, 1, Wave::Noise, 0.06f}, {0, 0.1f, 900, 1200, 0.2f}}},
    // Plasma
    {"FX/Weapons/Bolt", // of the Talon
     0,
     0.3f,
     {{0, 0.17f, 640, 130, 1}, {0, 0.09f, 1500, 500, 0.7f, Wave::Noise, 0.002f}},
     0.1f},
    {"FX/Weapons/Anvil",
     0,
     0.55f,
     {{0, 0.55f, 105, 36, 1.2f, Wave::Sine, 0.01f},
      {0, 0.7f, 260, 900, 0.9f, Wave::Noise, 0.06f},
      {0.02f, 0.4f, 210, 90, 0.5f, Wave::Pad, 0.02f}},
     0.25f},
    {"FX/Weapons/Bulwark",
     0,
     0.55f,
     {{0, 0.7f, 90, 30, 1.3f, Wave::Sine, 0.003f},
      {0, 0.5f, 620, 90, 1, Wave::Noise, 0.003f},
      {0.05f, 0.8f, 180, 60, 0.6f, Wave::Noise, 0.05f, 0.3f}},
     0.35f},
    {"FX/Weapons/Rampart", // with its mast, on which it stands
     0,
     0.45f,
     {{0, 0.35f, 170, 52, 1.1f, Wave::Sine, 0.003f},
      {0, 0.45f, 311, 300, 0.35f, Wave::Bell, 0.004f, 0.3f},
      {0, 0.2f, 900, 250, 0.7f, Wave::Noise, 0.002f}},
     0.25f},
    {"Weapons/Redirorofire", // the same from below it
     0,
     0.4f,
     {{0, 0.35f, 140, 45, 1.2f}, {0, 0.25f, 1400, 300, 0.9f, Wave::Noise}},
     0.25f},
    // Lead
    {"FX/Weapons/Rattle",
     0,
     0.25f,
     {{0, 0.05f, 1300, 500, 1, Wave::Noise, 0.001f}, {0, 0.07f, 190, 80, 0.9f, Wave::Sine, 0.001f}}},
    // What flies by itself
    {"FX/Weapons/Launch", // of the Hornet
     0,
     0.45f,
     {{0, 1.1f, 900, 240, 1.2f, Wave::Noise, 0.02f}, {0, 0.5f, 110, 45, 0.9f}},
     0.2f},
    {"FX/Weapons/Wasp",
     0,
     0.35f,
     {{0, 0.4f, 2100, 700, 1, Wave::Noise, 0.01f}, {0, 0.25f, 330, 150, 0.5f}},
     0.1f},
    {"FX/Weapons/Mallet", // it is let go, and then it burns
     0,
     0.55f,
     {{0, 0.25f, 130, 60, 1.1f},
      {0, 0.35f, 233, 228, 0.3f, Wave::Bell},
      {0.3f, 1.7f, 240, 620, 1.3f, Wave::Noise, 0.25f},
      {0.3f, 1.4f, 48, 62, 0.9f, Wave::Sine, 0.2f}},
     0.2f},
    {"FX/Weapons/DonnaAnnas",
     0,
     0.5f,
     {{0, 0.2f, 150, 75, 1},
      {0, 0.4f, 349, 345, 0.35f, Wave::Bell},
      {0.15f, 1.1f, 700, 380, 1.2f, Wave::Noise, 0.08f}},
     0.2f},
    {"FX/Weapons/Plum", // it whistles as it falls
     0,
     0.3f,
     {{0, 0.2f, 140, 70, 1.2f}, {0.2f, 3.2f, 1250, 420, 0.7f, Wave::Sine, 0.8f}}},
    {"FX/Weapons/PlumCake",
     0,
     0.3f,
     {{0, 0.2f, 120, 60, 1.2f},
      {0.2f, 3.2f, 1000, 340, 0.5f, Wave::Sine, 0.8f},
      {0.3f, 3, 1190, 410, 0.4f, Wave::Sine, 0.8f}}},
    {"FX/Weapons/Glitter",
     0,
     0.25f,
     {{0, 0.15f, 900, 400, 0.9f, Wave::Noise, 0.005f},
      {0.05f, 0.3f, 1760, 1760, 0.4f, Wave::Bell, 0.004f, -0.5f},
      {0.12f, 0.3f, 2093, 2093, 0.35f, Wave::Bell, 0.004f, 0.5f},
      {0.2f, 0.35f, 1568, 1568, 0.35f, Wave::Bell}},
     0.3f},
    {"FX/Weapons/PhotoRocket", // with its shutter
     0,
     0.35f,
     {{0, 0.8f, 1300, 500, 1, Wave::Noise, 0.03f},
      {0.9f, 0.02f, 2400, 1800, 1, Wave::Noise, 0.001f},
      {0.98f, 0.03f, 1700, 1200, 0.9f, Wave::Noise, 0.001f}},
     0.1f},
    // It hurts nobody
    {"FX/Weapons/Boot", 0, 0.3f, {{0, 0.2f, 150, 260, 1, Wave::Sine, 0.003f}, {0, 0.12f, 450, 700, 0.3f}}},
};

} // namespace

void MakeWeaponSounds(const Path& game) {
    for (const Recipe& shot : shots)
        WriteBytes(game / "Sound" / (std::string(shot.name) + ".ogg"), MakeSound(shot).OggFile(0.3f));
}
