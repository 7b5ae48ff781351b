/*
 * Paints the flat pictures that the menus in flight are built from and writes them as TGA files
 * into Resources/HudMenu. MakeHudMenuPictures makes one Painter for that folder, writes the plain
 * panels itself and then calls the Painter's methods for plates, icons, weapon slots, the pilot
 * and the frame of the sight. A picture is built on its own Canvas from back to front, so the
 * order of the Fill calls decides what covers what. Two tables of states turn one base name into a
 * family of files, such as tab_out.tga and tab_ovr.tga.
 */
#include "content/make/painter.h"
#include "content/make/steps.h"

#include <algorithm>
#include <array>

// The menus in flight: thin glass that leaves the fight behind it in sight, and the same colours as the main
// menu.

namespace {

constexpr Colour Cyan = {0.21f, 0.84f, 0.9f}, Blue = {0.16f, 0.42f, 0.68f}, Pale = {0.84f, 1, 1},
                 Amber = {1, 0.66f, 0.26f}, Grey = {0.3f, 0.36f, 0.43f}, Green = {0.3f, 0.95f, 0.4f},
                 Red = {1, 0.3f, 0.24f}, Yellow = {1, 0.9f, 0.3f};

// Puts the given alpha in place of the old one and does not multiply them: Faded(Faded(Blue,
// 0.8f), 0.35f) has an alpha of 0.35, not 0.28. Plate relies on this for its lower line.
constexpr Colour Faded(const Colour& colour, float alpha) { return {colour.r, colour.g, colour.b, alpha}; }

// One look of a plate. The ending goes into the file name after an underscore, so a changed ending
// renames files; line colours the bar and the lower edge, fill the glass below them.
struct State {
    const char* ending;
    Colour line, fill;
};
// Of a button: at rest, below the mouse, pressed, disabled twice, and one that wants to be seen.
constexpr State buttonStates[] = {
    {"out", Faded(Blue, 0.8f), {0.04f, 0.12f, 0.19f, 0.6f}},
    {"ovr", Amber, {0.12f, 0.24f, 0.34f, 0.85f}},
    {"dwn", Amber, {0.34f, 0.25f, 0.12f, 0.9f}},
    {"prs", Grey, {0.04f, 0.06f, 0.08f, 0.5f}},
    {"hid", Grey, {0.04f, 0.06f, 0.08f, 0.5f}},
    {"lig", Amber, {0.42f, 0.26f, 0.08f, 0.9f}},
};
// Of a switch: off, off below the mouse, on, on below the mouse, disabled.
constexpr State switchStates[] = {
    {"out", Faded(Blue, 0.8f), {0.04f, 0.12f, 0.19f, 0.6f}},
    {"ovr", Amber, {0.12f, 0.24f, 0.34f, 0.85f}},
    {"dwn", Cyan, {0.06f, 0.32f, 0.42f, 0.85f}},
    {"prs", Amber, {0.09f, 0.36f, 0.46f, 0.9f}},
    {"hid", Grey, {0.04f, 0.06f, 0.08f, 0.5f}},
};

// Holds nothing but the target folder, and its methods are const and write files of different
// names, so they may be called in any order.
class Painter {
public:
    explicit Painter(const Path& game)
        : folder(game / "Resources" / "HudMenu") {}

    // Takes the name without its ending; a second call with the same name would aim at the same
    // file.
    void Write(const std::string& name, const Canvas& canvas) const {
        WriteBytes(folder / (name + ".tga"), canvas.TgaFile());
    }

    // Fills the whole plate first and lays the bar and the lower line over it. At 212 by 20 the
    // bar covers x from 0 to 2, and the line covers y from 19 to 20.
    static Canvas Plate(int width, int height, const State& state) {
        Canvas canvas(width, height);
        const auto w = static_cast<float>(width), h = static_cast<float>(height);
        const Region plate = BoxRegion(0, 0, w, h);
        canvas.Fill(plate, state.fill);
        canvas.Fill(BoxRegion(0, 0, 2, h), state.line);
        // Starts at 2, where the bar ends, so that the half transparent line does not tint the
        // foot of the bar.
        canvas.Fill(BoxRegion(2, h - 1, w, h), Faded(state.line, 0.35f));
        return canvas;
    }

    // Count is deduced from the table, so tables of different length fit: buttonStates gives six
    // files for a name, switchStates five.
    template <std::size_t Count>
    void Plates(const std::string& name, int width, int height, const State (&states)[Count]) const {
        for (const State& state : states)
            Write(name + "_" + state.ending, Plate(width, height, state));
    }

    // What the groups of targets have on their buttons.
    void Categories() const {
        // The shapes are laid out for a plate of 32 by 22, whose middle is (16, 11). With another
        // size in the loop below they would sit off the middle.
        const Region ship = PolygonRegion({{16, 3}, {23, 18}, {16, 14.5f}, {9, 18}}),
                     station =
                         [](float x, float y) {
                             // A region gives a distance that falls below zero inside, so the
                             // smaller of two values joins the shapes. Here a bar from 5 to 27
                             // crosses a circle from 8.5 to 23.5 and sticks out by 3.5 on both
                             // sides.
                             return std::min(Edge(CircleRegion(16, 11, 7.5f), 2)(x, y),
                                             LineRegion(5, 11, 27, 11, 2)(x, y));
                         },
                     gate = Edge(CircleRegion(16, 11, 8), 2.5f), other = BoxRegion(11, 6, 21, 16, 4);
        // The place in this list becomes the number in the file name: the green ship is category0,
        // the yellow box category5. A new icon belongs at the end, or the ones after it change
        // their names.
        const struct {
            Region shape;
            Colour colour;
        } icons[] = {{ship, Green},  {ship, Red},  {station, Green},
                     {station, Red}, {gate, Cyan}, {other, Yellow}};
        // Six icons in five states make 30 files, from category0_out.tga to category5_hid.tga.
        for (std::size_t i = 0; i < std::size(icons); ++i)
            for (const State& state : switchStates) {
                // A fresh plate for each state; the icon keeps its colour in all of them, also
                // when disabled.
                Canvas canvas = Plate(32, 22, state);
                canvas.Fill(icons[i].shape, icons[i].colour);
                Write("category" + std::to_string(i) + "_" + state.ending, canvas);
            }
    }

    // Whoever flies: a helmet before the stars.
    void Pilot() const {
        Canvas canvas(130, 160);
        canvas.Fill(BoxRegion(0, 0, 130, 160), Gradient(0, {0.03f, 0.09f, 0.15f}, 160, {0.07f, 0.2f, 0.28f}));
        // These overlap on purpose and are filled in this order. The helmet reaches down to 68 +
        // 42 = 110 and so covers the top of the collar, which begins at 104; no gap shows between
        // them.
        const Region shoulders =
                         PolygonRegion({{8, 160}, {20, 128}, {48, 114}, {82, 114}, {110, 128}, {122, 160}}),
                     collar = BoxRegion(42, 104, 88, 122, 6), helmet = CircleRegion(65, 68, 42),
                     visor = BoxRegion(34, 52, 96, 86, 14),
                     shine = PolygonRegion({{42, 56}, {58, 56}, {48, 82}, {40, 76}});
        canvas.Fill(shoulders, Gradient(114, {0.62f, 0.3f, 0.16f}, 160, {0.3f, 0.14f, 0.09f}));
        canvas.Fill(collar, Colour{0.22f, 0.27f, 0.32f});
        canvas.Fill(helmet, Gradient(26, {0.9f, 0.94f, 0.96f}, 110, {0.42f, 0.48f, 0.54f}));
        canvas.Fill(visor, Gradient(52, {0.05f, 0.13f, 0.2f}, 86, {0.12f, 0.42f, 0.5f}));
        canvas.Fill(shine, Faded(Pale, 0.35f));
        // Comes last, because the shoulders run down to the lower edge at 160 and would cover the
        // frame there.
        canvas.Fill(Edge(BoxRegion(0, 0, 130, 160), 1), Faded(Cyan, 0.7f));
        Write("pilot", canvas);
    }

    // Places for weapons: ready, chosen, empty, broken, none.
    void Slots() const {
        // An alpha of zero is a mark for the loop below: that slot keeps its box and outline but
        // gets no bar.
        const std::pair<const char*, Colour> slots[] = {{"out", Faded(Cyan, 0.55f)},
                                                        {"ovr", Amber},
                                                        {"dwn", Faded(Grey, 0.8f)},
                                                        {"prs", Red},
                                                        {"hid", Faded(Grey, 0.0f)}};
        // The bar leaves 3 pixels free on each side of the 20 by 10 box, so it is 14 by 4 and
        // stays clear of the outline.
        for (const auto& [ending, colour] : slots) {
            Canvas canvas(20, 10);
            const Region box = BoxRegion(0, 0, 20, 10, 2);
            canvas.Fill(box, Colour{0.02f, 0.06f, 0.09f, 0.6f});
            canvas.Fill(Edge(box, 1), Faded(Blue, 0.5f));
            if (colour.a > 0)
                canvas.Fill(BoxRegion(3, 3, 17, 7), colour);
            Write(std::string("slot_") + ending, canvas);
        }
    }

    // What stands round the sight: bars in their grooves, and a corner of a tower's frame.
    void Sight() const {
        constexpr Colour light = {0.35f, 1, 1};
        // The bar is 5 wide and the groove 7, both about x = 4, so one pixel of groove is left on
        // either side of the bar. The two widths must change together.
        Canvas bar(8, 64), groove(8, 64), corner(48, 48);
        bar.Fill(BoxRegion(1.5f, 0, 6.5f, 64), Colour{1, 1, 1});
        groove.Fill(BoxRegion(0.5f, 0, 7.5f, 64), Faded(light, 0.18f));
        groove.Fill(Edge(BoxRegion(0.5f, 0, 7.5f, 64), 1), Faded(light, 0.6f));
        const Region lines = [across = LineRegion(4, 4, 44, 4, 3), down = LineRegion(4, 4, 4, 44, 3)](
                                 float x, float y) { return std::min(across(x, y), down(x, y)); };
        // The glow goes below the lines; filled the other way round it would lie over them.
        corner.Glow(lines, Faded(light, 0.5f), 1.5f);
        corner.Fill(lines, light);
        // The plain bar is left out and keeps its full strength. Scaling after all drawing thins
        // everything alike: the inside of the groove goes from 0.18 to about 0.14.
        for (Canvas* canvas : {&groove, &corner}) // the stars shine through
            for (int y = 0; y < canvas->height; ++y)
                for (int x = 0; x < canvas->width; ++x)
                    canvas->At(x, y).a *= 0.78f;
        Write("sight_bar", bar);
        Write("sight_groove", groove);
        Write("tower_corner", corner);
    }

private:
    const Path folder;
};

} // namespace

void MakeHudMenuPictures(const Path& game) {
    const Painter painter(game);
    Canvas frame(64, 64), window(64, 64), solid(64, 64), level(8, 8), groove(8, 8);
    // These boxes reach one pixel past the canvas on each side, so no border of the shape falls
    // inside the picture and all its pixels get the same colour.
    frame.Fill(BoxRegion(-1, -1, 65, 65), Colour{0.01f, 0.035f, 0.055f, 0.55f});
    window.Fill(BoxRegion(-1, -1, 65, 65), Colour{0.012f, 0.035f, 0.06f, 0.88f});
    solid.Fill(BoxRegion(-1, -1, 65, 65), Colour{0.012f, 0.035f, 0.06f}); // before bright signs
    level.Fill(BoxRegion(-1, -1, 9, 9), Colour{1, 1, 1, 0.9f});
    groove.Fill(BoxRegion(-1, -1, 9, 9), Faded(Pale, 0.12f));
    painter.Write("frame", frame);
    painter.Write("window", window);
    painter.Write("solid", solid);
    painter.Write("level", level);
    painter.Write("groove", groove);
    // The table decides which endings exist: names made with buttonStates also have a "lig"
    // picture, those made with switchStates do not.
    painter.Plates("handle", 212, 20, buttonStates);
    painter.Plates("handle_small", 170, 20, buttonStates);
    painter.Plates("order", 202, 22, switchStates);
    painter.Plates("service", 100, 22, buttonStates);
    painter.Plates("tab", 140, 26, switchStates);
    painter.Categories();
    painter.Slots();
    painter.Pilot();
    painter.Sight();
    Canvas hint(24, 24);
    // Unlike the panels above, this box stays one pixel inside the canvas, so its border is seen
    // whole.
    hint.Fill(BoxRegion(1, 1, 23, 23), Colour{0.02f, 0.07f, 0.11f, 0.95f});
    hint.Fill(Edge(BoxRegion(1, 1, 23, 23), 1.5f), Faded(Cyan, 0.8f));
    painter.Write("hint", hint);
}
