/*
 * Reads the places of the lamps, remembers which of them work, and hands them to the lamp group in
 * every frame that is drawn.
 */
#include "stations/hull_lights.h"

#include "engine/core/ini_cache.h"
#include "objects/live_object.h"

void HullLights::Load(const N5String& file) {
    lights.clear();
    // Counts up from Light1 and ends at the first number that is missing, so lamps after a gap
    // aren't read.
    for (Light light; IniGetVector(light.place, file, "Lights", "Light" + std::to_string(lights.size() + 1));)
        lights.push_back(light);
}

void HullLights::SetWorking(int light, bool works) {
    if (light >= 0 && static_cast<std::size_t>(light) < lights.size())
        lights[static_cast<std::size_t>(light)].works = works;
}

void HullLights::Render(const LiveObject& owner, const TVector<double>& viewer) {
    const int count = GetCount();
    // Show has to come first, since it makes the lamps that Set then changes.
    if (!lamps.Show(count))
        return;
    constexpr int effect = 5;
    for (int i = 0; i < count; ++i) {
        const Light& light = lights[static_cast<std::size_t>(i)];
        lamps.Set(i, light.works, light.place,
                  MeasureDistance(owner.GetPosition(), owner.GetOrientation(), light.place, viewer), effect);
    }
}
