/*
 * Builds model trees out of simple solids: boxes, rings and lathed profiles are moved, turned and
 * merged into one Shape for each surface, and these are hung into named parts. Shapes are written
 * in the coordinates of the whole model even where a part has a frame of its own, so a shape and
 * the frame it turns by must be moved together. Beside what is drawn, a part may carry a plainer
 * volume. The gun tower and the crawler get their turret from the same helper.
 */
#include "content/make/models.h"

#include <algorithm>
#include <cmath>

using namespace surfaces;

// What people put up far from any harbour: gates, rigs and guns.

namespace {

// Both textures are made from one layout of plates, so the bumps fall on the painted seams. Other
// bumps would not match.
const Surface striped{"COVERING", {"stripes.txb", "plates_bumps.txb"}};

// ---- The gate. Ships fly along Y.

constexpr float gateRadius = 430; // of its ring's middle
constexpr float gateTile = 60;

Shape AlongY(const Shape& roundZ) { return roundZ.Turned('x', 90); }

// The game draws the left half.
Shape RightHalf(Shape shape) {
    // Triangles are not cut: each goes or stays whole by its middle. Corners at x -3, 0 and 0 sum
    // to -3 and go; 3, 0 and 0 stay. The small margin also drops those that lie in the plane x =
    // 0.
    std::erase_if(shape.triangles, [](const Triangle& triangle) {
        return triangle[0].position.x + triangle[1].position.x + triangle[2].position.x < 0.01f;
    });
    return shape;
}

// Its own Z is the gate's Y.
N5mMatrix OnAxis() { return {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {}}; }

// A funnel that opens towards -Y.
Shape PortalFunnel() {
    constexpr int sides = 48, steps = 4;
    constexpr float radius = 372, depth = 70;
    Shape funnel;
    const auto corner = [](int side, int step) {
        const float angle = static_cast<float>(side) * 6.2831853f / sides,
                    part = static_cast<float>(step) / steps;
        const float x = std::cos(angle) * part, z = std::sin(angle) * part;
        // Halfway out, at step 2, part is 0.5: the corner is 186 from the axis and 70 * 0.75 =
        // 52.5 deep. The texture lies flat over the funnel, its middle at the deepest point and
        // its edge at the rim.
        return Corner{{x * radius, depth * (1 - part * part), z * radius}, 0.5f + 0.5f * x, 0.5f + 0.5f * z};
    };
    for (int side = 0; side < sides; ++side)
        for (int step = 0; step < steps; ++step) {
            const Corner a = corner(side, step), b = corner(side + 1, step), c = corner(side + 1, step + 1),
                         d = corner(side, step + 1);
            // At step 0 a and b are both the deepest point, so this triangle would have no area.
            if (step > 0)
                funnel.triangles.push_back({a, b, c});
            funnel.triangles.push_back({a, c, d});
        }
    return funnel;
}

} // namespace

ModelPart Gate() {
    Shape frame = Ring(gateRadius, 70, 92, 64, gateTile);
    frame.Add(RoundIt(Box(96, 96, 150, gateTile, 20).Moved(gateRadius, 0, 0), 8, 22.5));
    Shape blocks = RoundIt(Box(60, 54, 190, gateTile, 10).Moved(gateRadius + 44, 0, 0), 8, 0);
    blocks.Add(RoundIt(Box(150, 12, 12, gateTile).Moved(gateRadius + 120, 0, 0), 8, 22.5));
    blocks.Add(Ring(gateRadius + 46, 10, 30, 64, gateTile));
    // Sixteen copies are 22.5 degrees apart, and half a step of 11.25 puts each band midway
    // between a block, at multiples of 45, and a frame box, 22.5 further on. A new count needs a
    // new angle.
    const Shape bands = RoundIt(Box(74, 30, 97, gateTile, 4).Moved(gateRadius, 0, 0), 16, 11.25);
    const Shape lights = RoundIt(Box(8, 20, 60, 10).Moved(gateRadius + 80, 0, 0), 8, 0);
    const auto half = [](const Shape& shape) { return RightHalf(AlongY(shape)); };
    const Shape rotor = AlongY(
        Ring(382, 12, 46, 64, gateTile).Add(RoundIt(Box(14, 60, 60, gateTile, 4).Moved(380, 0, 0), 12)));
    const Shape glow = AlongY(RoundIt(Box(4, 40, 20, 10).Moved(374, 0, 0), 24, 7.5));
    return {"Gate",
            {},
            {{"Stan",
              {{hull, half(frame)}, {machinery, half(blocks)}, {striped, half(bands)}, {lamps, half(lights)}},
              {},
              {},
              {}},
             {"Box01", {{machinery, rotor}, {lamps, glow}}, {}, {}, OnAxis()},
             {"Cone01", {{{"DEFAULT", {"portal.tga"}, 180}, PortalFunnel()}}, {}, {}, OnAxis()},
             {"frame", {}, {}, AlongY(Ring(gateRadius, 96, 120, 24, gateTile)), {}}},
            {},
            {}};
}

// ---- On deposits. Z is up, and the ground is at 0.

// The game turns its texture about the middle, which lies at the top.
ModelPart Shield() {
    constexpr float radius = 1000, tile = 160;
    std::vector<Turning> profile;
    for (int i = 0; i <= 20; ++i) {
        const float angle = (static_cast<float>(i) / 20 - 0.5f) * 3.14159265f;
        // Height first, then distance from the axis. At the poles the cosine is about 0 and may
        // come out below it, so a small circle is kept there to give the triangles an area.
        profile.push_back({radius * std::sin(angle), std::max(radius * std::cos(angle), 0.5f)});
    }
    Shape ball = Lathe(profile, 36, tile);
    for (Triangle& triangle : ball.triangles)
        for (Corner& corner : triangle) {
            const N5mVector& at = corner.position;
            // way is the arc from the top to the corner, counted in tiles and divided by level, so
            // that x and y just give the direction. At x = 1000, y = 0, z = 0 the arc is 1571, or
            // 9.8 tiles, and u becomes 10.3. The 0.01 keeps a corner on the axis from dividing by
            // zero.
            const float level = std::hypot(at.x, at.y),
                        way = radius * std::atan2(level, at.z) / tile / std::max(level, 0.01f);
            corner.u = 0.5f + at.x * way;
            corner.v = 0.5f + at.y * way;
        }
    return {"GeoSphere01_OBJT",
            {{{"DEFAULT", {"shield_net.tga"}, 180}, ball}},
            {},
            Lathe({{-1, 1}, {1, 1}}, 3, 1),
            {}};
}

namespace {

constexpr float rigTile = 9;

// The game moves the parts of a rig by fractions of these metres.
constexpr float rigScale = 9;

N5mMatrix RigFrame(double degrees, const N5mVector& at) {
    N5mMatrix scale, turn, place;
    place = scale.Scaling(rigScale, rigScale, rigScale) * turn.RotationZ(degrees * 0.0174532925);
    // The place is set after the product, so it is in plain metres and not scaled: {0, 0, 12} lies
    // 12 up, while a move of 0.5 inside the frame becomes 4.5.
    place.t = at;
    return place;
}

Shape Beam(float length, float width, float cutEdge = 0) {
    return Box(length, width, width, rigTile, cutEdge).Moved(length / 2, 0, 0);
}

// One of four, each turned on by a right angle. Ships touch things only with some of their points: what is
// thinner than a few metres would get between them.
ModelPart Support(int number) {
    const double turn = 90.0 * number;
    // From 5 out and 8 up the leg runs 12.4 * cos 38 = 9.8 outwards and 12.4 * sin 38 = 7.6 down,
    // to about 14.8 and 0.4: into the foot plate at 14.6. Length, angle and start must change
    // together, here and in the volume.
    Shape leg = Beam(12.4f, 1.1f, 0.22f).Turned('y', 38).Moved(5, 0, 8);
    leg.Add(Box(4, 4, 0.8f, rigTile, 0.2f).Moved(14.6f, 0, 0.4f));
    Shape volume = Beam(12.4f, 4).Turned('y', 38).Moved(5, 0, 8);
    volume.Add(Box(4, 4, 0.8f, rigTile).Moved(14.6f, 0, 0.4f));
    // The leg turns 135 degrees further than its frame. So each leg lies the same way in its own
    // frame, and it stands midway between two arms, which are a quarter turn apart.
    return {"Opora0" + std::to_string(number + 1),
            {{machinery, leg.Turned('z', 135 + turn)}},
            {},
            volume.Turned('z', 135 + turn),
            RigFrame(turn, {})};
}

ModelPart Arm(int number) {
    const double turn = 90.0 * number;
    const Shape arm = Box(1.2f, 12, 0.8f, rigTile, 0.15f).Moved(0, 9, 15);
    const Shape volume = Box(4, 12, 4, rigTile).Moved(0, 9, 15);
    const Shape flap = Box(5, 7, 0.25f, rigTile).Moved(0, 18.5f, 15);
    const Shape flapVolume = Box(5, 7, 3, rigTile).Moved(0, 18.5f, 15);
    // The arm reaches from y 3 to 15 and the flap from 15 to 22, so both points are the inner
    // edges of what turns there. They have to follow when a box is moved.
    N5mVector hinge{0, 3, 15}, end{0, 15, 15};
    N5mMatrix round;
    round.RotationZ(turn * 0.0174532925);
    hinge.TransformPointSelf(round);
    end.TransformPointSelf(round);
    const std::string name = std::to_string(number + 1);
    const Surface sunlit{"COVERING", {"solar_cells.txb", "plates_bumps.txb"}};
    return {"0" + name,
            {{striped, arm.Turned('z', turn)}},
            {{"Mesh_v0" + name,
              {{sunlit, flap.Turned('z', turn)}},
              {},
              flapVolume.Turned('z', turn),
              RigFrame(turn, end)}},
            volume.Turned('z', turn),
            RigFrame(turn, hinge)};
}

} // namespace

ModelPart Rig() {
    Shape tower, cabin = Box(7, 5, 4, rigTile, 0.5f).Moved(0, -5, 10);
    for (const float x : {-3.0f, 3.0f})
        for (const float y : {-3.0f, 3.0f})
            tower.Add(Box(0.7f, 0.7f, 30, rigTile, 0.1f).Moved(x, y, 21));
    for (int floor = 0; floor < 5; ++floor)
        for (const double side : {0.0, 90.0, 180.0, 270.0})
            tower.Add(Box(6.5f, 0.4f, 0.4f, rigTile)
                          .Moved(0, 3, 12 + 6 * static_cast<float>(floor))
                          .Turned('z', side));
    const Shape platform = Lathe({{6.8f, 9}, {7, 9.6f}, {8, 9.6f}, {8.2f, 9}}, 16, rigTile);
    const Shape lights = RoundIt(Box(0.4f, 0.8f, 0.4f, 1).Moved(9.7f, 0, 7.5f), 8)
                             .Add(Box(0.8f, 0.8f, 0.8f, 1).Moved(0, 0, 36.6f));
    const Shape flywheel =
        Ring(5.5f, 1.4f, 1.6f, 24, rigTile).Add(RoundIt(Box(10, 0.5f, 0.5f, rigTile), 3)).Moved(0, 0, 12);
    Shape drill = Lathe({{-8, 0.1f}, {-5, 1.4f}, {-4, 0.8f}, {22, 0.8f}, {22, 1.3f}, {24, 1.3f}}, 12, 3);
    // A bar sticks out on both sides of the shaft, 1.3 against 0.8, so one row of bars makes two
    // threads. They go from z -3 to 10 and climb 8 in a full turn.
    for (int i = 0; i < 14; ++i) // the thread
        drill.Add(Box(2.6f, 0.5f, 0.5f, 3).Turned('z', 45.0 * i).Moved(0, 0, -3 + static_cast<float>(i)));
    // Ships would be caught on the edge of a thin platform: it is filled up to the drill and to the flywheel.
    const Shape body = Lathe({{0, 2.5f}, {7, 9.6f}, {8.2f, 9.6f}, {13, 6.4f}}, 8, rigTile);
    ModelPart rig{"Rig",
                  {},
                  {{"Group01",
                    {{hull, platform}, {machinery, tower}, {inhabited, cabin}, {lamps, lights}},
                    {},
                    body,
                    RigFrame(0, {})},
                   {"Mahovik", {{striped, flywheel}}, {}, {}, RigFrame(0, {0, 0, 12})},
                   {"Bur",
                    {{steel, drill}},
                    {},
                    Lathe({{-8, 0.1f}, {-5, 1.4f}, {4, 1.4f}}, 6, rigTile),
                    RigFrame(0, {0, 0, 24})},
                   {"Column", {}, {}, Box(9, 9, 41, rigTile).Moved(0, 0, 17.5f), {}}}, // into a slope, too
                  {},
                  {}};
    for (int i = 0; i < 4; ++i) {
        rig.parts.push_back(Support(i));
        rig.parts.push_back(Arm(i));
    }
    return rig;
}

namespace {

constexpr float gunTile = 8;

// A gun that the game turns. Its barrels look along -Y, and its foot is two metres below the pivot.
ModelPart GunTurret(float pivot) {
    Shape cheeks;
    for (const float x : {-3.4f, 3.4f})
        cheeks.Add(Box(1.4f, 7, 6, gunTile, 0.6f).Moved(x, 0.5f, -0.6f));
    cheeks.Add(Lathe({{-3, 5}, {-2, 4.6f}}, 16, gunTile));
    const Shape lights =
        Box(0.5f, 0.5f, 0.5f, 1).Moved(-3.4f, 3, 2.7f).Add(Box(0.5f, 0.5f, 0.5f, 1).Moved(3.4f, 3, 2.7f));
    const Shape gun = Box(4.6f, 7, 3.4f, gunTile, 0.8f).Moved(0, 1, pivot);
    Shape barrels;
    for (const float x : {-1.3f, 1.3f})
        barrels.Add(Lathe({{-3, 0.5f},
                           {0, 0.5f},
                           {0.5f, 0.32f},
                           {7, 0.3f},
                           {7.1f, 0.45f},
                           {8.4f, 0.45f},
                           {8.4f, 0.22f},
                           {7, 0.2f}},
                          10, 3)
                        .Turned('x', 90)
                        .Moved(x, -2, pivot));
    // Turned('x') may lead either way round: the muzzles belong ahead.
    float ahead = 0;
    // Distances are taken from y = -2, where the zero of the profile was put. The barrels reach
    // 8.4 to the muzzle but 3 to the back, so the sign of the sum tells where the muzzles are.
    for (const Triangle& triangle : barrels.triangles)
        for (const Corner& corner : triangle)
            ahead += corner.position.y + 2;
    if (ahead > 0)
        barrels = barrels.Moved(0, 2, 0).Turned('z', 180).Moved(0, -2, 0);
    // Its own Z lies along the model's X, so a turn about it lifts the barrels; its own X points
    // up.
    const N5mMatrix rises{{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}, {0, 0, pivot}};
    return {"HorizontalRotation00",
            {{hull, cheeks.Moved(0, 0, pivot)}, {lamps, lights.Moved(0, 0, pivot)}},
            {{"VerticalRotation00",
              {{striped, gun}, {machinery, barrels}},
              {},
              Box(5, 8, 4, gunTile).Moved(0, 0, pivot),
              rises}},
            Box(8.5f, 7, 7, gunTile).Moved(0, 0.5f, pivot - 0.5f),
            At(0, 0, pivot - 3)};
}

} // namespace

ModelPart GunTower() {
    // It ends at 10, where the turret begins with its pivot at 13. A higher base needs a higher
    // pivot.
    const Shape base = Lathe({{-6, 8}, {0, 7.6f}, {1.5f, 6}, {8, 4.6f}, {9, 5.4f}, {10, 5.4f}}, 12, gunTile);
    const Shape ribs = RoundIt(Box(2.4f, 1.2f, 8, gunTile, 0.2f).Turned('y', -14).Moved(6.2f, 0, 3.5f), 6);
    return {"GunTower",
            {},
            {{"foot", {{hull, base}, {machinery, ribs}}, {}, Lathe({{-6, 8}, {10, 5}}, 8, gunTile), {}},
             GunTurret(13),
             {"Column", {}, {}, Box(9, 9, 22, gunTile).Moved(0, 0, 5), {}}},
            {},
            {}};
}

// Its front is Y, and its gun rests over the tail. Beside the gun a rocket turns with it, in its tube.
ModelPart Crawler() {
    Shape tracks, wheels, lights;
    for (const float side : {-6.2f, 6.2f}) {
        tracks.Add(Box(3.2f, 20, 4.4f, gunTile, 1.5f).Moved(side, 0, 2.2f));
        for (int i = 0; i < 5; ++i)
            wheels.Add(Lathe({{-1.8f, 0.3f}, {-1.7f, 1.5f}, {1.7f, 1.5f}, {1.8f, 0.3f}}, 14, 3)
                           .Turned('y', 90)
                           .Moved(side, 3.6f * static_cast<float>(i) - 7.2f, 2));
        lights.Add(Box(1.2f, 0.4f, 0.6f, 1).Moved(side * 0.5f, 9.1f, 5));
    }
    const Shape body = Box(10, 17, 4.2f, gunTile, 1.1f).Moved(0, -0.3f, 5),
                cabin = Box(6, 3.4f, 2.6f, gunTile, 0.6f).Moved(0, 7.2f, 7.2f),
                tube = Lathe({{8.7f, 1}, {8.8f, 1.3f}, {14, 1.3f}, {14.2f, 1}, {13, 0.9f}}, 14, 3)
                           .Moved(5.3f, 2.5f, 0);
    ModelPart turret = GunTurret(10);
    // The tube goes to the part that turns sideways, not to the one inside that rises: it stays
    // upright when the barrels lift.
    turret.meshes.push_back({striped, tube});
    return {"Crawler",
            {},
            {{"body",
              {{sand, body}, {machinery, tracks.Add(wheels)}, {inhabited, cabin}, {lamps, lights}},
              {},
              Box(15, 20, 8, gunTile).Moved(0, 0, 3.6f),
              {}},
             turret},
            {},
            {}};
}
