/*
 * Builds the domed town as trees of model parts: closed, open with hinged petals, broken with two
 * petals gone, and a loose piece of the shell. ShellPiece is what all the roofs are made of, and
 * Wall is shared by the three whole domes. The wall ends at the height where the petals begin, as
 * both take it from the radius and the eaves, so these have to change together.
 */
#include "content/make/models.h"

#include <cmath>

using namespace surfaces;

// A town under a dome. Z is up, and the ground is at 0.

namespace {

constexpr float radius = 560, thickness = 44, tile = 110;
constexpr int petals = 8;
constexpr float petalWidth = 360.0f / petals, eaves = 24, top = 84; // degrees

struct Span {
    float from, to; // degrees
};

// A piece of a shell: so far round, so far up.
Shape ShellPiece(float size, const Span& round, const Span& rise) {
    // Angles round start at Y and go towards X. The rise is measured from the ground up to the top
    // of the ball.
    constexpr int across = 6, steps = 8;
    constexpr float degree = 0.0174532925f;
    std::vector<Line> rings;
    for (int step = 0; step <= steps; ++step) {
        const float up = (rise.from + (rise.to - rise.from) * static_cast<float>(step) / steps) * degree;
        Line ring;
        for (int i = 0; i < 2 * (across + 1); ++i) {
            const bool outer = i <= across;
            // A ring goes along the outer side and comes back along the inner one: columns 0 to 6,
            // then 6 to 0. That gives the shell its thickness.
            const int column = outer ? i : 2 * across + 1 - i;
            const float angle =
                (round.from + (round.to - round.from) * static_cast<float>(column) / across) * degree;
            const float r = outer ? size : size - thickness;
            ring.push_back(
                {r * std::cos(up) * std::sin(angle), r * std::cos(up) * std::cos(angle), r * std::sin(up)});
        }
        rings.push_back(ring);
    }
    return Skin(rings, tile);
}

// Below the roof: a wall with houses and gates, and the town inside.
ModelPart Wall() {
    // Height and distance of the outer edge of the eaves, about 228 and 512.
    const float height = radius * std::sin(eaves * 0.0174532925f),
                inside = radius * std::cos(eaves * 0.0174532925f);
    const Shape wall = Lathe({{-60, radius + 30},
                              {40, radius + 22},
                              {height - 20, inside + 16},
                              {height, inside + 10},
                              {height, inside - 40},
                              {10, radius - 50}},
                             48, tile);
    // From -60, where the wall starts too, up to the eaves. The lamps are set round with the same
    // two numbers, so that each sits on a buttress.
    const Shape buttresses =
        RoundIt(Box(70, 36, height + 60, tile, 8).Moved(inside + 44, 0, height / 2 - 30), 16, 11.25);
    Shape town,
        volume = Lathe({{-60, radius + 30}, {height, inside + 10}, {height, inside - 40}, {10, radius - 50}},
                       16, tile);
    const Shape lights = RoundIt(Box(10, 10, 10, 10).Moved(inside + 60, 0, height + 4), 16, 11.25);
    for (int i = 0; i < 40; ++i) {
        // 37 and 40 have no common divisor, so the remainder takes each value from 0 to 39 once.
        // The root spreads the houses evenly over the area instead of crowding them in the middle;
        // they end at about 406, well inside the wall.
        const float away = 60 + 350 * std::sqrt(static_cast<float>(i * 37 % 40) / 40);
        // Heights go from 50 to 194, and the houses near the middle get 90 more.
        const float tall = 50 + static_cast<float>(i * 53 % 7) * 24 + (away < 200 ? 90.0f : 0.0f);
        const auto build = [&](float bevel) {
            return Box(44, 44 + static_cast<float>(i % 3) * 14, tall, tile / 2, bevel)
                .Moved(away, 0, tall / 2)
                .Turned('z', i * 137.5);
        };
        // The same house twice: with its bevel to be seen, and plain for the volume.
        town.Add(build(4));
        volume.Add(build(0));
    }
    return {
        "wall", {{hull, wall}, {machinery, buttresses}, {inhabited, town}, {lamps, lights}}, {}, volume, {}};
}

// Petal 0 reaches from -22.5 to 22.5 degrees, so a number times 45 is the middle of a petal and
// not its edge.
Shape Petal(int number) {
    const float middle = petalWidth * static_cast<float>(number);
    return ShellPiece(radius, {middle - petalWidth / 2, middle + petalWidth / 2}, {eaves, top});
}

// Turns about its own X, the hinge at the eaves.
ModelPart HingedPetal(int number) {
    const float angle = petalWidth * static_cast<float>(number) * 0.0174532925f, up = eaves * 0.0174532925f;
    const N5mVector out{std::sin(angle), std::cos(angle), 0};
    N5mMatrix hinge{{out.y, -out.x, 0}, out, {0, 0, 1}, out * (radius * std::cos(up))};
    // Turning both X and Y round is half a turn about Z, so the matrix stays a rotation. Turning
    // only one of them would mirror it.
    hinge.t.z = radius * std::sin(up);
    // The roof opens with a positive angle, which turns Y towards Z: backwards and down on the outside.
    hinge.x = -hinge.x;
    hinge.y = -hinge.y;
    const Shape shape = Petal(number);
    // The names run from Mesh02 to Mesh09, with one digit for eight petals. Odd petals are
    // painted, as they are in the roof.
    return {
        "Mesh0" + std::to_string(number + 2), {{number % 2 ? paint : inhabited, shape}}, {}, shape, hinge};
}

// The missing petals are the last ones: 2 leaves out numbers 6 and 7, and BrokenDome puts its
// stumps in their place.
ModelPart Roof(int missing) {
    Shape light, dark;
    for (int i = 0; i < petals - missing; ++i)
        (i % 2 ? dark : light).Add(Petal(i));
    Shape volume = light;
    volume.Add(dark);
    return {"roof", {{inhabited, light}, {paint, dark}}, {}, volume, {}};
}

Shape Cap() {
    // Each pair is a height and a radius. The petals leave a hole with a radius of about 59 at 84
    // degrees, and the foot of the cap, 78 wide, covers it.
    return Lathe({{radius * 0.985f, 78}, {radius * 1.01f, 70}, {radius * 1.05f, 24}, {radius * 1.16f, 4}}, 16,
                 tile);
}

} // namespace

ModelPart ClosedDome() { return {"DomeClosed", {{machinery, Cap()}}, {Wall(), Roof(0)}, Cap(), {}}; }

ModelPart OpenDome() {
    ModelPart dome{"DomeOpen", {}, {Wall()}, {}, {}};
    for (int i = 0; i < petals; ++i)
        dome.parts.push_back(HingedPetal(i));
    return dome;
}

ModelPart BrokenDome() {
    ModelPart dome{"DomeBroken", {}, {Wall(), Roof(2)}, {}, {}};
    // What is left of the two petals
    Shape stumps;
    // Six stumps of 15 degrees go from 247.5 to 337.5, just the gap of petals 6 and 7. Their tops
    // are at 30, 37, 44, 51, 30 and 37 degrees, so the edge looks torn.
    for (int i = 0; i < 6; ++i) {
        const float from = 6 * petalWidth - petalWidth / 2 + static_cast<float>(i) * petalWidth / 3;
        stumps.Add(ShellPiece(radius, {from, from + petalWidth / 3},
                              {eaves, eaves + 6 + static_cast<float>(i * 5 % 4) * 7}));
    }
    dome.parts.push_back({"stumps", {{inhabited, stumps}}, {}, stumps, {}});
    return dome;
}

// Its middle is where it turns.
ModelPart DomePiece() {
    constexpr float size = 430;
    // The shell curves around a centre 430 away from it. The move brings its middle to between 16
    // and 60 on Y, close to the origin.
    const Shape piece = ShellPiece(size, {-17, 17}, {-25, 25}).Moved(0, -size + 60, 0);
    return {"DomePiece", {}, {{"piece", {{inhabited, piece}}, {}, piece, {}}}, {}, {}};
}
