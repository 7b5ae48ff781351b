/*
 * Paints the glowing pictures of the cockpit's instruments: tables of digit and gauge cells,
 * labelled panes, lamps, dials and a pad. Each starts as an Unlit canvas, which has a colour but
 * no alpha, is filled with regions or letters, and goes through WriteInstrument into a .txb file.
 * Cells are painted singly, and their numbers decide where WriteCells puts them in the shared
 * picture. The panes are laid out in the pixels of the board's wells, so the two must change
 * together.
 */
#include "content/make/cabin_board.h"
#include "content/make/lettering.h"
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <cmath>
#include <utility>

// What the hologram cockpits' instruments show. Where nothing is, they are black: their light is added.

namespace {

constexpr Colour cyan{0.62f, 0.97f, 1, 1}, quiet{0.20f, 0.62f, 0.70f, 0.9f}, amber{1, 0.72f, 0.25f, 1},
    red{1, 0.25f, 0.15f, 1}, green{0.35f, 1, 0.55f, 1};

// Replaces the alpha rather than scaling it: Faint(quiet, 0.4f) has 0.4, whatever quiet's own 0.9.
Colour Faint(const Colour& colour, float part) { return {colour.r, colour.g, colour.b, part}; }

// Of one colour that can't be seen, so that edges have no dark seam.
Canvas Unlit(int width, int height, const Colour& colour) {
    Canvas canvas(width, height);
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            canvas.At(x, y) = Faint(colour, 0);
    return canvas;
}

void WriteInstrument(const Path& folder, const std::string& name, const Canvas& canvas) {
    WriteBytes(folder / (name + ".txb"), TxbFile(canvas.TgaFile()));
}

// ---- Digits and gauges: pictures of 8 by 8 cells

constexpr int cellSize = 64;

void WriteCells(const Path& folder, const std::string& name,
                const std::vector<std::pair<int, Canvas>>& cells) {
    // Numbers run along the rows, eight to a row: 27 goes to column 3 of row 3, at pixel 192, 192.
    // They must stay within 0 to 63. A number without a cell stays unlit, and of two equal ones
    // the later wins.
    Canvas all = Unlit(8 * cellSize, 8 * cellSize, cyan);
    for (const auto& [number, cell] : cells)
        for (int y = 0; y < cellSize; ++y)
            for (int x = 0; x < cellSize; ++x)
                all.At(number % 8 * cellSize + x, number / 8 * cellSize + y) = cell.At(x, y);
    WriteInstrument(folder, name, all);
}

// Of seven bars. It is shown narrower than it is high.
Canvas PaintDigit(int digit) {
    constexpr float left = 12, right = 52, top = 8, middle = 32, bottom = 56;
    // Numbered clockwise from the top, with 6 for the bar in the middle. The upright ones are
    // drawn 11 wide against 7, since narrowing the cell thins them.
    const Region bars[] = {
        LineRegion(left, top, right, top, 7),         LineRegion(right, top, right, middle, 11),
        LineRegion(right, middle, right, bottom, 11), LineRegion(left, bottom, right, bottom, 7),
        LineRegion(left, middle, left, bottom, 11),   LineRegion(left, top, left, middle, 11),
        LineRegion(left, middle, right, middle, 7)};
    // The bars of each digit: 2 is "01346", so top, right upper, bottom, left lower and middle.
    // `digit` indexes this unchecked and must be 0 to 9.
    constexpr const char* lit[] = {"012345", "12",     "01346", "01236",   "1256",
                                   "02356",  "023456", "012",   "0123456", "012356"};
    Canvas cell = Unlit(cellSize, cellSize, cyan);
    for (const char* bar = lit[digit]; *bar; ++bar)
        cell.Fill(bars[*bar - '0'], cyan);
    return cell;
}

// So many of its bars are lit, the last ones in another colour.
Canvas PaintGauge(int lit, int count, const Colour& colour, const Colour& low, int lowest) {
    Canvas cell = Unlit(cellSize, cellSize, cyan);
    // Ten bars get 6 pixels each and twenty get 3, of which 0.72 is bar and the rest gap. `count`
    // must be above zero.
    const float step = static_cast<float>(cellSize - 4) / static_cast<float>(count);
    for (int i = 0; i < count; ++i) {
        const float x = 2 + step * static_cast<float>(i);
        // Lit bars change colour together: with `lowest` at 2, two bars are both in `low`, while
        // three are in `colour`.
        const Colour& own = lit <= lowest ? low : colour;
        cell.Fill(BoxRegion(x, 16, x + step * 0.72f, 48), i < lit ? own : Faint(quiet, 0.25f));
    }
    return cell;
}

void PaintCells(const std::string& font, const Path& folder) {
    std::vector<std::pair<int, Canvas>> digits, thrust, level;
    // The order gives the cell numbers, from 0 for E to 7 for km; a sign put in between would
    // shift those after it.
    constexpr std::pair<const char*, int> signs[] = {{"E", 48},   {"N", 48},    {"S", 48}, {"W", 48},
                                                     {"m/s", 32}, {"km/s", 25}, {"m", 32}, {"km", 32}};
    for (const auto& [text, pixels] : signs) {
        Canvas cell = Unlit(cellSize, cellSize, cyan);
        Lettering(font, pixels).Write(cell, 4, 46, text, cyan);
        digits.emplace_back(static_cast<int>(digits.size()), cell);
    }
    for (int i = 0; i < 10; ++i) {
        digits.emplace_back(24 + i, PaintDigit(i)); // from the fourth row on
        // Counted downwards: cell 0 has ten bars lit and cell 9 has one. Cells 8 and 9 are the red
        // ones.
        level.emplace_back(i, PaintGauge(10 - i, 10, green, red, 2));
    }
    // Counted upwards, unlike the level: the cell's number is the number of lit bars, 0 to 20,
    // which makes 21 cells.
    for (int i = 0; i <= 20; ++i)
        thrust.emplace_back(i, PaintGauge(i, 20, cyan, cyan, 0));
    WriteCells(folder, "cabin_digits", digits);
    WriteCells(folder, "cabin_level", level);
    WriteCells(folder, "cabin_thrust", thrust);
}

// ---- The rest

// What stands beside the digits, and beside the gauges.
void PaintPanes(const std::string& font, const Path& folder) {
    // The flight and gauge wells are both 278 by 238 board pixels. Three panes of this size stand
    // side by side: flight, gauges, weapons.
    constexpr int width = 556, height = 476; // twice as fine as the board
    Canvas panes = Unlit(3 * width, height, quiet);
    const Lettering letters(font, 30), small(font, 26);
    for (const float left : {0.0f, float(width), 2.0f * width})
        panes.Fill(Edge(BoxRegion(left + 6, 6, left + width - 6, height - 6, 24), 3), Faint(quiet, 0.55f));
    // Takes board pixels and gives pixels of the first pane: x = 72 lands at 2 * (72 - 62) = 20.
    const auto write = [&](const Lettering& with, float x, float y, const char* text) {
        with.Write(panes, 2 * (x - flightWell.left), 2 * (y - flightWell.top), text, quiet, 1);
    };
    write(letters, 72, 68, "SPEED");
    write(letters, 72, 122, "HEIGHT");
    write(letters, 72, 175, "LAT");
    write(letters, 72, 221, "LONG");
    // These rows belong to LAT and LONG, 6 board pixels above the labels' own y, and have to move
    // with them. For 169 the marks begin at 2 * (169 - 14 - 24) = 262.
    for (const float row : {169.0f, 215.0f}) {
        const float top = 2 * (row - 14 - flightWell.top);
        panes.Fill(Edge(CircleRegion(2 * (193 - flightWell.left), top + 4, 5), 2.5f), quiet); // degrees
        for (const float x : {238.0f, 282.0f, 286.0f})                                        // ' and ''
            panes.Fill(LineRegion(2 * (x - flightWell.left), top, 2 * (x - flightWell.left), top + 10, 3),
                       quiet);
    }
    Lettering(font, 44).Write(panes, 2 * width + 34, 70, "WEAPONS", quiet, 2);
    // Six names, 37 board pixels apart: the last stands at 53 + 5 * 37 = 238, above the well's
    // bottom at 262.
    float y = 53;
    for (const char* const name : {"PLANET", "ORBIT", "ENERGY", "FUEL", "HULL", "AIR"}) {
        small.Write(panes, width + 26, 2 * (y - gaugeWell.top), name, quiet, 1);
        y += 37;
    }
    WriteInstrument(folder, "cabin_panes", panes);
}

// Danger, heat (lit, dim), the landing gear (lit, dim), the engines (lit, dim).
void PaintLamps(const Path& folder) {
    Canvas lamps = Unlit(512, 64, quiet);
    const auto paint = [&](int number, const Colour& colour, const std::vector<Region>& sign) {
        const auto x = static_cast<float>(64 * number);
        lamps.Fill(Edge(BoxRegion(x + 5, 5, x + 59, 59, 8), 4), colour);
        lamps.Fill(BoxRegion(x + 7, 7, x + 57, 57, 8), Faint(colour, colour.a * 0.22f));
        for (const Region& part : sign)
            lamps.Fill([&part, x](float u, float v) { return part(u - x, v); }, colour);
    };
    // Signs are laid out in a cell of their own, from 0 to 64. `paint` moves each point back by
    // the lamp's x before it asks the region, so one sign serves both the lit and the dim lamp.
    const std::vector<Region> danger{LineRegion(32, 15, 32, 36, 8), CircleRegion(32, 48, 5)},
        heat{LineRegion(32, 15, 32, 40, 8), CircleRegion(32, 45, 9), LineRegion(42, 18, 48, 18, 3),
             LineRegion(42, 27, 48, 27, 3)},
        gear{LineRegion(20, 15, 44, 15, 5), LineRegion(32, 15, 32, 38, 5), Edge(CircleRegion(32, 44, 10), 5)},
        engines{PolygonRegion({{22, 13}, {42, 13}, {47, 28}, {17, 28}}), LineRegion(24, 34, 24, 44, 5),
                LineRegion(32, 34, 32, 52, 5), LineRegion(40, 34, 40, 44, 5)};
    paint(0, red, danger);
    paint(2, amber, heat);
    paint(3, Faint(quiet, 0.4f), heat);
    paint(4, green, gear);
    paint(5, Faint(quiet, 0.4f), gear);
    paint(6, cyan, engines);
    paint(7, Faint(quiet, 0.4f), engines);
    WriteInstrument(folder, "cabin_lamps", lamps);
}

// The ship from behind, and from its side.
void PaintDials(const Path& folder) {
    // Two squares of 128: the view from behind is centred at 64, and the side view lies in the
    // right half with its fin at the left end.
    Canvas dials = Unlit(256, 128, cyan);
    dials.Fill(LineRegion(14, 64, 114, 64, 5), cyan); // wings
    dials.Fill(CircleRegion(64, 62, 13), cyan);
    dials.Fill(LineRegion(64, 62, 64, 34, 6), cyan); // and the fin
    dials.Fill(PolygonRegion({{142, 60}, {162, 52}, {216, 56}, {242, 66}, {216, 72}, {146, 72}}), cyan);
    dials.Fill(PolygonRegion({{144, 58}, {140, 34}, {152, 34}, {170, 54}}), cyan);
    WriteInstrument(folder, "cabin_dials", dials);
}

// A hologram stands over it.
void PaintPad(const Path& folder) {
    constexpr float middle = 128;
    Canvas pad = Unlit(256, 256, quiet);
    for (const float radius : {124.0f, 92.0f})
        pad.Fill(Edge(CircleRegion(middle, middle, radius), 3), Faint(quiet, radius > 100 ? 0.9f : 0.4f));
    for (int i = 0; i < 36; ++i) {
        // Steps of 10 degrees, in radians. The marks at 0, 90, 180 and 270 start at 104 instead of
        // 114, so they are longer.
        const float angle = static_cast<float>(i) * 0.17453293f, inner = i % 9 == 0 ? 104.0f : 114.0f;
        pad.Fill(LineRegion(middle + inner * std::cos(angle), middle + inner * std::sin(angle),
                            middle + 121 * std::cos(angle), middle + 121 * std::sin(angle), 2.5f),
                 Faint(quiet, 0.7f));
    }
    WriteInstrument(folder, "cabin_pad", pad);
}

} // namespace

void MakeCabinInstruments(const Path& content, const Path& game) {
    const Path folder = game / "Models" / "Textures";
    const std::string font = FindFontFile(content, "Fonts/Infrastructure.fnt");
    PaintCells(font, folder);
    PaintPanes(font, folder);
    PaintLamps(folder);
    PaintDials(folder);
    PaintPad(folder);
}
