#include "content/make/painter.h"
#include "content/make/steps.h"

// The floor, the walls and the goals of a field for ball games: light that hangs in the air, where black is
// nothing.

namespace {

constexpr float size = 256, middle = size / 2;

Canvas Dark() {
    Canvas canvas{int(size), int(size)};
    canvas.Fill(BoxRegion(0, 0, size, size), {0, 0, 0, 1});
    return canvas;
}

// From above, with the goals at both ends.
Canvas Pitch() {
    constexpr Colour line{0.35f, 0.8f, 0.55f, 1};
    Canvas canvas = Dark();
    canvas.Fill(BoxRegion(0, 0, size, size), {0.015f, 0.05f, 0.03f, 1});
    canvas.Fill(Edge(BoxRegion(0, 0, size, size), 3), line);
    canvas.Fill(BoxRegion(0, middle - 1, size, middle + 1), line);
    canvas.Fill(Edge(CircleRegion(middle, middle, 34), 2), line);
    for (const float end : {0.0f, size - 40})
        canvas.Fill(Edge(BoxRegion(70, end, size - 70, end + 40), 2), line);
    return canvas;
}

Canvas Net(const Colour& light, int holes) {
    Canvas canvas = Dark();
    const float step = size / static_cast<float>(holes);
    for (int i = 0; i <= holes; ++i) {
        const float at = step * static_cast<float>(i);
        canvas.Fill(BoxRegion(at - 1, 0, at + 1, size), light);
        canvas.Fill(BoxRegion(0, at - 1, size, at + 1), light);
    }
    return canvas;
}

} // namespace

void MakeBallField(const Path& game) {
    const Path folder = game / "Models" / "FoolballField";
    WriteBytes(folder / "field.tga", Pitch().TgaFile());
    WriteBytes(folder / "pole01.tga", Net({0.05f, 0.1f, 0.16f, 1}, 4).TgaFile());
    WriteBytes(folder / "gate1.tga", Net({1, 0.35f, 0.15f, 1}, 16).TgaFile());
    WriteBytes(folder / "gate2.tga", Net({0.2f, 0.5f, 1, 1}, 16).TgaFile());
}
