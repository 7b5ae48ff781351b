#include "content/make/lettering.h"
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

// Both hang down from the origins of their own spaces.
Shape Cord() { return Box(0.004f, 0.11f, 0.004f, tile).Moved(0, -0.055f, 0); }

ModelPart Tree() {
    Shape tree;
    for (int layer = 0; layer < 3; ++layer) {
        const float size = 0.016f + 0.007f * static_cast<float>(layer);
        tree.Add(Lathe({{0, 0.001f}, {size * 1.5f, size}}, 8, 0.3f)
                     .Turned('x', 90)
                     .Moved(0, -0.11f - 0.019f * static_cast<float>(layer), 0));
    }
    const N5mMatrix place = At(-0.50f, 0.53f, 0.98f);
    return {"Shnur+Elka", {{machinery, Cord().Placed(place)}, {teal, tree.Placed(place)}}, {}, {}, place};
}

ModelPart Skull() {
    const N5mMatrix place = At(0.50f, 0.53f, 0.98f);
    Shape skull = Box(0.030f, 0.026f, 0.030f, 0.3f, 0.008f).Moved(0, -0.123f, 0);
    skull.Add(Box(0.018f, 0.016f, 0.020f, 0.3f, 0.004f).Moved(0, -0.142f, -0.004f)); // the jaw
    return {"Shnur+Cherep", {{machinery, Cord().Placed(place)}, {hull, skull.Placed(place)}}, {}, {}, place};
}

// Round the window.
Shape Frame() {
    Shape sides = Box(0.10f, 0.10f, 1.4f, tile, 0.02f).Moved(0.74f, -0.46f, 0.5f);
    Shape struts = Strut({0.80f, -0.46f, 1.02f}, {0.46f, 0.66f, 1.00f}, 0.045f);
    struts.Add(struts.Mirrored());
    struts.Add(Box(1.0f, 0.045f, 0.05f, tile, 0.01f).Moved(0, 0.585f, 1.0f));
    sides.Add(sides.Mirrored());
    return sides.Add(struts);
}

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
const Board panel{{0, -0.3135f, 0.96f}, {0.343f, 0, 0}, {0, 0.0515f, 0.095f}}; // of the small cockpits

} // namespace

// Its instruments lie on the panel.
static ModelPart HologramCabin(const char* name, const std::vector<ModelPart>& instruments) {
    Shape board = Skin(
        {{{-0.66f, -0.6f, 0.62f}, {0.66f, -0.6f, 0.62f}, {0.66f, -0.42f, 0.78f}, {-0.66f, -0.42f, 0.78f}},
         {{-0.66f, -0.6f, 1.12f}, {0.66f, -0.6f, 1.12f}, {0.66f, -0.236f, 1.12f}, {-0.66f, -0.236f, 1.12f}}},
        tile);
    board.Add(Box(1.36f, 0.018f, 0.08f, tile, 0.006f).Moved(0, -0.245f, 1.16f)); // shades the instruments
    std::vector<ModelPart> parts{panel.Add("Panel", 0.5f, 0.5f, 1, 1), Tree(), Skull()};
    parts.insert(parts.end(), instruments.begin(), instruments.end());
    return {name, {{machinery, board}, {steel, Frame()}}, parts, {}, {}};
}

ModelPart Cabin() { return HologramCabin("Cabin", {}); }

// Speed and height, the place on the planet, and four gauges.
ModelPart DigitCabin() {
    constexpr float width = 0.022f, height = 0.15f, rows[] = {0.14f, 0.32f, 0.5f, 0.68f};
    std::vector<ModelPart> parts;
    const auto number = [](const char* name, int i) { return name + std::string("0") + std::to_string(i); };
    for (int i = 0; i < 8; ++i)
        parts.push_back(panel.Add(i == 0 ? "Cifra" : number("Cifra", i),
                                  0.36f + 0.024f * static_cast<float>(i % 4), rows[i / 4], width, height));
    parts.push_back(panel.Add("Km/s", 0.473f, rows[0], 0.045f, height));
    parts.push_back(panel.Add("Km", 0.473f, rows[1], 0.045f, height));
    constexpr float columns[] = {0.265f, 0.289f, 0.313f, 0.348f, 0.372f, 0.407f, 0.431f};
    for (int i = 0; i < 7; ++i) { // degrees, minutes, seconds
        parts.push_back(panel.Add(number("ln", i + 1), columns[i], rows[2], width, height));
        parts.push_back(panel.Add(number("lt", i + 1), columns[i], rows[3], width, height));
    }
    parts.push_back(panel.Add("w", 0.473f, rows[2], 0.045f, height));
    parts.push_back(panel.Add("w01", 0.473f, rows[3], 0.045f, height));
    constexpr const char* gauges[] = {"Power", "Power L", "Energy", "Fuel"};
    for (int i = 0; i < 4; ++i)
        parts.push_back(panel.Add(gauges[i], 0.705f, rows[i], 0.1f, 0.13f));
    return HologramCabin("Digits", parts);
}

ModelPart ButtonCabin() {
    const Board board{{0, -0.305f, 0.95f}, {0.50f, 0, 0}, {0, 0.072f, 0.055f}};
    std::vector<ModelPart> parts{Tree(), Skull(), board.Add("Panel", 0.5f, 0.5f, 1, 1)};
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

    Shape body = Skin(
        {{{-0.66f, -0.6f, 0.80f}, {0.66f, -0.6f, 0.80f}, {0.66f, -0.407f, 0.885f}, {-0.66f, -0.407f, 0.885f}},
         {{-0.66f, -0.6f, 1.03f},
          {0.66f, -0.6f, 1.03f},
          {0.66f, -0.223f, 1.025f},
          {-0.66f, -0.223f, 1.025f}}},
        tile);
    body.Add(Box(1.36f, 0.018f, 0.06f, tile, 0.006f).Moved(0, -0.226f, 1.05f));
    return {"Buttons", {{machinery, body}, {steel, Frame()}}, parts, {}, {}};
}

// The gunner sees what lies within 0.43 z above and below and 0.58 z beside his line of sight, from a metre
// on.
ModelPart TowerInside() {
    Shape frame = Strut({1.00f, -0.74f, 1.70f}, {0.74f, 0.80f, 1.66f}, 0.09f);
    frame.Add(frame.Mirrored());
    frame.Add(Box(1.6f, 0.08f, 0.10f, tile, 0.02f).Moved(0, 0.74f, 1.68f));
    Shape sill = Box(2.3f, 0.10f, 0.40f, tile, 0.02f).Moved(0, -0.78f, 1.60f);
    Shape grip = Box(0.07f, 0.20f, 0.07f, tile, 0.015f).Moved(0.26f, -0.66f, 1.50f);
    sill.Add(grip).Add(grip.Mirrored());
    return {"Tower", {{machinery, sill}, {steel, frame}}, {}, {}, {}};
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

// ---- Digits and gauges: pictures of 8 by 8 cells

constexpr int cellSize = 64;
constexpr Colour plainWhite = {1, 1, 1, 1};

static void WriteCells(const Path& file, const std::vector<std::pair<int, Canvas>>& cells) {
    Canvas all(8 * cellSize, 8 * cellSize);
    for (const auto& [number, cell] : cells)
        for (int y = 0; y < cellSize; ++y)
            for (int x = 0; x < cellSize; ++x)
                all.At(number % 8 * cellSize + x, number / 8 * cellSize + y) = cell.At(x, y);
    WriteBytes(file, all.TgaFile());
}

// Of seven bars. It is shown narrower than it is high.
static Canvas PaintDigit(int digit) {
    constexpr float left = 12, right = 52, top = 8, middle = 32, bottom = 56;
    const Region bars[] = {
        LineRegion(left, top, right, top, 6),         LineRegion(right, top, right, middle, 10),
        LineRegion(right, middle, right, bottom, 10), LineRegion(left, bottom, right, bottom, 6),
        LineRegion(left, middle, left, bottom, 10),   LineRegion(left, top, left, middle, 10),
        LineRegion(left, middle, right, middle, 6)};
    constexpr const char* lit[] = {"012345", "12",     "01346", "01236",   "1256",
                                   "02356",  "023456", "012",   "0123456", "012356"};
    Canvas cell(cellSize, cellSize);
    for (const char* bar = lit[digit]; *bar; ++bar)
        cell.Fill(bars[*bar - '0'], plainWhite);
    return cell;
}

// So many of its bars are lit.
static Canvas PaintGauge(int lit, int count) {
    Canvas cell(cellSize, cellSize);
    const float step = static_cast<float>(cellSize - 4) / static_cast<float>(count);
    for (int i = 0; i < count; ++i) {
        const float x = 2 + step * static_cast<float>(i);
        cell.Fill(BoxRegion(x, 16, x + step * 0.7f, 48), Colour{1, 1, 1, i < lit ? 1 : 0.2f});
    }
    return cell;
}

static void MakeInstrumentPictures(const std::string& font, const Path& folder) {
    std::vector<std::pair<int, Canvas>> digits, thrust, level;
    constexpr std::pair<const char*, int> signs[] = {{"E", 48},   {"N", 48},    {"S", 48}, {"W", 48},
                                                     {"m/s", 30}, {"km/s", 24}, {"m", 30}, {"km", 30}};
    for (const auto& [text, pixels] : signs) {
        Canvas cell(cellSize, cellSize);
        Lettering(font, pixels).Write(cell, 4, 50, text, plainWhite);
        digits.emplace_back(static_cast<int>(digits.size()), cell);
    }
    for (int i = 0; i < 10; ++i) {
        digits.emplace_back(24 + i, PaintDigit(i)); // from the fourth row on
        level.emplace_back(i, PaintGauge(10 - i, 10));
    }
    for (int i = 0; i <= 20; ++i)
        thrust.emplace_back(i, PaintGauge(i, 20));
    WriteCells(folder / "Digits.tga", digits);
    WriteCells(folder / "Level.tga", level);
    WriteCells(folder / "Thrust.tga", thrust);

    Canvas cursor(cellSize, cellSize); // of the mouse that steers
    constexpr Colour cyan = {0.35f, 1, 1, 0.85f};
    cursor.Fill(Edge(CircleRegion(32, 32, 15), 3), cyan);
    for (const float side : {-1.0f, 1.0f})
        cursor.Fill(LineRegion(32 + side * 17, 32, 32 + side * 26, 32, 3), cyan);
    WriteBytes(folder / "cursor_nav.tga", cursor.TgaFile());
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

void MakeCabinPictures(const Path& content, const Path& game) {
    const Path folder = game / "Models" / "Cabin";
    constexpr Colour white = {1, 1, 1};
    Canvas plain(8, 8), ring(256, 256), dot(16, 16);
    plain.Fill(BoxRegion(-1, -1, 9, 9), white);
    ring.Fill(CircleRegion(128, 128, 126), Colour{1, 1, 1, 0.12f});
    ring.Fill(Edge(CircleRegion(128, 128, 126), 3), white);
    dot.Fill(CircleRegion(8, 8, 6.5f), white);
    MakeButtonPictures(folder);
    MakeInstrumentPictures(FindFontFile(content, "Fonts/Infrastructure.fnt"), folder);
    WriteBytes(folder / "plain.tga", plain.TgaFile());
    WriteBytes(folder / "ring.tga", ring.TgaFile());
    WriteBytes(folder / "dot.tga", dot.TgaFile());
}
