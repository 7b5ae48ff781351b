/*
 * Paints the pictures of the main menu and writes them as .tga files into one folder.
 * MakeMenuPictures drives a Painter, which holds the folder and the font; its drawing methods work
 * on canvases of their own and hand them to Write, so they do not depend on each other's order.
 * Shapes are Regions, functions of a point that are negative inside, and a Paint gives the colour
 * at a point. The file names and state endings are a contract with the menu layouts, which look
 * pictures up by name and read sizes from some of them.
 */
#include "content/make/menu_pictures.h"

#include "content/make/lettering.h"

#include <algorithm>
#include <cmath>
#include <map>
#include <sstream>

// The menu's look: dark glass with thin cyan edges, and amber for what the player is about to do.

namespace {

constexpr Colour Glass = {0.016f, 0.042f, 0.075f, 0.8f}, Deep = {0.008f, 0.022f, 0.042f, 0.88f},
                 Cyan = {0.21f, 0.84f, 0.9f}, Blue = {0.16f, 0.42f, 0.68f}, Pale = {0.84f, 1, 1},
                 Amber = {1, 0.66f, 0.26f}, Grey = {0.3f, 0.36f, 0.43f};

// Scales the alpha that the colour already has instead of setting it: Faded(Glass, 0.5f) has 0.8 *
// 0.5 = 0.4.
Colour Faded(Colour colour, float alpha) {
    colour.a *= alpha;
    return colour;
}

// How a control looks in each of its states, by the ending of its picture's name.
struct State {
    const char* ending;
    Colour line, fill;
    float glow; // 0 to 1
    bool on;    // a switch
};
// The layouts ask for these five endings by name, so none may go. Arrows takes the first three by
// position, so their order must stay, too.
constexpr State buttonStates[] = {
    {"out", Blue, {0.05f, 0.13f, 0.22f, 0.72f}, 0, false},
    {"ovr", Amber, {0.10f, 0.22f, 0.33f, 0.85f}, 0.5f, false},
    {"dwn", Amber, {0.30f, 0.22f, 0.12f, 0.9f}, 1, false},
    {"prs", Grey, {0.05f, 0.07f, 0.10f, 0.55f}, 0, false},
    {"hid", Grey, {0.05f, 0.07f, 0.10f, 0.55f}, 0, false},
};
// For a switch, dwn and prs are the states in which it is on, and ovr and prs share the amber
// line.
constexpr State switchStates[] = {
    {"out", Blue, {0.03f, 0.08f, 0.14f, 0.85f}, 0, false},
    {"ovr", Amber, {0.08f, 0.17f, 0.26f, 0.9f}, 0.4f, false},
    {"dwn", Cyan, {0.04f, 0.13f, 0.19f, 0.9f}, 0.2f, true},
    {"prs", Amber, {0.08f, 0.20f, 0.28f, 0.95f}, 0.5f, true},
    {"hid", Grey, {0.04f, 0.05f, 0.07f, 0.6f}, 0, false},
};

class Painter {
public:
    Painter(const Path& content, const Path& game)
        : folder(game / "Resources" / "MainMenu")
        , fontFile(FindFontFile(content, "Fonts/MainMenu.fnt")) {}

    void Write(const std::string& name, const Canvas& canvas) {
        WriteBytes(folder / (name + ".tga"), canvas.TgaFile());
    }

    // ---- Panels

    void Panels() {
        Canvas panel(860, 630);
        const Region glass = BoxRegion(0, 0, 860, 630);
        panel.Fill(glass, Gradient(0, Glass, 630, Deep));
        panel.Fill(glass, Gradient(0, Faded(Cyan, 0.10f), 90, Faded(Cyan, 0)));
        panel.Fill(Edge(glass, 1.4f), Faded(Cyan, 0.85f));
        panel.Fill(LineRegion(20, 74, 840, 74, 1),
                   GradientAcross(20, Faded(Cyan, 0.6f), 840, Faded(Cyan, 0)));
        Write("panel", panel);

        Canvas box(420, 220); // for questions
        const Region edge = BoxRegion(0, 0, 420, 220);
        box.Fill(edge, Gradient(0, {0.03f, 0.07f, 0.12f, 0.97f}, 220, {0.012f, 0.03f, 0.055f, 0.97f}));
        box.Fill(BoxRegion(0, 0, 420, 4), Amber);
        Write("question", box);

        Canvas row(512, 32);
        row.Fill(BoxRegion(0, 0, 512, 32),
                 GradientAcross(0, {0.12f, 0.34f, 0.5f, 0.34f}, 512, {0.06f, 0.2f, 0.32f, 0.12f}));
        row.Fill(BoxRegion(0, 0, 3, 32), Faded(Cyan, 0.8f));
        Write("row", row);

        Canvas frame(64, 64);
        // The box reaches a pixel beyond the canvas on each side, so no border of the shape falls
        // inside the picture.
        frame.Fill(BoxRegion(-1, -1, 65, 65),
                   Gradient(0, {0.016f, 0.05f, 0.085f, 0.88f}, 64, {0.008f, 0.024f, 0.045f, 0.9f}));
        Write("frame", frame);
        Canvas list(64, 64);
        list.Fill(BoxRegion(-1, -1, 65, 65), Colour{0.01f, 0.03f, 0.05f, 0.55f});
        Write("list", list);

        Canvas edit(256, 32);
        edit.Fill(BoxRegion(0, 0, 256, 32), Colour{0.01f, 0.03f, 0.05f, 0.85f});
        edit.Fill(BoxRegion(0, 30, 256, 32), Faded(Cyan, 0.85f));
        Write("edit", edit);
    }

    void Title(const std::string& name, const std::string& text) {
        Canvas title(400, 46);
        title.Fill(BoxRegion(0, 8, 4, 38), Amber);
        Lettering(fontFile, 30).Write(title, 18, 33, text, Pale, 2);
        Write("title_" + name, title);
    }

    void Name() {
        Canvas name(560, 190);
        const Lettering large(fontFile, 76), small(fontFile, 17);
        Canvas light(560, 190);
        // The glow needs a canvas of its own, as Blur changes a whole one. Place, size and spacing
        // must be the same as for the sharp word below, or the light would not lie behind its
        // letters. It is blended in first, to stay beneath them.
        large.Write(light, 36, 118, "SKYRNFALL", Cyan, 5);
        Blur(light, 9);
        for (int y = 0; y < name.height; ++y)
            for (int x = 0; x < name.width; ++x)
                name.Blend(x, y, Faded(light.At(x, y), 0.55f));
        large.Write(name, 36, 118, "SKYRNFALL", Pale, 5);
        small.Write(name, 39, 52, "THE", Amber, 9);
        name.Fill(LineRegion(38, 146, 500, 146, 1.6f), GradientAcross(38, Amber, 500, Faded(Amber, 0)));
        small.Write(name, 39, 174, "THE LONG WAY HOME", {0.55f, 0.78f, 0.92f}, 7);
        Write("name", name);
    }

    // ---- Controls

    void Buttons(const std::string& name, int width, int height, bool pointed) {
        const auto w = static_cast<float>(width), h = static_cast<float>(height);
        for (const State& state : buttonStates) {
            Canvas button(width, height);
            // The pointed plate narrows over 0.55 of its height: at 300 by 44 the shoulders lie at
            // 300 - 24.2 = 275.8 and the tip at 299, 22.
            const Region plate =
                pointed
                    ? PolygonRegion(
                          {{1, 1}, {w - h * 0.55f, 1}, {w - 1, h / 2}, {w - h * 0.55f, h - 1}, {1, h - 1}})
                    : BoxRegion(1, 1, w - 1, h - 1, 7);
            const Paint fill = pointed ? GradientAcross(0, state.fill, w, Faded(state.fill, 0.45f))
                                       : Gradient(0, state.fill, h, Mix(state.fill, Deep, 0.55f));
            button.Fill(plate, fill);
            // A shine in the line's colour that grows with glow: its strength is 0.05 at 0, 0.16
            // at 0.5 and 0.27 at 1.
            button.Fill(plate, Gradient(h * 0.1f, Faded(state.line, 0.05f + 0.22f * state.glow), h,
                                        Faded(state.line, 0)));
            button.Fill(Edge(plate, 1.3f), Faded(state.line, state.glow > 0 ? 0.95f : 0.7f));
            // The larger of two distances is the overlap of two regions, here the plate and all
            // that lies left of 5. So the bright strip keeps the plate's round corners.
            button.Fill([&](float x, float y) { return std::max(plate(x, y), x - 5); },
                        Faded(state.line, state.glow > 0 ? 1 : 0.8f));
            if (pointed)
                button.Fill(
                    PolygonRegion(
                        {{w - h * 0.75f, h * 0.32f}, {w - h * 0.48f, h / 2}, {w - h * 0.75f, h * 0.68f}}),
                    Faded(state.line, state.glow > 0 ? 1 : 0.55f));
            Write(name + "_" + state.ending, button);
        }
    }

    void Switches() {
        for (const State& state : switchStates) {
            Canvas box(26, 26);
            const Region square = BoxRegion(2, 2, 24, 24, 4);
            box.Fill(square, state.fill);
            box.Fill(Edge(square, 1.6f), state.line);
            if (state.on) {
                // The smaller of two distances joins regions, here the two strokes of the tick.
                const Region tick = [](float x, float y) {
                    return std::min(LineRegion(7, 13.5f, 11.5f, 18, 2.8f)(x, y),
                                    LineRegion(11.5f, 18, 19.5f, 8, 2.8f)(x, y));
                };
                box.Glow(tick, Faded(Cyan, 0.35f), 2);
                box.Fill(tick, Pale);
            }
            Write(std::string("check_") + state.ending, box);

            Canvas radio(130, 30);
            const Region plate = BoxRegion(1, 1, 129, 29, 6);
            // A radio button that is on gets no mark, so this fill has to show it.
            radio.Fill(plate, state.on ? Colour{0.08f, 0.32f, 0.42f, 0.92f} : state.fill);
            radio.Fill(Edge(plate, 1.3f), state.line);
            Write(std::string("radio_") + state.ending, radio);
        }
    }

    // Up, down, left, right, thumb, track: what lists, sliders and selectors are made of.
    void Arrows() {
        // The six columns of 32 pixels must keep the order that ArrowPart in the menu layouts
        // counts on. Lists, sliders and selectors ask for these three states only.
        for (const State& state : {buttonStates[0], buttonStates[1], buttonStates[2]}) {
            constexpr float size = 32;
            Canvas arrows(6 * 32, 32);
            for (int i = 0; i < 5; ++i) {
                const float left = size * static_cast<float>(i), x = left + size / 2, y = size / 2;
                const Region plate = BoxRegion(left + 1, 1, left + size - 1, size - 1);
                arrows.Fill(plate, i == 4 ? Faded(state.line, 0.4f) : state.fill);
                arrows.Fill(Edge(plate, 1.5f), Faded(state.line, 0.9f));
                constexpr float turns[4][2] = {{0, -1}, {0, 1}, {-1, 0}, {1, 0}};
                // The thumb has no arrow, and turns has four rows, so this must come before
                // turns[i] is read.
                if (i == 4)
                    continue;
                const float dx = turns[i][0] * 5, dy = turns[i][1] * 5;
                // The direction leads to the tip, and with its parts swapped it gives the sides.
                // For up, dx is 0 and dy is -5: round the middle 16, 16 the tip lies at 16, 10 and
                // the base runs from 9, 21 to 23, 21.
                arrows.Fill(PolygonRegion({{x + dx * 1.2f, y + dy * 1.2f},
                                           {x - dx + dy * 1.4f, y - dy + dx * 1.4f},
                                           {x - dx - dy * 1.4f, y - dy - dx * 1.4f}}),
                            state.glow > 0 ? Amber : Cyan);
            }
            arrows.Fill(BoxRegion(5 * size, 0, 6 * size, size), Colour{0.016f, 0.045f, 0.075f});
            Write(std::string("arrows_") + state.ending, arrows);
        }
        Canvas track(64, 16), level(256, 16);
        track.Fill(BoxRegion(-1, -1, 65, 17), Colour{0.02f, 0.06f, 0.1f, 0.35f});
        level.Fill(BoxRegion(-1, -1, 257, 17), GradientAcross(0, Faded(Blue, 0.8f), 256, Faded(Cyan, 0.95f)));
        Write("track", track);
        Write("level", level);
    }

    void Pointer() {
        Canvas pointer(32, 32);
        const Region arrow = PolygonRegion({{1, 1}, {1, 23}, {7, 17.5f}, {15.5f, 16.5f}});
        pointer.Glow(arrow, {0, 0, 0, 0.5f}, 1.6f);
        pointer.Fill(arrow, Gradient(0, Pale, 26, Cyan));
        pointer.Fill(Edge(arrow, 1.1f), {0.01f, 0.1f, 0.16f});
        Write("cursor", pointer);
    }

    // ---- What moves. The waves are seen once and leave: they are black at their ends.

    void Movers() {
        Canvas rail(8, 384), railWave(8, 256);
        rail.Fill(BoxRegion(3, 0, 5, 384), [](float, float y) {
            // 0 at both ends and 1 in the middle. Times 2.5 and capped at 1, it keeps the rail at
            // full strength from 76.8 to 307.2 and fades it only beyond.
            const float middle = 1 - std::abs(y / 192 - 1);
            return Faded(Blue, std::min(middle * 2.5f, 1.0f) * 0.8f);
        });
        for (int y = 16; y < 384; y += 16)
            rail.Fill(
                BoxRegion(y % 64 == 0 ? 0.0f : 2.0f, static_cast<float>(y), 6, static_cast<float>(y) + 1),
                Faded(Cyan, 0.5f));
        railWave.Fill(BoxRegion(-1, -1, 9, 257), [](float, float y) {
            // A bell round row 128. At the ends away is nearly 5, and exp(-24) leaves next to
            // nothing; a much larger divisor would leave light there.
            const float away = (y - 128) / 26;
            return Faded(Pale, std::exp(-away * away));
        });
        Write("rail", rail);
        Write("rail_wave", railWave);

        Canvas wave(4, 256);
        wave.Fill(BoxRegion(-1, -1, 5, 257), [](float, float y) {
            const float away = (y - 128) / 34;
            return Colour{0.3f, 0.7f, 1, 0.075f * std::exp(-away * away)};
        });
        Write("wave", wave);

        // A signal that runs on for ever.
        Canvas signal(48, 128);
        for (int y = 0; y < 128; y += 4) {
            // One full turn over the 128 rows, of which the waves take whole multiples, so the
            // lower end joins on to the upper one. half stays between 5 and 5 + 9 + 4 = 18, within
            // the 24 that there are on each side.
            const float phase = static_cast<float>(y) / 128 * 6.2832f;
            const float half = 5 + 9 * std::abs(std::sin(phase * 2) * std::cos(phase * 3 + 1)) +
                               4 * std::abs(std::sin(phase * 5));
            signal.Fill(BoxRegion(24 - half, static_cast<float>(y), 24 + half, static_cast<float>(y) + 2),
                        Faded(Cyan, 0.32f));
        }
        Write("signal", signal);
    }

    // The ship's log, line by line, without an end.
    void Log(const std::string& name, const std::vector<std::string>& log) {
        constexpr int lineHeight = 16;
        // The height is a whole number of lines, so when the picture repeats, the first line
        // follows the last at the usual distance. Line i has its base line at 16 * i + 12, which
        // leaves 4 rows beneath it.
        Canvas canvas(256, lineHeight * static_cast<int>(log.size()));
        const Lettering letters(fontFile, 11);
        for (std::size_t i = 0; i < log.size(); ++i)
            letters.Write(canvas, 2, static_cast<float>(lineHeight) * static_cast<float>(i) + 12, log[i],
                          Faded(Cyan, 0.34f), 1);
        Write(name, canvas);
    }

private:
    // Three boxes make a good bell.
    static void Blur(Canvas& canvas, int radius) {
        // Passes go across and down in turn, so six of them make three boxes each way.
        for (int pass = 0; pass < 6; ++pass) {
            // Each pass reads from a copy, as pixels that are already blurred would otherwise run
            // into the sums of their neighbours.
            const Canvas source = canvas;
            const bool across = pass % 2 == 0;
            for (int y = 0; y < canvas.height; ++y)
                for (int x = 0; x < canvas.width; ++x) {
                    float alpha = 0;
                    for (int i = -radius; i <= radius; ++i) {
                        const int column = across ? x + i : x, row = across ? y : y + i;
                        if (column >= 0 && row >= 0 && column < canvas.width && row < canvas.height)
                            alpha += const_cast<Canvas&>(source).At(column, row).a;
                    }
                    // The divisor stays the full width, 19 for radius 9, even where the box hangs
                    // over the border, so what lies outside counts as clear. Only alpha is carried
                    // on; the colour becomes Cyan whatever it was.
                    canvas.At(x, y) = Faded(Cyan, alpha / static_cast<float>(2 * radius + 1));
                }
        }
    }

    const Path folder;
    const std::string fontFile;
};

// The texts of the language whose identifiers begin so.
std::map<std::string, std::string> FindTexts(const Path& content, const std::string& beginning) {
    // Lines have the form "identifier = text". For the beginning "menu_title_", the line
    // "menu_title_options = Options" gives the text Options under options. The first " = "
    // divides, so a text may hold more of them. Other lines are passed over, and of equal
    // identifiers the last one stays.
    std::map<std::string, std::string> texts;
    std::istringstream lines(ReadText(content / "text" / "english" / "menu.txt"));
    for (std::string line; std::getline(lines, line);)
        if (const std::size_t equals = line.find(" = "); line.starts_with(beginning) && equals != line.npos)
            texts[line.substr(beginning.size(), equals - beginning.size())] = line.substr(equals + 3);
    return texts;
}

} // namespace

void MakeMenuPictures(const Path& content, const Path& game) {
    Painter painter(content, game);
    painter.Write("sky", PaintMenuSky());
    painter.Panels();
    painter.Name();
    for (const auto& [page, title] : FindTexts(content, "menu_title_"))
        painter.Title(page, title);
    painter.Buttons("button", 200, 38, false);
    painter.Buttons("main", 300, 44, true);
    painter.Buttons("button_small", 160, 32, false); // for small screens
    painter.Buttons("main_small", 240, 36, true);
    painter.Buttons("cell", 210, 54, false); // of the list of keys
    painter.Switches();
    painter.Arrows();
    painter.Pointer();
    painter.Movers();

    std::vector<std::vector<std::string>> logs(1); // divided by empty lines
    std::istringstream lines(ReadText(content / "text" / "menu_log.txt"));
    for (std::string line; std::getline(lines, line);)
        if (line.empty())
            logs.emplace_back();
        else
            logs.back().push_back(line);
    // Pictures are numbered by the order of the groups, so a group put in between renames all that
    // follow it.
    for (std::size_t i = 0; i < logs.size(); ++i)
        painter.Log("log" + std::to_string(i), logs[i]);
}
