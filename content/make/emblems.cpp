/*
 * Draws three emblems of 64 by 64 pixels from circles, lines and polygons and writes them as TGA
 * files, with a 4 by 4 picture for no emblem. Each drawing starts from Blank and fills one region
 * after another. A later fill covers an earlier one, so the order of the calls is part of the
 * picture.
 */
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <cmath>

// What ships wear on their hulls. Where the alpha is 0 the hull shows.

namespace {

constexpr float size = 64, middle = size / 2;
constexpr Colour white{0.92f, 0.93f, 0.95f, 1}, blue{0.1f, 0.28f, 0.62f, 1}, red{0.75f, 0.12f, 0.08f, 1},
    gold{0.95f, 0.72f, 0.2f, 1};

// Takes the colour of the outermost shape, since that is what its soft edge mixes with.
Canvas Blank(const Colour& edge) {
    Canvas canvas{int(size), int(size)};
    canvas.Fill(BoxRegion(0, 0, size, size), {edge.r, edge.g, edge.b, 1});
    for (int y = 0; y < canvas.height; ++y)
        for (int x = 0; x < canvas.width; ++x)
            canvas.At(x, y).a = 0; // the colour stays, so that edges have no dark seam
    return canvas;
}

// Corners alternate between the full radius and 0.42 of it, beginning straight up because y grows
// downwards. Five points make 10 corners, 36 degrees apart.
Region Star(float x, float y, float radius, int points) {
    std::vector<std::pair<float, float>> corners;
    for (int i = 0; i < 2 * points; ++i) {
        const float angle = float(i) * 3.14159265f / float(points), r = i % 2 ? radius * 0.42f : radius;
        corners.emplace_back(x + r * std::sin(angle), y - r * std::cos(angle));
    }
    return PolygonRegion(corners);
}

// A planet with its ring, under a star.
Canvas Guard() {
    Canvas canvas = Blank(white);
    canvas.Fill(CircleRegion(middle, middle, 30), white);
    // Radius 27 over 30 leaves a white rim 3 pixels wide.
    canvas.Fill(CircleRegion(middle, middle, 27), blue);
    canvas.Fill(CircleRegion(middle, middle + 6, 12), white);
    canvas.Fill(LineRegion(12, 46, 52, 30, 3), gold);
    canvas.Fill(Star(middle, 15, 9, 5), gold);
    return canvas;
}

Canvas Seven() {
    Canvas canvas = Blank(white);
    canvas.Fill(PolygonRegion({{20, 6}, {46, 6}, {46, 15}, {32, 58}, {22, 58}, {35, 16}, {20, 16}}), white);
    return canvas;
}

// A young bird's wing.
Canvas Rookie() {
    Canvas canvas = Blank(white);
    canvas.Fill(CircleRegion(middle, middle, 30), white);
    canvas.Fill(CircleRegion(middle, middle, 27), red);
    for (int feather = 0; feather < 3; ++feather) {
        // Feathers begin at y 22, 31 and 40. Each starts 4 pixels further right than the one above
        // while the right end stays, so they get shorter.
        const float y = 22 + 9 * float(feather);
        canvas.Fill(
            PolygonRegion(
                {{14 + 4 * float(feather), y}, {52, y - 6}, {48, y + 2}, {20 + 4 * float(feather), y + 5}}),
            white);
    }
    return canvas;
}

} // namespace

void MakeEmblems(const Path& game) {
    const Path folder = game / "Resources" / "Emblems";
    WriteBytes(folder / "guard.tga", Guard().TgaFile());
    WriteBytes(folder / "seven.tga", Seven().TgaFile());
    WriteBytes(folder / "rookie.tga", Rookie().TgaFile());
    WriteBytes(game / "Models" / "Textures" / "no_emblem.tga", Canvas(4, 4).TgaFile());
}
