#include "content/make/models.h"

using namespace surfaces;

// What holds rockets under both wings. The game takes away each part called "rocket" when it has been fired,
// the first one first, and lets it start where it hung.

namespace {

constexpr float tile = 1;
constexpr float fromMiddle = 3.75f; // metres to the middle of a pylon

Shape Rocket(float length, float radius) {
    Shape rocket = Lathe({{-0.5f * length, 0.5f * radius},
                          {-0.5f * length, radius},
                          {0.32f * length, radius},
                          {0.44f * length, 0.6f * radius},
                          {0.5f * length, 0.1f * radius}},
                         10, tile);
    return rocket.Add(RoundIt(
        Box(0.04f, 1.6f * radius, 0.15f * length, tile).Moved(0, 1.5f * radius, -0.4f * length), 4, 45));
}

} // namespace

// In pairs from the wings' lower side down, so many a side.
ModelPart Launcher(const char* name, int rows, int columns, float length, float radius) {
    ModelPart launcher{name, {}, {}, {}, {}};
    const float apart = 3 * radius, depth = apart * static_cast<float>(rows);
    Shape pylons;
    for (const float side : {-1.0f, 1.0f})
        pylons.Add(
            Box(0.16f, depth, 0.6f * length, tile, 0.04f).Moved(side * fromMiddle, 0.8f - depth / 2, 0));
    launcher.parts.push_back({"pylons", {{machinery, pylons}}, {}, {}, {}});
    for (int row = rows; row-- > 0;)
        for (int column = 0; column < columns; ++column)
            for (const float side : {-1.0f, 1.0f}) {
                const float x = side * (fromMiddle + apart * (static_cast<float>(column) -
                                                              static_cast<float>(columns - 1) / 2)),
                            y = 0.8f - apart * (static_cast<float>(row) + 0.6f);
                launcher.parts.push_back({"rocket" + std::to_string(launcher.parts.size()),
                                          {{paint, Rocket(length, radius).Moved(x, y, 0)}},
                                          {},
                                          {},
                                          At(x, y, 0)});
            }
    return launcher;
}
