#include "content/make/noise.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>

namespace {

// What fields of clouds look like from some hundred kilometres: slopes as colours, heights as alpha.
Picture FarClouds() {
    constexpr int size = 512;
    constexpr float steepness = 14; // pixels from the lowest place to the highest
    Heights fields = Clouds(size, 5, 71), heaps = Clouds(size, 15, 72), puffs = Clouds(size, 47, 73);
    const auto round = [](float value) { return std::min(std::abs(value - 0.5f) * 6, 1.0f) - 0.45f; };
    Heights heights(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            heights.At(x, y) = 0.5f + 1.5f * (fields.At(x, y) - 0.5f) + 0.34f * round(heaps.At(x, y)) +
                               0.24f * round(puffs.At(x, y));
    Heights slopes = heights;
    for (float& height : slopes.values)
        height *= steepness;
    Picture picture = NormalsOf(slopes);
    for (std::size_t i = 0; i < picture.values.size(); ++i)
        picture.values[i].a = heights.values[i];
    return picture;
}

// Wisps in mist.
Picture Wisps() {
    constexpr int size = 32;
    Heights wisps = Clouds(size, 4, 74);
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            picture.At(x, y) =
                Colour{1, 1, 1} * std::clamp(0.5f + 2.2f * (wisps.At(x, y) - 0.5f), 0.0f, 1.0f);
    return picture;
}

} // namespace

// Sixteen puffs of cloud, bright above and grey below. The first row is the lowest. They are drawn without
// their outermost tenth.
void MakeClouds(const Path& game) {
    const Path terna = game / "Universe" / "Alba" / "Terna";
    WriteBytes(terna / "clouds01.tga", TgaFile(FarClouds()));
    WriteBytes(terna / "CloudsVT.bmp", BmpFile(Wisps()));
    constexpr int size = 512, cell = size / 4;
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x) {
            const float u = (static_cast<float>(x % cell) + 0.5f) / cell * 2 - 1,
                        v = (static_cast<float>(y % cell) + 0.5f) / cell * 2 - 1;
            const float kind = static_cast<float>(x / cell + 4 * (y / cell));
            const N5mVector at{u * 1.6f + kind * 7, v * 1.6f, kind};
            const float rough = Roughness(at, 6), thick = 0.72f - std::hypot(u, v) + 0.34f * rough;
            const float edge = Ramp(0.9f, 0.7f, std::max(std::abs(u), std::abs(v)));
            const float light = std::clamp(0.84f + 0.16f * v + 0.14f * rough, 0.5f, 1.0f);
            picture.At(x, y) = {light, light, std::min(light * 1.02f, 1.0f),
                                0.85f * Ramp(0, 0.55f, thick) * edge};
        }
    WriteBytes(game / "Resources" / "clouds" / "cloud.tga", TgaFile(picture));
}
