/*
 * Builds a ship as a tree of named parts, with x to the side, y up and z ahead. Each helper
 * returns one part: shapes paired with surfaces, in some cases a plainer outline, and mostly a
 * place of its own. The shapes are given in the coordinates of the whole ship, so parts fit
 * together only as long as their numbers agree. Scorpion gathers them and makes the left arm, wing
 * and engine by mirroring the right ones. The points listed below follow from the same numbers and
 * have to be changed with them.
 */
#include "content/make/models.h"

#include <cmath>
#include <iterator>

using namespace surfaces;

// Points for the ship's description:
//   flames (+-2.15, 0.12, -8.5), muzzles (+-4.6, -0.42, 7.6), the pilot's eyes (0, 1.02, 3.9)
//   what touches first: nose (0, -0.2, 6.4), pincers (+-4.7, -0.4, 8.8), the tail (0, 4.3, -6.1) and (0, 2.4,
//   -9), feet (0, -1.92, 4.2) and (+-1.9, -1.92, -3.4)

namespace {

constexpr float tile = 7;
// The axis of the right engine, shared by its casing, nozzle, glow, outline and place. The pylon
// has its own numbers and must still reach the casing if this moves.
constexpr float engineX = 2.15f, engineY = 0.12f;

// A shell of rings that lie over each other, each a little smaller than the one ahead of it.
ModelPart Hull() {
    // Each row is a cross-section, beginning with its z and its width to one side, from the nose
    // at 6.4 to the back at -7.4.
    const Shape body = Body({{6.4f, 0.3f, 0.12f, 0.16f, -0.2f},
                             {5.4f, 1.1f, 0.42f, 0.42f, -0.1f, 2.8f},
                             {3.6f, 1.75f, 0.75f, 0.62f, 0, 2.8f},
                             {0, 1.9f, 0.85f, 0.7f, 0, 2.8f},
                             {-4, 1.45f, 0.75f, 0.62f, 0.05f, 2.8f},
                             {-7.4f, 0.7f, 0.5f, 0.45f, 0.1f, 2.6f}},
                            tile);
    Shape rings, ribs;
    for (int i = 0; i < 5; ++i) {
        // Rings are 1.6 long and start 1.75 apart: the first goes from 2.1 to 0.5, the second
        // starts at 0.35. Widths shrink from 2.05 to 1.41.
        const float z = 2.1f - 1.75f * static_cast<float>(i), width = 2.05f - 0.16f * static_cast<float>(i),
                    top = 1.06f - 0.05f * static_cast<float>(i);
        rings.Add(Body({{z, width, top, 0.3f, 0.02f, 2.7f},
                        {z - 0.9f, width * 0.97f, top * 0.97f, 0.3f, 0.02f, 2.7f},
                        {z - 1.6f, width * 0.84f, top * 0.8f, 0.28f, 0.02f, 2.7f}},
                       tile, 20, 2));
        // Only the three middle rings get a pair. The root lies 0.2 inside the ring's width, so
        // that no gap shows; from there the rib rises to 0.42 and then bends down to -0.75.
        if (i > 0 && i < 4) // what carries its heat away looks like legs
            ribs.Add(Wing({{width - 0.2f, 0.1f, z - 0.3f, z - 0.85f, 0.2f},
                           {width + 0.75f, 0.42f, z - 0.45f, z - 0.85f, 0.13f},
                           {width + 1.5f, -0.75f, z - 0.8f, z - 1.05f, 0.07f}},
                          3));
    }
    // Has to come after the loop, so that all ribs are doubled, and before the seat joins them in
    // the return, which would otherwise be there twice.
    ribs.Add(ribs.Mirrored());
    Shape seat = Box(0.6f, 0.8f, 0.25f, 3, 0.06f).Turned('x', -14).Moved(0, 0.75f, 3.2f);
    seat.Add(Box(1.1f, 0.4f, 2.2f, 3, 0.1f).Moved(0, -0.72f, 3)); // sensors
    const Shape canopy = Body({{5.5f, 0.2f, 0.04f, 0.2f, 0.22f},
                               {4.7f, 0.62f, 0.4f, 0.3f, 0.35f, 2.3f},
                               {3.6f, 0.74f, 0.66f, 0.4f, 0.5f, 2.3f},
                               {2.2f, 0.5f, 0.3f, 0.4f, 0.75f, 2.3f}},
                              tile, 20);
    Shape eyes = Box(0.34f, 0.07f, 0.3f, 1).Turned('y', 32).Moved(0.98f, 0.02f, 5.42f);
    eyes.Add(Box(0.22f, 0.06f, 0.24f, 1).Turned('y', 40).Moved(1.33f, 0.02f, 4.95f));
    eyes.Add(eyes.Mirrored());
    return {"hull",
            {{shell, body}, {venom, rings}, {machinery, ribs.Add(seat)}, {redNeon, eyes}, {glass, canopy}},
            {},
            Body({{6.4f, 0.3f, 0.12f, 0.16f, -0.2f},
                  {3.6f, 1.8f, 1.2f, 0.7f, 0, 2.8f},
                  {-4, 1.6f, 1, 0.7f, 0.05f, 2.8f},
                  {-7.4f, 0.8f, 0.6f, 0.5f, 0.1f, 2.6f}},
                 tile, 8, 1),
            {}};
}

// The Body at its end lies on the line x = 4.6, y = -0.42, on which RightWing puts its gun. The
// numbers are written out in both, so change them together.
ModelPart RightArm() {
    Shape arm = Wing(
        {{1.4f, -0.05f, 2.4f, -1.8f, 0.62f}, {3.4f, -0.2f, 2.9f, -0.2f, 0.48f}, {5, -0.4f, 4.6f, 1.9f, 0.5f}},
        tile);
    arm.Add(
        Body({{5.3f, 0.5f, 0.3f, 0.3f, 0}, {4, 0.72f, 0.42f, 0.42f, 0}, {2, 0.5f, 0.34f, 0.34f, 0}}, tile, 16)
            .Moved(4.6f, -0.42f, 0));
    return {"right arm",
            {{shell, arm}},
            {},
            Wing({{1.4f, -0.05f, 2.4f, -1.8f, 0.7f}, {5.3f, -0.4f, 8.4f, 1.9f, 0.8f}}, tile),
            At(3.6f, -0.3f, 2)};
}

// What breaks off an arm: its pincer, and the gun in its hand. The rockets below it stay.
ModelPart RightWing() {
    // Made from its root at the origin, so the turn swings the tip and leaves the root in place.
    // The move then sets the root at z = 4.8, inside the arm, which ends at 5.3. The longest claw,
    // 4 at 7 degrees, reaches z = 8.77.
    const auto claw = [](float length, float turn, float x) {
        return Body({{length, 0.03f, 0.04f, 0.04f, 0},
                     {length * 0.75f, 0.16f, 0.13f, 0.13f, 0},
                     {length * 0.35f, 0.3f, 0.22f, 0.22f, 0},
                     {0, 0.26f, 0.26f, 0.26f, 0}},
                    tile, 12)
            .Turned('y', static_cast<double>(turn))
            .Moved(x, -0.42f, 4.8f);
    };
    // The last two points lead back inside with a smaller radius and so hollow out the muzzle,
    // whose end is at 7.6.
    const Shape gun = Lathe({{4.6f, 0.2f},
                             {5.6f, 0.18f},
                             {5.8f, 0.1f},
                             {7.1f, 0.085f},
                             {7.15f, 0.13f},
                             {7.6f, 0.13f},
                             {7.6f, 0.06f},
                             {7.1f, 0.05f}},
                            12, 3);
    return {"right wing",
            {{venom, claw(2.5f, 9, 5.1f).Add(claw(4, -7, 5.1f).Add(claw(3.2f, 10, 4.05f)))},
             {machinery, gun.Moved(4.6f, -0.42f, 0)}},
            {},
            {},
            At(4.6f, -0.42f, 6)};
}

ModelPart RightEngine() {
    const Shape casing = Lathe({{-7.6f, 0.6f},
                                {-6.8f, 0.8f},
                                {-4.6f, 0.86f},
                                {-2.6f, 0.66f},
                                {-1.7f, 0.4f},
                                {-1.75f, 0.3f},
                                {-2.4f, 0.24f}},
                               20, tile);
    // The profile goes back to -8.5 and then returns inside to -7.7, which makes an open pipe. The
    // glow closes it from -7.72 on, so the fire sits deep in the nozzle.
    const Shape nozzle = Lathe({{-7.2f, 0.68f}, {-8.5f, 0.54f}, {-8.55f, 0.48f}, {-7.7f, 0.5f}}, 20, 2);
    const Shape glow = Lathe({{-7.72f, 0.48f}, {-7.85f, 0.3f}, {-7.95f, 0.02f}}, 20, 1);
    const Shape pylon = Box(1.4f, 0.22f, 2.6f, tile, 0.06f).Moved(1.3f, 0.1f, -5.2f);
    return {"right engine",
            {{shell, casing.Moved(engineX, engineY, 0).Add(pylon)},
             {machinery, nozzle.Moved(engineX, engineY, 0)},
             {fire, glow.Moved(engineX, engineY, 0)}},
            {},
            Lathe({{-8.5f, 0.6f}, {-4.5f, 0.86f}, {-1.8f, 0.4f}}, 8, tile).Moved(engineX, engineY, 0),
            At(engineX, engineY, -4.5f)};
}

// Over the back, with the antenna where a sting would be.
ModelPart Tail() {
    struct Joint {
        float y, z, thick;
    };
    constexpr Joint joints[] = {{0.5f, -6.2f, 0.5f},
                                {1.25f, -7.9f, 0.46f},
                                {2.45f, -8.5f, 0.42f},
                                {3.4f, -7.7f, 0.38f},
                                {3.8f, -6.4f, 0.34f}};
    Shape links, rings;
    // Five joints make four links, each from one joint to the next.
    for (std::size_t i = 0; i + 1 < std::size(joints); ++i) {
        const Joint &from = joints[i], &to = joints[i + 1];
        const N5mVector way{0, to.y - from.y, to.z - from.z};
        // The lathe points along z, and a negative turn about x raises its far end. The first link
        // goes up 0.75 and back 1.7, which gives about -156 degrees and a length of 1.86.
        const double lean = std::atan2(way.y, way.z) * -180 / 3.14159265;
        const auto place = [&](const Shape& shape) {
            return shape.Turned('x', lean).Moved(0, from.y, from.z);
        };
        const float length = way.Length(), wide = from.thick;
        // The link goes 0.1 beyond both joints, so that it overlaps its neighbours and the bends
        // stay closed. The ring round it stops short of the joints.
        links.Add(place(Lathe({{-0.1f, wide * 0.6f}, {length + 0.1f, wide * 0.55f}}, 12, 3)));
        rings.Add(place(Lathe({{0.12f, wide * 0.7f},
                               {0.3f, wide},
                               {length * 0.7f, wide * 0.95f},
                               {length - 0.08f, wide * 0.62f}},
                              14, tile)));
    }
    // A positive turn lowers the tip, by about 0.53 at its full length of 2.2. The lamp's height
    // of 4.27 follows from the sting's greatest radius, 0.4, above 3.85.
    const Shape sting =
        Lathe({{-0.5f, 0.16f}, {-0.1f, 0.4f}, {0.5f, 0.36f}, {1.2f, 0.1f}, {2.2f, 0.015f}}, 14, tile)
            .Turned('x', 14)
            .Moved(0, 3.85f, -6.1f);
    const Shape lamp = Lathe({{-0.05f, 0.02f}, {0.05f, 0.09f}, {0.15f, 0.02f}}, 8, 1).Moved(0, 4.27f, -6.1f);
    return {"tail",
            {{machinery, links}, {shell, rings}, {venom, sting}, {redNeon, lamp}},
            {},
            Box(0.8f, 4, 1, tile).Moved(0, 2.2f, -7.8f),
            At(0, 1.2f, -7.5f)};
}

// Goes up into the ship along its own z, by 1.1 metres.
ModelPart Foot(const char* name, float x, float z) {
    // The leg reaches from -0.5 down to -1.8, and the sole ends at -1.92, the height at which the
    // ship stands.
    Shape leg = Box(0.14f, 1.3f, 0.14f, 2, 0.03f).Moved(x, -1.15f, z);
    leg.Add(Box(0.42f, 0.12f, 0.8f, 2, 0.05f).Moved(x, -1.86f, z));
    // The third axis is (0, 1, 0), so the part's own z is the ship's up, and moving along it lifts
    // the foot.
    return {name, {{machinery, leg}}, {}, {}, {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {x, -1.2f, z}}};
}

} // namespace

// The root has no shapes of its own, only parts. Mirrored gives the copy its own name. The feet
// are not mirrored but made for each x, and so all get the same axes.
ModelPart Scorpion() {
    const ModelPart wing = RightWing(), arm = RightArm(), engine = RightEngine();
    return {"Scorpion",
            {},
            {Mirrored(wing, "left wing"), wing, Mirrored(arm, "left arm"), arm,
             Mirrored(engine, "left engine"), engine, Tail(), Foot("front gear", 0, 4.2f),
             Foot("left gear", -1.9f, -3.4f), Foot("right gear", 1.9f, -3.4f), Hull()},
            {},
            {}};
}
