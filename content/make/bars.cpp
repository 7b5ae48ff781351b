/*
 * Builds two bars, a saloon and a bottle, out of turned profiles, rings and boxes. Signs are made
 * of strokes that become thin boxes, one part for each letter, so that the letters can move
 * separately under the node "neon". Both bars have a jetty, and simpler shapes beside the visible
 * ones serve for touching.
 */
#include "content/make/models.h"

#include <cmath>

using namespace surfaces;

// Bars in space. Ships come in from ahead, so that is where their signs look; the game moves the letters in
// the node "neon".

namespace {

constexpr float tile = 60, fineTile = 25;

struct Stroke {
    float x, y, toX, toY; // of a letter that is 1 wide and 2 high
};

// Knows only the letters of the signs below. Any other character comes out as an R, so a new text
// may need new cases.
std::vector<Stroke> StrokesOf(char letter) {
    const Stroke left{0, 0, 0, 2}, right{1, 0, 1, 2}, top{0, 2, 1, 2}, bottom{0, 0, 1, 0}, middle{0, 1, 1, 1},
        upperRight{1, 1, 1, 2};
    switch (letter) {
    case 'A':
        return {left, right, top, middle};
    case 'B':
        return {left, {0, 2, 0.8f, 2}, {0.8f, 2, 0.8f, 1}, middle, {1, 1, 1, 0}, bottom};
    case 'E':
        return {left, top, middle, bottom};
    case 'N':
        return {left, right, {0, 2, 1, 0}};
    case 'O':
        return {left, right, top, bottom};
    case 'P':
        return {left, top, middle, upperRight};
    default: // R
        return {left, top, middle, upperRight, {0.4f, 1, 1, 0}};
    }
}

// The box is longer than the stroke by its own thickness, so strokes that meet overlap and fill
// the corner. The left stroke of a letter at size 30 and thickness 4.8 becomes 64.8 long, is
// turned by 90 degrees and has its middle at (0, 30).
Shape Tube(const Stroke& stroke, float size, float thick) {
    const float x = (stroke.toX - stroke.x) * size, y = (stroke.toY - stroke.y) * size;
    return Box(std::hypot(x, y) + thick, thick, thick, 10, thick * 0.25f)
        .Turned('z', std::atan2(y, x) * 57.29578)
        .Moved((stroke.x + stroke.toX) * size / 2, (stroke.y + stroke.toY) * size / 2, 0);
}

// Whoever reads it comes from ahead, where right is left.
std::vector<ModelPart> Sign(const std::string& text, const Surface& light, float size, const N5mVector& at) {
    std::vector<ModelPart> letters;
    // A letter is one size wide with half a size between letters, and the last gap is taken off.
    // "BAR" at 30 has a step of 45 and a width of 120, so its letters start at -60, -15 and 30.
    const float step = 1.5f * size, width = step * static_cast<float>(text.size()) - 0.5f * size;
    for (std::size_t i = 0; i < text.size(); ++i) {
        Shape shape;
        for (const Stroke& stroke : StrokesOf(text[i]))
            shape.Add(Tube(stroke, size, size * 0.16f));
        // Mirrored while the word is still centred on zero, so it stays in place; after the move
        // to at, the position would be mirrored too.
        const Shape placed =
            shape.Moved(step * static_cast<float>(i) - width / 2, 0, 0).Mirrored().Moved(at.x, at.y, at.z);
        // The numbers begin at b0 in each sign.
        letters.push_back({"b" + std::to_string(i), {{light, placed}}, {}, {}, {}});
    }
    return letters;
}

// Five bars run from the centre to 0.9 of the radius, inside a ring.
Shape Star(float radius, float thick) {
    Shape star = Ring(radius, thick, thick, 32, 10);
    return star.Add(RoundIt(Box(radius * 0.9f, thick, thick, 10).Moved(radius * 0.45f, 0, 0), 5, 90));
}

// A ring in which ships stand, with lamps round it.
ModelPart Jetty(float y, float z) {
    // The box for touching is 94 wide because the arms reach 42 + 5 to either side.
    const Shape floor = Box(60, 4, 90, fineTile).Moved(0, y - 22, z);
    Shape arms, lights;
    for (const float side : {-1.0f, 1.0f}) {
        arms.Add(Box(10, 12, 130, fineTile, 3).Moved(side * 42, y - 14, z - 10));
        lights.Add(Box(2, 3, 100, 10).Moved(side * 36, y - 10, z));
    }
    return {"jetty",
            {{steel, floor}, {machinery, arms}, {lamps, lights}},
            {},
            Box(94, 16, 130, tile).Moved(0, y - 20, z),
            {}};
}

} // namespace

ModelPart Saloon() {
    const Shape house = Lathe({{-70, 40}, {-60, 74}, {40, 80}, {52, 66}, {60, 30}}, 24, tile);
    Shape trim = Ring(80, 8, 14, 48, fineTile);
    trim.Add(RoundIt(Box(20, 10, 60, fineTile, 3).Moved(78, 0, -20), 8, 22.5));
    trim.Add(Box(8, 60, 8, fineTile).Moved(-50, 90, 10)).Add(Box(8, 60, 8, fineTile).Moved(50, 90, 10));
    trim.Add(Box(150, 6, 6, fineTile).Moved(0, 112, 10));
    std::vector<ModelPart> letters = Sign("BAR", redNeon, 30, {0, 120, 14});
    // The star joins the letters, so it hangs under "neon" too. Its shape is moved to the same
    // point that At names; change both together.
    letters.push_back({"best", {{yellowNeon, Star(22, 4).Moved(0, 0, 66)}}, {}, {}, At(0, 0, 66)});
    return {
        "Saloon",
        {},
        {{"house", {{inhabited, house}, {machinery, trim}}, {}, Lathe({{-70, 60}, {60, 80}}, 10, tile), {}},
         Jetty(-60, 120),
         {"neon", {}, letters, {}, {}}},
        {},
        {}};
}

ModelPart Bottle() {
    // Lathe and Ring are built round Z, and this turn brings Z to Y, so the first numbers of the
    // profiles become heights. Pieces are moved only after it, which is why the label and the neck
    // shift along Y.
    const auto upright = [](const Shape& shape) { return shape.Turned('x', -90); };
    const Shape body =
        upright(Lathe({{-120, 40}, {-116, 54}, {30, 54}, {70, 30}, {90, 19}, {140, 18}}, 24, tile));
    const Shape label = upright(Ring(54, 4, 74, 48, tile)).Moved(0, -50, 0),
                cork = upright(Lathe({{138, 15}, {160, 17}}, 16, fineTile)),
                neck = upright(Ring(20, 5, 9, 32, fineTile)).Moved(0, 128, 0);
    std::vector<ModelPart> letters = Sign("OPEN", lamps, 15, {0, -66, 60});
    letters.push_back({"welcome", {{yellowNeon, Star(26, 4).Moved(0, 190, 0)}}, {}, {}, At(0, 190, 0)});
    return {"Bottle",
            {},
            {{"glass",
              {{teal, body}, {inhabited, label}, {sand, cork}, {machinery, neck}},
              {},
              upright(Lathe({{-120, 56}, {30, 56}, {90, 22}, {160, 20}}, 10, tile)),
              {}},
             Jetty(-120, 90),
             {"neon", {}, letters, {}, {}}},
            {},
            {}};
}
