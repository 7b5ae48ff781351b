/*
 * Builds models from boxes, rings and lathe profiles. Shapes that share a surface are joined
 * first, then a ModelPart pairs them with it; some parts also carry a simpler volume. Station
 * hangs the wheel, the dock and two solar panels under one part. These are built in place round a
 * common origin, so a change to the measures of one must still fit the others.
 */
#include "content/make/models.h"

using namespace surfaces;

namespace {

constexpr float tile = 130, fineTile = 50;
constexpr int spokes = 6;

// People live in the wheel; it lies round z.
ModelPart Wheel() {
    const Shape rim = Ring(300, 46, 62, 72, tile);
    // The 24 copies stand 15 degrees apart, and 7.5 sets them half a step on, between the lamps
    // made below without such a turn. The same goes for 22.5 with 8 and 30 with 6 in Dock.
    Shape ribs = RoundIt(Box(56, 10, 70, fineTile, 3).Moved(300, 0, 0), 24, 7.5);
    ribs.Add(Ring(327, 8, 20, 48, fineTile)).Add(Ring(272, 6, 26, 48, fineTile));
    // The profile runs along z, so it is turned to point outwards before it is repeated. It starts
    // at 58, inside the tower's radius of 62, so no gap shows.
    const Shape tubes =
        RoundIt(Lathe({{58, 9}, {64, 12}, {262, 12}, {280, 15}}, 12, fineTile).Turned('y', 90), spokes);
    const Shape lights = RoundIt(Box(4, 26, 3, 10).Moved(332, 0, 0), 24);
    Shape volume = Ring(300, 50, 70, 16, tile);
    volume.Add(RoundIt(Box(210, 24, 24, tile).Moved(165, 0, 0), spokes));
    return {"wheel", {{inhabited, rim}, {machinery, ribs}, {hull, tubes}, {lamps, lights}}, {}, volume, {}};
}

// Ships come in from ahead.
ModelPart Dock() {
    // Each pair is a place on z and a radius. After 200 the profile runs back inside to 120, which
    // hollows out a bay with a radius of about 50 at the front.
    const Shape tower = Lathe({{-240, 30},
                               {-225, 44},
                               {-120, 44},
                               {-100, 62},
                               {90, 62},
                               {110, 78},
                               {190, 78},
                               {200, 70},
                               {196, 52},
                               {120, 50}},
                              16, tile);
    Shape details = RoundIt(Box(20, 12, 80, fineTile, 3).Moved(80, 0, 145), 8, 22.5);
    details.Add(RoundIt(Box(16, 20, 60, fineTile, 3).Moved(62, 0, -40), 6, 30));
    details.Add(Lathe({{-330, 1.5f}, {-240, 4}}, 8, fineTile)); // the mast
    details.Add(Lathe({{-300, 14}, {-296, 16}, {-292, 2}}, 20, fineTile));
    Shape arms, lights = RoundIt(Box(3, 3, 60, 10).Moved(50, 0, 160), 8);
    for (const float side : {-1.0f, 1.0f}) {
        arms.Add(Box(26, 20, 150, fineTile, 5).Moved(side * 96, 0, 230));
        arms.Add(Box(40, 34, 44, fineTile, 8).Moved(side * 96, 0, 320));
        lights.Add(Box(2, 6, 110, 10).Moved(side * 82, 0, 235));
    }
    const Shape floor = Box(88, 3, 76, fineTile).Moved(0, -23.5f, 158); // where ships stand
    // The -22 is the top of the floor: -23.5 plus half of its thickness of 3.
    for (const float x : {-18.0f, 18.0f})
        lights.Add(Box(1, 0.4f, 70, 10).Moved(x, -22, 158));
    Shape volume =
        Lathe({{-240, 44}, {-110, 46}, {-100, 64}, {100, 64}, {110, 80}, {200, 80}, {200, 52}, {120, 50}}, 12,
              tile);
    for (const float side : {-1.0f, 1.0f})
        volume.Add(Box(36, 30, 190, tile).Moved(side * 96, 0, 250));
    return {"dock",
            {{inhabited, tower}, {machinery, details}, {hull, arms}, {steel, floor}, {lamps, lights}},
            {},
            volume.Add(floor),
            At(0, 0, 100)};
}

ModelPart SolarPanels(float side, const char* name) {
    Shape cells = Box(150, 3, 60, fineTile).Moved(side * 140, 0, -190);
    // Begins at 30, inside the tower's radius of 44 at z -190, and so joins the panel to it.
    Shape bars = Box(190, 5, 5, fineTile).Moved(side * 125, 0, -190);
    for (const float x : {65.0f, 115.0f, 165.0f, 215.0f})
        bars.Add(Box(4, 5, 66, fineTile).Moved(side * x, 0, -190));
    const Surface sunlit{"COVERING", {"solar_cells.txb", "plates_bumps.txb"}};
    return {name,
            {{sunlit, cells}, {machinery, bars}},
            {},
            Box(170, 6, 66, tile).Moved(side * 135, 0, -190),
            At(side * 135, 0, -190)};
}

} // namespace

ModelPart Station() {
    return {"Station",
            {},
            {Wheel(), Dock(), SolarPanels(1, "right panels"), SolarPanels(-1, "left panels")},
            {},
            {}};
}

ModelPart CheckPoint() {
    Shape lights = Ring(40, 1.2f, 1.2f, 40, 10);
    lights.Add(RoundIt(Box(5, 3, 5, 10).Moved(40, 0, 0), 4));
    return {"CheckPoint", {{lamps, lights}}, {}, {}, {}};
}

ModelPart Container() {
    constexpr float scale = 6;
    const Shape box = Box(4.6f, 4.6f, 11.4f, scale, 0.25f);
    Shape ribs;
    for (const float z : {-5.5f, -2.75f, 0.0f, 2.75f, 5.5f})
        ribs.Add(Box(5, 5, 0.5f, 3, 0.2f).Moved(0, 0, z));
    Shape lights;
    // Eight lamps, one per corner; at 5.8 they lie just past the ends of the box, at 5.7.
    for (const float x : {-2.2f, 2.2f})
        for (const float y : {-2.2f, 2.2f})
            for (const float z : {-5.8f, 5.8f})
                lights.Add(Box(0.3f, 0.3f, 0.12f, 1).Moved(x, y, z));
    const Surface striped{"COVERING", {"stripes.txb", "plates_bumps.txb"}};
    return {"Container",
            {},
            {{"box", {{striped, box}, {machinery, ribs}, {lamps, lights}}, {}, Box(5, 5, 11.8f, scale), {}}},
            {},
            {}};
}

// Its dish looks down, its wings catch the sun.
ModelPart Satellite() {
    constexpr float scale = 4;
    const Surface cells{"COVERING", {"teal.txb", "small_plates_bumps.txb"}};
    const Shape body = Box(2.6f, 2.6f, 3.6f, scale, 0.3f);
    Shape wings, frame, lights = Box(0.4f, 0.4f, 0.4f, 1).Moved(0, 1.6f, 1.2f);
    for (const float side : {-1.0f, 1.0f}) {
        // Panels of 2.8 at 3.9 and 6.9 leave a gap of 0.2. The bar below runs from 0.8, within the
        // body, to 8.4, where the lamp sits.
        for (const float away : {3.9f, 6.9f})
            wings.Add(Box(2.8f, 0.1f, 3.2f, scale).Moved(side * away, 0, 0));
        frame.Add(Box(7.6f, 0.24f, 0.24f, scale).Moved(side * 4.6f, 0, 0));
        lights.Add(Box(0.3f, 0.3f, 0.3f, 1).Moved(side * 8.5f, 0, 0));
    }
    frame.Add(Lathe({{-3.2f, 1.7f}, {-3.1f, 1.7f}, {-2.5f, 1.1f}, {-2.2f, 0.3f}, {-1.8f, 0.2f}}, 24, scale));
    return {"Satellite", {{sand, body}, {cells, wings}, {machinery, frame}, {lamps, lights}}, {}, {}, {}};
}

// A mine against cruisers: a ball with a spike for each side.
ModelPart Urchin() {
    constexpr float radius = 6, scale = 5;
    std::vector<Turning> profile;
    for (int i = -6; i <= 6; ++i) {
        const float angle = static_cast<float>(i) * 0.2618f;
        // Thirteen points, 15 degrees apart. At both ends the cosine is about 0 or even just
        // below, so max keeps a small positive radius.
        profile.push_back({radius * std::sin(angle), std::max(radius * std::cos(angle), 0.02f)});
    }
    const Shape ball = Lathe(profile, 18, scale);
    const Shape spike = Lathe({{radius - 0.4f, 0.9f}, {radius + 1.2f, 0.6f}, {radius + 4, 0.08f}}, 8, scale);
    const Shape lamp = Ring(radius + 0.1f, 0.5f, 0.5f, 24, scale);
    Shape spikes;
    // Each spike is tilted first, then turned about y. The other way round, one that already lay
    // along x would not be tilted by a turn about x.
    for (int i = 0; i < 8; ++i)
        spikes.Add(spike.Turned('x', i % 2 ? 35 : -35).Turned('y', 45.0 * i));
    spikes.Add(spike.Turned('x', 90)).Add(spike.Turned('x', -90));
    return {
        "Urchin", {}, {{"ball", {{machinery, ball}, {hull, spikes}, {lamps, lamp}}, {}, ball, {}}}, {}, {}};
}

static Shape Fins(float tail) {
    Shape fins;
    // Each fin is moved out before it is turned, so the four spread round z. It begins at 0.115,
    // within the bodies of both Missile and Bomb.
    for (const double angle : {45.0, 135.0, 225.0, 315.0})
        fins.Add(Box(0.45f, 0.03f, 0.4f, 1).Moved(0.34f, 0, tail).Turned('z', angle));
    return fins;
}

// A missile: a body that was turned on a lathe, with four fins.
ModelPart Missile() {
    const Shape fins = Fins(-1);
    const Shape body =
        Lathe({{-1.3f, 0.08f}, {-1.3f, 0.16f}, {0.8f, 0.16f}, {1.15f, 0.1f}, {1.35f, 0.02f}}, 12, 1);
    return {"Missile", {}, {{"body", {{hull, body}, {machinery, fins}}, {}, body, {}}}, {}, {}};
}

ModelPart Bomb() {
    // Fins and body are both made along z and must get the same turn to stay together.
    const Shape fins = Fins(-0.8f).Turned('x', -90);
    const Shape body =
        Lathe({{-1, 0.08f}, {-1, 0.14f}, {-0.3f, 0.3f}, {0.5f, 0.3f}, {0.85f, 0.2f}, {1, 0.03f}}, 12, 1)
            .Turned('x', -90);
    return {"Bomb", {}, {{"body", {{hull, body}, {machinery, fins}}, {}, body, {}}}, {}, {}};
}
