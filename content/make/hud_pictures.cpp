#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <cmath>

// The marks over the flight. They are drawn small, so they are simple: light shapes that glow a little. What
// points somewhere points to the right. What one aims with has a dark edge, so it is seen before clouds.

namespace {

const Colour Yellow{1, 0.9f, 0.25f, 1}, Green{0.3f, 1, 0.35f, 1}, Red{1, 0.25f, 0.2f, 1},
    Orange{1, 0.6f, 0.15f, 1}, Purple{0.6f, 0.55f, 1, 1}, Cyan{0.35f, 1, 1, 1}, PaleGold{1, 0.9f, 0.6f, 1},
    White{1, 1, 1, 1};

Colour Faint(const Colour& colour, float alpha) { return {colour.r, colour.g, colour.b, alpha}; }

Canvas Shape(int size, const Region& region, const Colour& colour) {
    Canvas canvas(size, size);
    canvas.Glow(region, Faint(colour, 0.5f), 1.5f);
    canvas.Fill(region, colour);
    return canvas;
}

Canvas DarkEdgedShape(int size, const Region& region, const Colour& colour) {
    Canvas canvas(size, size);
    const float edge = static_cast<float>(size) / 14;
    canvas.Fill([&](float x, float y) { return region(x, y) - edge; }, {0, 0, 0, 0.85f});
    canvas.Fill(region, colour);
    return canvas;
}

Region ArrowHead(float size) {
    return PolygonRegion({{0.3f * size, 0.2f * size},
                          {0.85f * size, 0.5f * size},
                          {0.3f * size, 0.8f * size},
                          {0.45f * size, 0.5f * size}});
}

Region Union(Region one, Region other) {
    return [one, other](float x, float y) { return std::min(one(x, y), other(x, y)); };
}

// How one steers: nobody is to take it for the arrow of somebody who is there.
Region Chevron(float size) {
    const float width = 0.09f * size;
    return Union(LineRegion(0.36f * size, 0.18f * size, 0.68f * size, 0.5f * size, width),
                 LineRegion(0.36f * size, 0.82f * size, 0.68f * size, 0.5f * size, width));
}

// A cross with a gap in the middle, inside a ring or not.
Region Cross(float size, float from, float to, float width) {
    const float middle = size / 2;
    return Union(Union(LineRegion(middle - to, middle, middle - from, middle, width),
                       LineRegion(middle + from, middle, middle + to, middle, width)),
                 Union(LineRegion(middle, middle - to, middle, middle - from, width),
                       LineRegion(middle, middle + from, middle, middle + to, width)));
}

} // namespace

void MakeHudPictures(const Path& game) {
    const Path elements = game / "Resources" / "HudElements",
               cursors = game / "Resources" / "Hud" / "Cursors";
    const auto write = [](const Path& file, const Canvas& canvas) { WriteBytes(file, canvas.TgaFile()); };

    const struct {
        const char* name;
        Colour colour;
    } sides[] = {{"yellow", Yellow}, {"green", Green}, {"red", Red}, {"orange", Orange}, {"purple", Purple}};
    for (const auto& [name, colour] : sides) {
        write(elements / (std::string("nav_") + name + ".tga"), Shape(64, ArrowHead(64), colour));
        // The left upper corner of a frame.
        write(elements / (std::string("gab_") + name + ".tga"),
              Shape(16, Union(LineRegion(3, 3, 14, 3, 2), LineRegion(3, 3, 3, 14, 2)), colour));
    }
    write(elements / "arrow.tga", DarkEdgedShape(64, Chevron(64), Faint(Cyan, 0.8f)));
    write(elements / "arrow_red.tga", DarkEdgedShape(64, Chevron(64), PaleGold)); // the last one
    write(elements / "krest.tga",
          DarkEdgedShape(32, Union(Cross(32, 3, 13, 2), Edge(CircleRegion(16, 16, 9), 1.5f)), White));
    write(elements / "checkPoint.tga",
          Shape(32, Edge(PolygonRegion({{16, 3}, {29, 16}, {16, 29}, {3, 16}}), 2.5f), Cyan));
    write(elements / "checkPoint_nav.tga", Shape(64, ArrowHead(64), Cyan));

    write(elements / "cs_cannotfire.tga",
          Shape(32, Union(Edge(CircleRegion(16, 16, 12), 3), LineRegion(8, 24, 24, 8, 3)), Red));
    Canvas lock(8, 8);
    lock.Fill(BoxRegion(-1, -1, 9, 9), White);
    write(elements / "lock_bar.tga", lock);

    // Nobody sees where it ends, however wide the text is that lies on it.
    Canvas ground(64, 16);
    for (int y = 0; y < ground.height; ++y)
        for (int x = 0; x < ground.width; ++x) {
            const float across = std::abs((static_cast<float>(x) + 0.5f) / 32 - 1),
                        along = std::abs((static_cast<float>(y) + 0.5f) / 8 - 1);
            ground.At(x, y) = Faint(White, Ramp(1, 0.15f, across) * Ramp(1, 0, along));
        }
    write(elements / "text_ground.tga", ground);

    const Region sight = Union(Cross(64, 9, 26, 3), CircleRegion(32, 32, 2.5f));
    write(cursors / "Cur_Normal.tga", DarkEdgedShape(64, sight, Cyan));
    write(cursors / "Cur_Sight.tga",
          DarkEdgedShape(64, Union(sight, Edge(CircleRegion(32, 32, 20), 2.5f)), Yellow));
    write(cursors / "Cur_Fired.tga",
          DarkEdgedShape(64, Union(sight, Edge(CircleRegion(32, 32, 20), 4)), Red));
    write(cursors / "mouseSight.tga",
          DarkEdgedShape(64, Edge(CircleRegion(32, 32, 14), 3), Faint(Cyan, 0.8f)));
}
