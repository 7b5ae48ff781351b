/*
 * Runs patterns of light along rows of lamps. Load makes the lines that a model's file describes,
 * Advance moves the phase of a line with time, and Render sets each lamp between the two ends, lit
 * or dark by that phase. The length of the pattern and its lit part come from the common settings,
 * the rest from the model.
 */
#include "stations/approach_lights.h"

#include "engine/core/ini_cache.h"
#include "engine/core/random.h"
#include "objects/game_scene.h"

#include <algorithm>
#include <cmath>

std::vector<std::unique_ptr<ApproachLights>> ApproachLights::Load(GameScene& game,
                                                                  std::string_view modelFile) {
    constexpr char section[] = "ApproachLights";
    constexpr int most = 100;
    int count = 0;
    IniGetInt(count, modelFile, section, "Count");
    // Drawn once for all lines of the model, so their offsets keep them in a fixed relation to
    // each other.
    const int seed = RandomNumber() % 1000;
    std::vector<std::unique_ptr<ApproachLights>> lines;
    for (int i = 0; i < std::min(count, most); ++i)
        lines.push_back(
            std::make_unique<ApproachLights>(game, modelFile, section, "Line" + std::to_string(i), seed));
    return lines;
}

ApproachLights::ApproachLights(GameScene& game, std::string_view modelFile, std::string_view section,
                               const std::string& prefix, int seed)
    : lamps(game) {
    IniGetVector(start, modelFile, section, prefix + "Start");
    IniGetVector(end, modelFile, section, prefix + "End");
    IniGetInt(count, modelFile, section, prefix + "Count");
    IniGetFloat(speed, modelFile, section, prefix + "Speed");
    IniGetInt(effect, modelFile, section, prefix + "Effect");
    IniGetInt(offset, modelFile, section, prefix + "Offset");
    IniGetInt(period, game.settingsPath, "ApproachLights", "Period");
    IniGetInt(on, game.settingsPath, "ApproachLights", "On");
    count = std::clamp(count, 0, 10000);
    // IsLit divides by the period, so it must not be 0.
    period = std::max(period, 1);
    // The second remainder brings negative sums into range: with 10 lamps, seed 3 and offset -5,
    // -2 becomes 8.
    if (count > 0)
        phase = ((seed + offset) % count + count) % count;
}

void ApproachLights::Advance(float seconds) {
    if (count == 0 || speed <= 0)
        return;
    // Fractions of a step are kept: at speed 5, 0.3 seconds make 1.5, which is one step now and
    // 0.5 for later.
    waited += seconds * speed;
    const double steps = std::floor(waited);
    waited -= static_cast<float>(steps);
    phase = static_cast<int>(std::fmod(phase + steps, count));
}

bool ApproachLights::IsLit(int lamp) const {
    // With period 10, on 2 and phase 3, lamps 3, 4, 13 and 14 are lit. Lamp 0 gets place 7 and
    // stays dark.
    const int place = ((lamp - phase) % period + period) % period;
    return allOn || place < on;
}

void ApproachLights::Render(const TVector<double>& position, const N5mQuaternion& orientation,
                            const TVector<double>& camera) {
    if (!lamps.Show(count))
        return;
    for (int i = 0; i < count; ++i) {
        // Both ends get a lamp: five stand at 0, 0.25, 0.5, 0.75 and 1. A single one stands at the
        // start, which also avoids a division by zero.
        const float part = count > 1 ? static_cast<float>(i) / static_cast<float>(count - 1) : 0;
        const N5mVector place = start + (end - start) * part;
        lamps.Set(i, IsLit(i), place, MeasureDistance(position, orientation, place, camera), effect);
    }
}
