#include "content/make/models.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

using namespace surfaces;

// The pilot's place from inside. His eyes are the origin; he sees what lies within 0.43 z above and below and
// 0.58 z beside his line of sight.

namespace {

constexpr float tile = 1.6f;

// From below to above, square.
Shape Strut(const N5mVector& from, const N5mVector& to, float width) {
    const auto square = [&](const N5mVector& at) {
        const float half = width / 2;
        return Line{{at.x - half, at.y, at.z - half},
                    {at.x + half, at.y, at.z - half},
                    {at.x + half, at.y, at.z + half},
                    {at.x - half, at.y, at.z + half}};
    };
    return Skin({square(from), square(to)}, tile);
}

ModelPart Tree() { // hangs in its own space, down from the origin
    Shape cord = Box(0.004f, 0.11f, 0.004f, tile).Moved(0, -0.055f, 0), tree;
    for (int layer = 0; layer < 3; ++layer) {
        const float size = 0.016f + 0.007f * static_cast<float>(layer);
        tree.Add(Lathe({{0, 0.001f}, {size * 1.5f, size}}, 8, 0.3f)
                     .Turned('x', 90)
                     .Moved(0, -0.11f - 0.019f * static_cast<float>(layer), 0));
    }
    const N5mMatrix place = At(-0.50f, 0.53f, 0.98f);
    return {"Shnur+Elka", {{machinery, cord.Placed(place)}, {teal, tree.Placed(place)}}, {}, {}, place};
}

} // namespace

ModelPart Cabin() {
    Shape board = Skin(
        {{{-0.66f, -0.6f, 0.62f}, {0.66f, -0.6f, 0.62f}, {0.66f, -0.42f, 0.78f}, {-0.66f, -0.42f, 0.78f}},
         {{-0.66f, -0.6f, 1.12f}, {0.66f, -0.6f, 1.12f}, {0.66f, -0.236f, 1.12f}, {-0.66f, -0.236f, 1.12f}}},
        tile);
    board.Add(Box(1.36f, 0.018f, 0.08f, tile, 0.006f).Moved(0, -0.245f, 1.16f)); // shades the instruments
    Shape sides = Box(0.10f, 0.10f, 1.4f, tile, 0.02f).Moved(0.74f, -0.46f, 0.5f);
    Shape struts = Strut({0.80f, -0.46f, 1.02f}, {0.46f, 0.66f, 1.00f}, 0.045f);
    struts.Add(struts.Mirrored());
    struts.Add(Box(1.0f, 0.045f, 0.05f, tile, 0.01f).Moved(0, 0.585f, 1.0f));
    sides.Add(sides.Mirrored());
    // The instruments: half of their width and height, and their middle.
    const ModelPart panel{
        "Panel", {}, {}, {}, {{0.343f, 0, 0}, {0, 0.0515f, 0.095f}, {0, 0, 1}, {0, -0.3135f, 0.96f}}};
    return {"Cabin", {{machinery, board}, {steel, sides.Add(struts)}}, {panel, Tree()}, {}, {}};
}

void MakeCabinPictures(const Path& game) {
    const Path folder = game / "Models" / "Cabin";
    constexpr Colour white = {1, 1, 1};
    Canvas plain(8, 8), ring(256, 256), dot(16, 16);
    plain.Fill(BoxRegion(-1, -1, 9, 9), white);
    ring.Fill(CircleRegion(128, 128, 126), Colour{1, 1, 1, 0.12f});
    ring.Fill(Edge(CircleRegion(128, 128, 126), 3), white);
    dot.Fill(CircleRegion(8, 8, 6.5f), white);
    WriteBytes(folder / "plain.tga", plain.TgaFile());
    WriteBytes(folder / "ring.tga", ring.TgaFile());
    WriteBytes(folder / "dot.tga", dot.TgaFile());
}
