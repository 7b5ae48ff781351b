/*
 * Makes four explosion sounds from a table and writes each as an Ogg file into Sound/Explosions. A
 * recipe layers bursts of noise with a single sine; MakeSound turns it into a sound and OggFile
 * into the bytes of the file. A new explosion needs only a new entry in the table.
 */
#include "content/make/steps.h"
#include "content/make/synth.h"

// Explosions: a crack, a body that rolls away, and a blow below it.

namespace {

// The name at the front becomes the file name, so hit is written as hit.ogg. Two recipes with one
// name would go to the same path.
const std::vector<Recipe> explosions = {
    {"hit",
     0,
     0.5f,
     {{0, 0.06f, 3200, 900, 0.8f, Wave::Noise, 0.001f},
      {0, 0.5f, 700, 90, 1, Wave::Noise, 0.003f, -0.2f},
      {0, 0.35f, 110, 45, 0.9f, Wave::Sine, 0.002f}},
     0.25f},
    {"ship",
     0,
     0.8f,
     {{0, 0.08f, 3600, 700, 0.7f, Wave::Noise, 0.001f},
      {0, 1.6f, 900, 60, 1.2f, Wave::Noise, 0.004f, -0.3f},
      {0.05f, 2.6f, 260, 40, 1.3f, Wave::Noise, 0.02f, 0.3f},
      {0, 0.9f, 82, 28, 1.1f, Wave::Sine, 0.002f},
      {0.35f, 0.7f, 1100, 120, 0.5f, Wave::Noise, 0.01f, 0.5f},
      {0.8f, 0.6f, 900, 150, 0.35f, Wave::Noise, 0.01f, -0.5f}},
     0.25f},
    {"missile",
     0,
     0.7f,
     {{0, 0.07f, 3400, 800, 0.8f, Wave::Noise, 0.001f},
      {0, 1.1f, 1000, 70, 1.2f, Wave::Noise, 0.003f, 0.2f},
      {0, 0.6f, 95, 32, 1, Wave::Sine, 0.002f}},
     0.25f},
    {"cruiser",
     0,
     0.9f,
     {{0, 1, 700, 90, 0.5f, Wave::Noise, 0.003f, -0.5f},
      {0.9f, 1.2f, 800, 80, 0.6f, Wave::Noise, 0.003f, 0.5f},
      {1.8f, 0.1f, 3600, 600, 0.8f, Wave::Noise, 0.001f},
      {1.8f, 2.4f, 800, 40, 1.3f, Wave::Noise, 0.004f, -0.2f},
      {1.85f, 4.6f, 200, 30, 1.5f, Wave::Noise, 0.05f, 0.2f},
      {1.8f, 1.6f, 66, 22, 1.3f, Wave::Sine, 0.002f}},
     0.25f},
};

} // namespace

void MakeExplosionSounds(const Path& game) {
    for (const Recipe& explosion : explosions)
        WriteBytes(game / "Sound" / "Explosions" / (std::string(explosion.name) + ".ogg"),
                   MakeSound(explosion).OggFile(0.3f));
}
