#include "stations/approach_lights.h"

#include "app/game_app.h"
#include "engine/core/ini_cache.h"
#include "engine/render/device.h"

#include <algorithm>
#include <cmath>

ApproachLights::ApproachLights(GameApp& game, std::string_view modelFile, std::string_view section,
                               const std::string& prefix, int seed)
    : game(game) {
    IniGetVector(start, modelFile, section, prefix + "Start");
    IniGetVector(end, modelFile, section, prefix + "End");
    IniGetInt(count, modelFile, section, prefix + "Count");
    IniGetFloat(speed, modelFile, section, prefix + "Speed");
    IniGetInt(effect, modelFile, section, prefix + "Effect");
    IniGetInt(offset, modelFile, section, prefix + "Offset");
    IniGetInt(period, game.settingsPath, "ApproachLights", "Period");
    IniGetInt(on, game.settingsPath, "ApproachLights", "On");
    count = std::clamp(count, 0, 10000);
    period = std::max(period, 1);
    if (count > 0)
        phase = ((seed + offset) % count + count) % count;
}

void ApproachLights::ReleaseLights() {
    if (group && game.flares && game.flares->number == manager)
        game.flares->DestroyLightGroup(group);
    group = nullptr;
    lamps.clear();
}

bool ApproachLights::CreateLights(FlareManager& flares) {
    if (group && manager == flares.number)
        return true;
    lamps.clear();
    manager = flares.number;
    group = count > 0 ? flares.CreateLightGroup(static_cast<unsigned>(count), false) : nullptr;
    for (int i = 0; group && i < count; ++i)
        lamps.push_back(flares.AddLight(group, {}, false));
    return group != nullptr;
}

void ApproachLights::Advance(float seconds) {
    if (count == 0 || speed <= 0)
        return;
    waited += seconds * speed;
    const double steps = std::floor(waited);
    waited -= static_cast<float>(steps);
    phase = static_cast<int>(std::fmod(phase + steps, count));
}

bool ApproachLights::IsLit(int lamp) const {
    const int place = ((lamp - phase) % period + period) % period;
    return allOn || place < on;
}

void ApproachLights::Render(const TVector<double>& position, const N5mQuaternion& orientation,
                            const TVector<double>& camera) {
    if (!game.flares || !CreateLights(*game.flares))
        return;
    FlareManager& flares = *game.flares;
    N5mMatrix world, view, projection;
    DevGetTransform(TransformWorld, world);
    DevGetTransform(TransformView, view);
    DevGetTransform(TransformProjection, projection);
    flares.ShowGroup(group, true);
    flares.SetGroupMatrix(group, world * view, projection);

    constexpr double farthest = 7000; // metres
    for (int i = 0; i < count; ++i) {
        const float part = count > 1 ? static_cast<float>(i) / static_cast<float>(count - 1) : 0;
        const N5mVector place = start + (end - start) * part;
        N5mVector turned;
        const double distance = (position + Widen(orientation.RotateVector(turned, place)) - camera).Length();
        const float brightness = static_cast<float>(1 - distance / farthest);
        const bool shines = IsLit(i) && brightness > 1.0f / 256;
        FlareManager::LightHandle* lamp = lamps[static_cast<std::size_t>(i)];
        if (shines)
            flares.SetLight(lamp, {place, brightness, effect});
        flares.EnableLight(lamp, shines);
    }
}
