#include "content/make/noise.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>

// Sixteen puffs of cloud, bright above and grey below. The first row is the lowest.
void MakeClouds(const Path& game) {
    constexpr int size = 512, cell = size / 4;
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float u = (static_cast<float>(x % cell) + 0.5f) / cell * 2 - 1,
                        v = (static_cast<float>(y % cell) + 0.5f) / cell * 2 - 1;
            const float kind = static_cast<float>(x / cell + 4 * (y / cell));
            const N5mVector at{u * 1.6f + kind * 7, v * 1.6f, kind};
            const float rough = Roughness(at, 6), thick = 0.72f - std::hypot(u, v) + 0.34f * rough;
            const float edge = Ramp(1, 0.8f, std::max(std::abs(u), std::abs(v)));
            const float light = std::clamp(0.84f + 0.16f * v + 0.14f * rough, 0.5f, 1.0f);
            picture.At(x, y) = {light, light, std::min(light * 1.02f, 1.0f),
                                0.85f * Ramp(0, 0.55f, thick) * edge};
        }
    WriteBytes(game / "Resources" / "clouds" / "cloud.tga", TgaFile(picture));
}
