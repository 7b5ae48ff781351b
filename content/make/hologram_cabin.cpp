/*
 * Builds the cockpit as one model: a shell of canopy, hood, beams and a board of three facets, and
 * named parts for the instruments that float just over the board. Places are given in pixels of a
 * facet, counted from its upper left corner with y downwards, and the facet turns them into
 * metres. Most instruments are flat sheets made by Lay; where several pictures share one file, Cut
 * then narrows the sheet to one of them. Cabin gathers the parts first and joins the shell
 * afterwards.
 */
#include "content/make/cabin_board.h"
#include "content/make/cabin_parts.h"
#include "content/make/models.h"

#include <cmath>
#include <numbers>

// The cockpit of the small ships. Its instruments are light over a board of metal.

namespace {

constexpr float above = 0.008f; // the board, in metres: it trembles
constexpr float perMetre = BoardFacet::PixelsPerMetre;

Surface Light(const char* picture) { return {"DEFAULT", {picture}}; }

// The part of the picture that lies there, with its corners cut off where the facets meet.
Shape Facet(const BoardFacet& facet, float topLeft, float topRight, float bottomLeft, float bottomRight) {
    // All facets share one picture, in which this one begins at facet.row. Rows count downwards
    // but v upwards, hence the 1 minus.
    const auto at = [&](float x, float y) {
        return Corner{facet.Find(x, y), x / BoardFacet::PictureSize,
                      1 - (facet.row + y) / BoardFacet::PictureSize};
    };
    const Corner a = at(topLeft, 0), b = at(topRight, 0), c = at(bottomRight, facet.height),
                 d = at(bottomLeft, facet.height);
    // Both triangles run the same way round, so that they face the same side.
    return {{{a, c, b}, {a, d, c}}};
}

Shape Board() {
    // Each side that meets another facet loses 60 pixels towards its lower end: the middle goes
    // from 980 wide at the top to 860, from 60 to 920. The beams in Cabin repeat these numbers and
    // have to change with them.
    constexpr float meet = 60; // at their lower ends
    Shape board = Facet(boardMiddle, 0, 980, meet, 980 - meet);
    board.Add(Facet(boardLeft, 0, 588, 0, 588 - meet));
    return board.Add(Facet(boardRight, 0, 588, meet, 588));
}

// A picture on the board: its middle and its size are pixels.
struct Spot {
    float x, y, width, height;
    // The colons reach the constant of the file, which the member's own name hides here.
    float above = ::above;
};
Shape Lay(const BoardFacet& facet, const Spot& spot) {
    const N5mMatrix place = facet.FindPlace(spot.x, spot.y, spot.above);
    // Sheet takes its two directions as half sizes from the middle, so a width of 156 pixels goes
    // in as 78, in metres.
    return Sheet(place.t, place.x * (spot.width / 2 / perMetre), place.y * (spot.height / 2 / perMetre));
}

// The part's own place is the middle of its sheet, found from the same spot, so the two stay
// together.
ModelPart Picture(const std::string& name, const char* picture, const BoardFacet& facet, const Spot& spot) {
    return {name, {{Light(picture), Lay(facet, spot)}}, {}, {}, facet.FindPlace(spot.x, spot.y, spot.above)};
}

// A picture that fills a well, without a part of it that is dark: light takes time even where there is none.
Shape Around(const BoardFacet& facet, const BoardWell& well, const BoardWell& dark) {
    // Four strips leave the dark part free: one above and one below across the full width, and one
    // on each side between them. They don't overlap as long as the dark part lies within the well.
    const float width = well.right - well.left, height = well.bottom - well.top;
    Shape all;
    for (const BoardWell& part : {BoardWell{well.left, well.top, well.right, dark.top},
                                  BoardWell{well.left, dark.top, dark.left, dark.bottom},
                                  BoardWell{dark.right, dark.top, well.right, dark.bottom},
                                  BoardWell{well.left, dark.bottom, well.right, well.bottom}}) {
        const float partWidth = part.right - part.left, partHeight = part.bottom - part.top;
        // A little lower than the instruments, 5.6 mm instead of 8, so that the pane doesn't share
        // a plane with them.
        Shape sheet = Lay(facet, {part.left + partWidth / 2, part.top + partHeight / 2, partWidth, partHeight,
                                  0.7f * above});
        for (Triangle& triangle : sheet.triangles)
            for (Corner& corner : triangle) {
                // Each strip shows its own share of the well's picture instead of the whole of it.
                // In a well 100 high, a strip over the top 20 gets v from 0.8 to 1, because v
                // counts from the bottom.
                corner.u = (part.left - well.left + corner.u * partWidth) / width;
                corner.v = (well.bottom - part.bottom + corner.v * partHeight) / height;
            }
        all.Add(sheet);
    }
    return all;
}

// One of so many pictures side by side.
Shape Cut(Shape sheet, int number, int count) {
    // Number 2 of 3 gets u from 2/3 to 1. The sheet has to come with u from 0 to 1 over the whole
    // picture, so this is the last step.
    for (Triangle& triangle : sheet.triangles)
        for (Corner& corner : triangle)
            corner.u = (corner.u + static_cast<float>(number)) / static_cast<float>(count);
    return sheet;
}

void AddDigits(std::vector<ModelPart>& parts) {
    const auto add = [&](const std::string& name, float x, float y, float width, float height) {
        parts.push_back(Picture(name, "cabin_digits.txb", boardMiddle, {x, y, width, height}));
    };
    // The zero is always put in front, which gives two digits only for numbers below 10.
    const auto number = [](const char* name, int i) { return name + std::string("0") + std::to_string(i); };
    for (int i = 0; i < 8; ++i) {
        // Two rows of four, at x 186, 213, 240 and 267. The first is plain Cifra, the others
        // Cifra01 to Cifra07.
        const float x = 186 + 27 * static_cast<float>(i % 4);
        add(i == 0 ? "Cifra" : number("Cifra", i), x, i < 4 ? 62.0f : 116.0f, 25, 44);
    }
    add("Km/s", 312, 66, 40, 40);
    add("Km", 312, 120, 40, 40);
    // Digits stand 17 apart within a group of three, two and two; the wider steps, 180 to 208 and
    // 225 to 252, leave room between the groups.
    constexpr float columns[] = {146, 163, 180, 208, 225, 252, 269};
    for (int i = 0; i < 7; ++i) { // degrees, minutes, seconds
        add(number("ln", i + 1), columns[i], 169, 17, 32);
        add(number("lt", i + 1), columns[i], 215, 17, 32);
    }
    add("w", 314, 171, 34, 34);
    add("w01", 314, 217, 34, 34);
}

void AddGauges(std::vector<ModelPart>& parts) {
    constexpr std::pair<const char*, const char*> gauges[] = {
        {"Power", "cabin_thrust.txb"}, {"Power L", "cabin_thrust.txb"}, {"Energy", "cabin_level.txb"},
        {"Fuel", "cabin_level.txb"},   {"Shield", "cabin_level.txb"},   {"Oxy", "cabin_level.txb"}};
    // The middles go from 48 down to 233 in steps of 37; at 38 high, neighbours overlap by one
    // pixel.
    float y = 48;
    for (const auto& [name, picture] : gauges) {
        parts.push_back(Picture(name, picture, boardMiddle, {828, y, 156, 38}));
        y += 37;
    }
}

// Each shows one of its pictures: dim ones, and one that is lit.
void AddLamps(std::vector<ModelPart>& parts) {
    constexpr int pictures = 8;
    // The order in shown sets the names: P01 with 7, 7, 6 becomes P01_1 and P01_2 with the same
    // picture and P01_3 with another. All of a lamp's pictures lie on the same spot, which is why
    // only one may show at a time.
    const struct {
        const char* name;
        std::vector<int> shown;
        float x, y;
    } lamps[] = {{"Danger", {0}, 358, 46},
                 {"per", {2, 3}, 622, 46},
                 {"sh", {5, 4}, 360, 240},
                 {"P01", {7, 7, 6}, 620, 240}};
    for (const auto& [name, shown, x, y] : lamps) {
        ModelPart lamp{name, {}, {}, {}, {}};
        lamp.showsOne = true;
        for (const int picture : shown)
            lamp.parts.push_back(
                {name + std::string("_") + std::to_string(lamp.parts.size() + 1),
                 {{Light("cabin_lamps.txb"), Cut(Lay(boardMiddle, {x, y, 34, 34}), picture, pictures)}},
                 {},
                 {},
                 {}});
        parts.push_back(lamp);
    }
}

// They turn as the ship leans.
void AddDials(std::vector<ModelPart>& parts) {
    // Not made with Picture, because the sheet still has to be cut to one of two pictures. The
    // place is the dial's own middle, so that it turns on the spot.
    const auto add = [&](const char* name, int picture, float x, float y) {
        const Spot spot{x, y, 1.7f * dialSize, 1.7f * dialSize};
        parts.push_back({name,
                         {{Light("cabin_dials.txb"), Cut(Lay(boardRight, spot), picture, 2)}},
                         {},
                         {},
                         boardRight.FindPlace(x, y, above)});
    };
    add("Roll", 0, 80, 72);
    add("Tang", 1, 112, 184);
}

std::vector<ModelPart::Covered> RadarRing() {
    const N5mMatrix stand = boardMiddle.FindPlace(radarX, radarY);
    // Six pixels wider than the radar itself, so the ring runs round its outside.
    constexpr float size = (radarSize + 6) / perMetre;
    Line circle;
    // The 32 points are 11.25 degrees apart; the first isn't repeated at the end.
    for (int i = 0; i < 32; ++i) {
        const float angle = static_cast<float>(i) * std::numbers::pi_v<float> / 16;
        circle.push_back(stand.t + stand.x * (size * std::cos(angle)) + stand.y * (size * std::sin(angle)));
    }
    return MakeBeam(circle, 0.016f, beamRows, true);
}

void AddRadar(std::vector<ModelPart>& parts) {
    constexpr float radius = 0.088f, before = 0.035f;
    // The radar floats 35 mm before the board, and its parts share this point as their place.
    const N5mVector middle = boardMiddle.Find(radarX, radarY, before);
    const N5mMatrix place = At(middle.x, middle.y, middle.z);
    N5mVector ahead, up;
    N5mVector::Normalize(ahead, middle);
    // Up is square to the line from the cabin's origin to the radar, so the shell's sheet is
    // tilted towards that origin, while the plane's sheet lies along x and z.
    ahead.Cross(up, {1, 0, 0});
    parts.push_back({"Radar", {}, {}, {}, place});
    parts.push_back({"Radar02",
                     {{Light("radar_shell.tga"), Sheet(middle, {radius, 0, 0}, up * radius)},
                      {Light("radar_plane.tga"), Sheet(middle, {radius, 0, 0}, {0, 0, radius})}},
                     {},
                     {},
                     place});
    for (ModelPart& part : RadarParts({"shar", "tre", "vek"}, radius, -middle))
        parts.push_back(part);
}

} // namespace

ModelPart Cabin() {
    std::vector<ModelPart> parts = Ornaments();
    // Around maps the whole picture of the well first, and Cut then picks one of the three panes
    // in the file; the other way round, Around would overwrite the choice.
    const auto pane = [&](const char* name, const BoardFacet& facet, const BoardWell& well, int number,
                          const BoardWell& dark) {
        parts.push_back(
            {name, {{Light("cabin_panes.txb"), Cut(Around(facet, well, dark), number, 3)}}, {}, {}, {}});
    };
    pane("geopan", boardMiddle, flightWell, 0, {150, 44, 320, 146});
    pane("connection", boardMiddle, gaugeWell, 1, {724, 44, 898, 242});
    pane("Plane05", boardRight, weaponWell, 2, {202, 146, 380, 242}); // the display writes over it
    AddDigits(parts);
    AddGauges(parts);
    AddLamps(parts);
    AddDials(parts);
    AddRadar(parts);
    // Has no surface of its own, just a place.
    parts.push_back({"loadpan", {}, {}, {}, At(0, -0.236f, 1.07f)}); // where words are written
    parts.push_back(Picture("Gologramma", "cabin_pad.txb", boardLeft,
                            {targetX, targetY, 2 * targetSize, 2 * targetSize}));

    std::vector<ModelPart::Covered> shell = Canopy();
    Join(shell, Hood(-0.258f, 1.07f));
    Join(shell, RadarRing());
    for (const BoardFacet* const facet : {&boardLeft, &boardRight}) { // where the board bends
        // The left facet meets the middle with its right side, from 588 to 528, and the right
        // facet with its left side, from 0 to 60.
        const float top = facet == &boardLeft ? 588.0f : 0, bottom = facet == &boardLeft ? 528.0f : 60;
        Join(shell, MakeBeam({facet->Find(top, 0, 0.006f), facet->Find(bottom, 322, 0.006f)}, 0.022f));
    }
    shell.push_back({{"COVERING_CABIN", {"cabin_board.txb", "cabin_board_bumps.txb"}}, Board()});
    return {"Cabin", shell, parts, {}, {}};
}
