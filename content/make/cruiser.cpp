/*
 * Assembles the cruiser from boxes, turned profiles and ringed bodies. Cruiser() returns the tree:
 * a group of four hull sections, two emblem planes and six turrets, each turret with its barrels
 * as a child. The ship lies along z, with the bow at 470 and the nozzles ending at -468, y is up,
 * and the hangar opens towards +x. Shapes are moved to their places on the ship before they go
 * into a part, and the matrix of a part gives its own axes there.
 */
#include "content/make/models.h"

#include <algorithm>

using namespace surfaces;

// A warship that carries fighters. Places for its description:
//   flames (+-42, 0, -470) and (0, 46, -470), turrets as in Cruiser() below

namespace {

constexpr float tile = 90, fineTile = 40;

ModelPart Bow() {
    // Ends at 180 while Midships begins at 182, so the sections overlap a little and no slit shows
    // between them. Stern does the same at -180.
    const Shape hull1 = Body({{470, 8, 6, 6, -14, 4},
                              {440, 26, 14, 20, -12, 4},
                              {330, 52, 30, 36, -6, 5},
                              {180, 66, 42, 46, 0, 6}},
                             tile, 24);
    Shape details = Box(30, 14, 180, fineTile, 4).Moved(0, 36, 280);
    details.Add(Lathe({{0, 1.6f}, {90, 0.6f}}, 6, fineTile).Moved(0, -10, 460));
    Shape lights;
    for (const float side : {-1.0f, 1.0f}) {
        details.Add(Box(14, 26, 130, fineTile, 5).Moved(side * 58, -4, 250));
        lights.Add(Box(2, 4, 90, 10).Moved(side * 66, -4, 250));
    }
    // The second body has fewer rings and is slightly larger than the visible one, 54 against 52
    // at z = 330.
    return {"bow",
            {{inhabited, hull1}, {machinery, details}, {lamps, lights}},
            {},
            Body({{470, 8, 6, 6, -14, 4}, {330, 54, 32, 38, -6, 5}, {180, 68, 44, 48, 0, 6}}, tile, 8, 1),
            At(0, 0, 300)};
}

// Where fighters come in: a gap in the armour on the right side, behind which one sees the hall. Its picture
// is painted for these measures, see HangarHall in textures.cpp.
std::vector<ModelPart::Covered> HangarMouth() {
    // The opening spans y from -21 to 5 and z from -66 to 26. Midships leaves room in its armour
    // for exactly this and the frame around it, so a change here needs one there, and in the
    // painted picture.
    constexpr float inside = 82, outside = 99, middle = (inside + outside) / 2, y = -8, z = -20;
    constexpr float halfHeight = 13, halfLength = 46, frame = 8;
    Shape walls, guides;
    // The frame runs from x = 81 to 100 and so stands out beyond the armour, which ends at 96. The
    // first boxes are longer by the frame at both ends and cover the corners.
    for (const float side : {-1.0f, 1.0f}) {
        walls.Add(Box(outside - inside + 2, frame, 2 * (halfLength + frame), fineTile, 1)
                      .Moved(middle, y + side * (halfHeight + frame / 2), z));
        walls.Add(Box(outside - inside + 2, 2 * halfHeight, frame, fineTile, 1)
                      .Moved(middle, y, z + side * (halfLength + frame / 2)));
        guides.Add(
            Box(1, 2 * halfHeight, 1.2f, 10).Moved(outside + 1, y, z + side * (halfLength + frame / 2)));
    }
    // The hall is a single flat picture at the back of the recess; ceiling and threshold in front
    // of it give the depth.
    const Shape ceiling = Box(3, 0.6f, 2 * halfLength - 8, 10).Moved(middle + 3, y + halfHeight, z),
                threshold = Box(2.5f, 0.6f, 2 * halfLength, 12).Moved(outside - 2, y - halfHeight, z),
                hall = Sheet({inside, y, z}, {0, 0, -halfLength}, {0, halfHeight, 0});
    return {{machinery, walls},
            {redNeon, guides},
            {lamps, ceiling},
            {{"COVERING", {"stripes.txb", "plates_bumps.txb"}}, threshold},
            {{"COVERING", {"black.tga", "", "hangar_hall.txb"}}, hall}};
}

ModelPart Midships() {
    const Shape middle = Body({{182, 66, 42, 46, 0, 6},
                               {100, 76, 50, 54, 0, 7},
                               {-120, 80, 54, 58, 0, 7},
                               {-182, 74, 50, 54, 0, 7}},
                              tile, 24);
    // One block on the left. On the right three smaller ones make the same outline, z from -125 to
    // 85 and y from -25 to 37, and leave a hole 110 long below y = 13 for the hangar's mouth.
    Shape armour = Box(44, 62, 210, tile, 10).Moved(-74, 6, -20), details;
    armour.Add(Box(24, 24, 110, tile, 4).Moved(84, 25, -20)); // round the hangar's mouth
    for (const float z : {-100.0f, 60.0f})
        armour.Add(Box(24, 62, 50, tile, 4).Moved(84, 6, z));
    for (const float side : {-1.0f, 1.0f}) {
        details.Add(Box(18, 18, 260, fineTile, 5).Moved(side * 70, 48, -10));
        for (int i = 0; i < 7; ++i)
            details.Add(Box(10, 14, 16, fineTile, 2).Moved(side * 98, 26, -110 + 30 * static_cast<float>(i)));
    }
    ModelPart midships{"midships",
                       {{inhabited, middle}, {hull, armour}, {machinery, details}},
                       {},
                       Box(200, 112, 364, tile),
                       {}};
    std::ranges::move(HangarMouth(), std::back_inserter(midships.meshes));
    return midships;
}

ModelPart Bridge() {
    Shape tower = Body({{-40, 30, 10, 10, 62, 6},
                        {-70, 34, 44, 10, 62, 6},
                        {-150, 32, 46, 10, 62, 6},
                        {-170, 20, 20, 10, 62, 6}},
                       tile, 20);
    tower.Add(Box(96, 16, 36, tile, 5).Moved(0, 104, -96));
    // The lathe's profile runs along z; a turn of -90 degrees about x makes it point up, from y =
    // 108 to 168.
    Shape masts = Lathe({{0, 2.4f}, {60, 0.8f}}, 8, fineTile).Turned('x', -90).Moved(0, 108, -110);
    masts.Add(Box(40, 2, 2, fineTile).Moved(0, 140, -110));
    const Shape lights = Box(90, 4, 2, 10).Moved(0, 106, -77);
    return {"bridge",
            {{inhabited, tower}, {machinery, masts}, {lamps, lights}},
            {},
            Box(90, 60, 130, tile).Moved(0, 84, -105),
            At(0, 84, -105)};
}

ModelPart Stern() {
    const Shape body = Body({{-180, 74, 50, 54, 0, 7},
                             {-300, 82, 58, 56, 0, 7},
                             {-400, 70, 60, 46, 0, 6},
                             {-420, 50, 44, 30, 0, 6}},
                            tile, 24);
    Shape nozzles, glow, fins;
    // The same three places as the flames listed above. The nozzle's profile turns back inside at
    // its rim, and the glow sits within, at -436 to -442.
    for (const auto& [x, y] : {std::pair{-42.0f, 0.0f}, {42.0f, 0.0f}, {0.0f, 46.0f}}) {
        nozzles.Add(
            Lathe({{-400, 30}, {-440, 34}, {-468, 27}, {-468, 22}, {-430, 24}}, 20, fineTile).Moved(x, y, 0));
        glow.Add(Lathe({{-436, 24}, {-440, 12}, {-442, 1}}, 20, fineTile).Moved(x, y, 0));
    }
    // The opposite signs of the turn mirror the fins, so the outer edge of both hangs down.
    for (const float side : {-1.0f, 1.0f})
        fins.Add(Box(70, 9, 110, tile, 3).Turned('z', side * -18).Moved(side * 108, 14, -330));
    return {"stern",
            {{inhabited, body}, {machinery, nozzles}, {fire, glow}, {paint, fins}},
            {},
            Body({{-180, 76, 54, 58, 0, 7}, {-300, 84, 60, 58, 0, 7}, {-468, 66, 70, 36, 0, 6}}, tile, 8, 1),
            At(0, 0, -320)};
}

// Turns about its own Z, which looks out of the hull; the barrels rise about their Y, and look along -X.
ModelPart GunTurret(int number, float x, float y, float z, float up) {
    // The rows are the turret's axes on the ship, then its place. For up = 1 they are X = -z, Y =
    // -x and Z = +y, so the barrels, which look along -X, point to the bow. With up = -1 both Y
    // and Z flip, which keeps the frame right-handed for turrets under the hull.
    const N5mMatrix frame{{0, 0, -1}, {-up, 0, 0}, {0, up, 0}, {x, y, z}};
    N5mMatrix pivot = frame;
    // The same height as the barrels' own, y + 7 * up, so they rise about their root and not about
    // the deck.
    pivot.t.y += 7 * up;
    const auto place = [&](const Shape& shape) { return shape.Moved(x, 0, z); };
    const Shape drum =
        place(Lathe({{0, 13}, {8, 12}, {11, 8}}, 12, fineTile).Turned('x', -90 * up).Moved(0, y, 0));
    Shape barrels = Box(11, 7, 16, fineTile, 2).Moved(0, y + 7 * up, 4);
    for (const float side : {-3.0f, 3.0f})
        barrels.Add(
            Lathe({{0, 1.5f}, {26, 1.2f}, {26, 1.7f}, {31, 1.7f}, {31, 0.9f}, {27, 0.8f}}, 8, fineTile)
                .Moved(side, y + 7 * up, 8));
    const std::string name = "turret" + std::to_string(number);
    return {name,
            {{steel, drum}},
            {{name + " barrels", {{machinery, place(barrels)}}, {}, {}, pivot}},
            place(Box(24, 14, 24, tile).Moved(0, y + 5 * up, 0)),
            frame};
}

// On both sides of the armour, where the cruiser's type paints its emblems.
ModelPart EmblemPlane(const char* name, float side) {
    // At 96.6 the plane floats 0.6 outside the armour, which ends at 96, so the two do not
    // flicker. It covers z from 38 to 72, within the foremost block of the right side.
    constexpr float size = 17, y = 8, z = 55;
    const float x = side * 96.6f;
    // Multiplying by side turns the direction of along round on the left, so picture and winding
    // look the same from outside on either side.
    const auto corner = [&](float along, float up) {
        return Corner{{x, y + up * size, z + side * along * size}, 0.5f + 0.5f * along, 0.5f + 0.5f * up};
    };
    const Corner a = corner(-1, -1), b = corner(1, -1), c = corner(1, 1), d = corner(-1, 1);
    return {name, {{emblem, {{{a, b, c}, {a, c, d}}}}}, {}, {}, {}};
}

} // namespace

// Turrets 1 to 3 stand on top and 4 to 6 hang below, with the sign of up matching that of y.
ModelPart Cruiser() {
    return {"Cruiser",
            {},
            {{"oblomki_hull", {}, {Bow(), Midships(), Bridge(), Stern()}, {}, {}},
             EmblemPlane("InSignPlane_0_1", -1),
             EmblemPlane("InSignPlane_1_1", 1),
             GunTurret(1, 0, 50, 150, 1),
             GunTurret(2, 0, 58, 30, 1),
             GunTurret(3, 0, 60, -230, 1),
             GunTurret(4, 0, -50, 130, -1),
             GunTurret(5, 0, -57, -60, -1),
             GunTurret(6, 0, -56, -260, -1)},
            {},
            {}};
}
