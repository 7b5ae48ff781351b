#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>

// The layers of Terna's ground as they are seen from above. Each is repeated in several sizes over the
// colours of the globe, which it changes as much as it differs from its own middle.

namespace {

constexpr int Size = 256;

// Crests between 0 and 1.
Heights Ridges(int coarsest, std::uint32_t seed) {
    Heights heights = Clouds(Size, coarsest, seed);
    for (float& height : heights.values)
        height = 1 - std::min(std::abs(height - 0.5f) * 5, 1.0f);
    return heights;
}

template <class Paint>
void WriteLayer(const Path& file, Paint paint) {
    Picture picture(Size);
    for (int y = 0; y < Size; ++y)
        for (int x = 0; x < Size; ++x)
            picture.At(x, y) = paint(x, y);
    WriteBytes(file, TgaFile(picture));
}

} // namespace

void MakePlanetLayers(const Path& game) {
    const Path folder = game / "Universe" / "Alba" / "Terna";
    Heights wide = Clouds(Size, 4, 301), fine = Clouds(Size, 12, 302), other = Clouds(Size, 6, 303),
            crests = Ridges(5, 304), veins = Ridges(7, 305);
    const auto spread = [](float value) { return std::clamp(0.5f + (value - 0.5f) * 2.4f, 0.0f, 1.0f); };

    // Sand and gravel, and dry valleys that run through them.
    WriteLayer(folder / "plain_dry.tga", [&](int x, int y) {
        const Colour sand{0.60f, 0.46f, 0.27f}, gravel{0.36f, 0.30f, 0.20f};
        const Colour ground = Mix(sand, gravel, spread(wide.At(x, y)));
        return ground * (0.86f + 0.34f * spread(fine.At(x, y)) - 0.28f * std::pow(veins.At(x, y), 3.0f));
    });
    // Meadows, moors, and rivers with darker banks.
    WriteLayer(folder / "plain_green.tga", [&](int x, int y) {
        const Colour meadow{0.21f, 0.26f, 0.10f}, moor{0.11f, 0.17f, 0.07f};
        const Colour ground = Mix(meadow, moor, spread(other.At(x, y)));
        return ground * (0.8f + 0.44f * spread(fine.At(x, y)) - 0.25f * std::pow(veins.At(x, y), 4.0f));
    });
    WriteLayer(folder / "mountains_rock.tga", [&](int x, int y) {
        const Colour rock{0.40f, 0.34f, 0.28f}, scree{0.27f, 0.25f, 0.23f};
        return Mix(rock, scree, spread(wide.At(x, y))) * (0.72f + 0.5f * crests.At(x, y));
    });
    WriteLayer(folder / "mountains_snow.tga", [&](int x, int y) {
        const Colour snow{0.90f, 0.93f, 0.96f}, shade{0.66f, 0.74f, 0.86f};
        return Mix(shade, snow, 0.45f + 0.55f * crests.At(x, y)) * (0.92f + 0.08f * spread(fine.At(x, y)));
    });
    WriteLayer(folder / "sea_shallow.tga", [&](int x, int y) {
        return Mix({0.08f, 0.30f, 0.36f}, {0.14f, 0.42f, 0.44f}, spread(other.At(x, y)));
    });
    WriteLayer(folder / "sea_deep.tga", [&](int x, int y) {
        return Colour{0.10f, 0.33f, 0.62f} * (0.86f + 0.28f * spread(wide.At(x, y)));
    });
}
