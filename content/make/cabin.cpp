#include "content/make/cabin_parts.h"
#include "content/make/models.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

using namespace surfaces;

// The pilot's place from inside. His eyes are the origin; he sees what lies within 0.43 z above and below and
// 0.58 z beside his line of sight.

namespace {

constexpr float tile = 1.6f;

// ---- Buttons and screens, each with its place on a board

struct Board {
    N5mVector middle, right, up; // half of its width and height

    // The middle and the size are parts of the board, from its left upper corner.
    ModelPart Add(const std::string& name, float x, float y, float width, float height) const {
        return {name,
                {},
                {},
                {},
                {right * width, up * height, {0, 0, 1}, middle + right * (2 * x - 1) + up * (1 - 2 * y)}};
    }
};

} // namespace

ModelPart ButtonCabin() {
    const Board board{{0, -0.305f, 0.95f}, {0.50f, 0, 0}, {0, 0.072f, 0.055f}};
    std::vector<ModelPart> parts = Ornaments();
    parts.push_back(board.Add("Panel", 0.5f, 0.5f, 1, 1));
    constexpr float rows[] = {0.115f, 0.307f, 0.5f, 0.693f, 0.885f}, height = 0.17f;
    const auto add = [&](int number, float x, int row, float width) {
        const std::string digits = std::to_string(number);
        parts.push_back(board.Add("knopka_" + std::string(digits.size() < 2 ? "0" : "") + digits, x,
                                  rows[row], width, height));
    };
    for (int i = 0; i < 10; ++i) // six groups of targets, and below them four orders
        add(i < 6 ? i + 5 : i - 5, i % 2 == 0 ? 0.214f : 0.354f, i / 2, 0.137f);
    for (int i = 0; i < 5; ++i) // what the ship can do
        add(i + 11, 0.69f, i, 0.1f);
    parts.push_back(board.Add("sistems", 0.075f, 0.5f, 0.125f, 0.94f));
    parts.push_back(board.Add("main_menu", 0.533f, 0.5f, 0.205f, 0.94f));
    parts.push_back(board.Add("skorost", 0.808f, 0.24f, 0.12f, 0.4f));
    parts.push_back(board.Add("weapon", 0.808f, 0.72f, 0.12f, 0.46f));
    parts.push_back(board.Add("kren_tong", 0.93f, 0.5f, 0.12f, 0.8f));

    // The screen unfolds beside the window, about its own middle.
    const N5mMatrix place = At(-0.431f, 0.292f, 0.90f);
    const ModelPart head{
        "gtv", {}, {}, {}, {{0.056f, 0, 0}, {0, 0.056f, 0}, {0, 0, 1}, {-0.431f, 0.292f, 0.893f}}};
    parts.push_back(
        {"tv", {{machinery, Box(0.126f, 0.126f, 0.010f, tile, 0.003f).Placed(place)}}, {head}, {}, place});

    constexpr float fine = 0.35f;
    const Shape body = Skin(
        {{{-0.66f, -0.6f, 0.80f}, {0.66f, -0.6f, 0.80f}, {0.66f, -0.407f, 0.885f}, {-0.66f, -0.407f, 0.885f}},
         {{-0.66f, -0.6f, 1.03f},
          {0.66f, -0.6f, 1.03f},
          {0.66f, -0.223f, 1.025f},
          {-0.66f, -0.223f, 1.025f}}},
        fine);
    std::vector<ModelPart::Covered> shell = Canopy();
    Join(shell, Hood(-0.213f, 1.02f));
    Join(shell, {{cabinPaint, body}});
    return {"Buttons", shell, parts, {}, {}};
}

// The gunner sees what lies within 0.43 z above and below and 0.58 z beside his line of sight, from a metre
// on.
ModelPart TowerInside() {
    std::vector<ModelPart::Covered> frame;
    for (const Line& path : {Line{{1.00f, -0.74f, 1.70f}, {0.74f, 0.80f, 1.66f}},
                             Line{{-1.00f, -0.74f, 1.70f}, {-0.74f, 0.80f, 1.66f}},
                             Line{{-0.8f, 0.74f, 1.68f}, {0.8f, 0.74f, 1.68f}}})
        Join(frame, MakeBeam(path, 0.09f));
    Shape sill = Box(2.3f, 0.10f, 0.40f, tile, 0.02f).Moved(0, -0.78f, 1.60f);
    Shape grip = Box(0.07f, 0.20f, 0.07f, tile, 0.015f).Moved(0.26f, -0.66f, 1.50f);
    frame.push_back({machinery, sill.Add(grip).Add(grip.Mirrored())});
    for (ModelPart::Covered& covered : frame) // its folder lies one deeper than others
        for (std::string& texture : covered.surface.textures)
            texture.insert(0, "..\\..\\Textures\\");
    return {"Tower", frame, {}, {}, {}};
}

// A button as it lies there, under the mouse, pressed, and chosen.
static void MakeButtonPictures(const Path& folder) {
    constexpr Colour teal = {0.10f, 0.55f, 0.62f};
    const struct {
        const char* name;
        float fill, edge;
    } looks[] = {{"out", 0.22f, 0.5f}, {"ovr", 0.4f, 1}, {"prs", 0.95f, 1}, {"dwn", 0.7f, 0.9f}};
    for (const auto& [name, fill, edge] : looks) {
        Canvas button(128, 32);
        const Region shape = BoxRegion(1, 1, 127, 31, 5);
        button.Fill(shape, Colour{teal.r * fill, teal.g * fill, teal.b * fill, 1});
        button.Fill(Edge(shape, 1.6f), Colour{0.45f * edge, 0.95f * edge, edge, 1});
        WriteBytes(folder / ("Buttons_Cabina_" + std::string(name) + ".tga"), button.TgaFile());
    }
}

// Of the mouse that steers.
static Canvas PaintCursor() {
    constexpr int size = 64;
    Canvas cursor(size, size);
    constexpr Colour cyan = {0.35f, 1, 1, 0.85f};
    cursor.Fill(Edge(CircleRegion(32, 32, 15), 3), cyan);
    for (const float side : {-1.0f, 1.0f})
        cursor.Fill(LineRegion(32 + side * 17, 32, 32 + side * 26, 32, 3), cyan);
    return cursor;
}

// Here Z is up and the gunner looks along Y, between his four barrels.
ModelPart GunCabin() {
    Shape frame = Box(0.12f, 0.12f, 2.4f, tile, 0.02f).Moved(1.15f, 1.3f, 0);
    frame.Add(Box(0.07f, 0.07f, 2.4f, tile, 0.01f).Moved(0.45f, 1.75f, 0.6f));
    frame.Add(frame.Mirrored());
    for (const float z : {-0.72f, 0.78f})
        frame.Add(Box(2.4f, 0.12f, 0.1f, tile, 0.02f).Moved(0, 1.4f, z));
    Shape desk = Box(1.9f, 0.6f, 0.1f, tile, 0.03f).Turned('x', 25).Moved(0, 1.1f, -0.72f);
    for (const float x : {-0.35f, 0.35f}) // what he holds on to
        desk.Add(Lathe({{-0.16f, 0.03f}, {0.12f, 0.035f}}, 10, tile).Moved(x, 0.95f, -0.6f));
    std::vector<ModelPart> barrels;
    constexpr std::pair<float, float> places[] = {
        {-1.5f, -1.0f}, {1.5f, -1.0f}, {-1.9f, -0.55f}, {1.9f, -0.55f}};
    for (const auto& [x, z] : places) {
        const Shape barrel = Lathe({{-1, 0.2f}, {0.4f, 0.2f}, {0.5f, 0.12f}, {2, 0.1f}, {2, 0.05f}}, 14, tile)
                                 .Turned('x', -90)
                                 .Moved(x, 3, z);
        barrels.push_back(
            {"stvol_0" + std::to_string(barrels.size() + 1), {{machinery, barrel}}, {}, {}, At(x, 3, z)});
    }
    return {"GunCabin", {{steel, frame}, {machinery, desk}}, barrels, {}, {}};
}

void MakeCabinPictures(const Path& game) {
    const Path folder = game / "Models" / "Cabin";
    constexpr Colour white = {1, 1, 1};
    Canvas plain(8, 8), ring(256, 256);
    plain.Fill(BoxRegion(-1, -1, 9, 9), white);
    ring.Fill(CircleRegion(128, 128, 126), Colour{1, 1, 1, 0.12f});
    ring.Fill(Edge(CircleRegion(128, 128, 126), 3), white);
    MakeButtonPictures(folder);
    WriteBytes(folder / "cursor_nav.tga", PaintCursor().TgaFile());
    WriteBytes(folder / "plain.tga", plain.TgaFile());
    WriteBytes(folder / "ring.tga", ring.TgaFile());
}
