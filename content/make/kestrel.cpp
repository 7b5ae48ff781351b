/*
 * Builds the model of a ship as a tree of parts, out of lathed, boxed, wing and body shapes.
 * Forward is +z, up is +y, and the right side is +x. Wing, engine and fan are modelled for the
 * right side only, and Kestrel mirrors them, adds the emblems and gear and puts the parts in
 * drawing order. Shapes are given in the ship's coordinates, also in parts that have a place of
 * their own. Several of their ends must agree with the points listed below.
 */
#include "content/make/models.h"

using namespace surfaces;

// Points for the ship's description:
//   flames (+-2.15, 0.12, -8.5), muzzles (+-4.6, -0.5, 2), the pilot's eyes (0, 1.35, 2.2)
//   what touches first: nose (0, -0.35, 9.2), wing tips (+-8.9, 0.5, -6.4), fins (+-3.3, 3.2, -7.9), feet
//   (0, -1.92, 4.6) and (+-1.9, -1.92, -3.4)

namespace {

constexpr float tile = 7;
// Casing, nozzle, glow, fin and fan are modelled about the axis x = 0, y = 0 and moved here at the
// end. The flames listed above use the same two numbers, so they have to move along.
constexpr float engineX = 2.15f, engineY = 0.12f;

// Where a wing breaks off: beyond the pylons below it, which stay.
constexpr WingSlice breakLine{3.95f, -0.174f, -0.48f, -5.935f, 0.4f};

ModelPart Hull() {
    // Slices from front to back: the first number is z, the fifth the height of the middle. The
    // first slice, 9.2 and -0.35, is the nose in the list above.
    const Shape body = Body({{9.2f, 0.1f, 0.08f, 0.08f, -0.35f},
                             {8.2f, 0.42f, 0.26f, 0.3f, -0.3f},
                             {6, 0.85f, 0.55f, 0.55f, -0.15f, 2.6f},
                             {3, 1.2f, 0.85f, 0.75f, 0, 3},
                             {0, 1.45f, 1.05f, 0.85f, 0.05f, 3.2f},
                             {-3.5f, 1.5f, 1.05f, 0.85f, 0.1f, 3.2f},
                             {-6.5f, 1.2f, 0.85f, 0.75f, 0.1f, 3},
                             {-8, 0.75f, 0.6f, 0.55f, 0.1f, 2.6f}},
                            tile);
    Shape strakes = Wing({{0.8f, 0.12f, 5.4f, 0.9f, 0.2f}, {1.5f, 0.08f, 2.9f, 0.9f, 0.1f}}, tile);
    // The mirrored copy is finished before Add changes the shape, so each side comes out once.
    strakes.Add(strakes.Mirrored());
    Shape spine = Body({{0.2f, 0.3f, 0.1f, 0.3f, 0.95f},
                        {-1.2f, 0.5f, 0.55f, 0.4f, 0.95f, 3},
                        {-5, 0.4f, 0.4f, 0.4f, 0.9f, 3},
                        {-7.6f, 0.15f, 0.1f, 0.3f, 0.6f}},
                       tile, 16);
    Shape details = Box(0.5f, 0.18f, 1.6f, 3, 0.05f).Moved(0.95f, 0.95f, -2.4f);
    details.Add(Box(0.28f, 0.2f, 0.9f, 3, 0.05f).Moved(0.9f, 0.92f, -4.6f));
    details.Add(Box(0.5f, 0.3f, 2.4f, 3, 0.08f).Moved(0.6f, -0.85f, -1.5f));
    // Everything added so far is doubled to the left side. What follows stands once, in the middle
    // or, like the probe, on one side.
    details.Add(details.Mirrored());
    details.Add(Box(0.7f, 0.25f, 1.2f, 3, 0.08f).Moved(0, -0.72f, 3.6f)); // the sensors under the nose
    details.Add(Lathe({{0, 0.03f}, {1.1f, 0.015f}}, 6, 3).Moved(0.2f, -0.3f, 9)); // the probe
    details.Add(Box(1.1f, 0.7f, 0.5f, 3, 0.1f).Moved(0, 0.12f, -7.95f));
    // Turned about the origin first and moved afterwards; the other way round the turn would also
    // swing the seat away from its place.
    Shape seat = Box(0.6f, 0.9f, 0.25f, 3, 0.06f).Turned('x', -12).Moved(0, 1.0f, 1.6f);
    seat.Add(Box(0.9f, 0.3f, 0.5f, 3, 0.06f).Moved(0, 0.9f, 3.1f));
    const Shape canopy = Body({{5, 0.12f, 0.04f, 0.2f, 0.5f},
                               {4, 0.5f, 0.42f, 0.3f, 0.62f, 2.2f},
                               {2.6f, 0.66f, 0.78f, 0.4f, 0.72f, 2.2f},
                               {1, 0.62f, 0.72f, 0.4f, 0.8f, 2.2f},
                               {-0.8f, 0.35f, 0.3f, 0.3f, 0.9f, 2.2f}},
                              tile, 24);
    Shape frame;
    // Two hoops 0.1 long, round z = 3.4 and z = 1.5. At 0.675 they are a little wider than the
    // widest slice of the glass, 0.66, so they show at its sides.
    for (const float z : {3.4f, 1.5f})
        frame.Add(
            Body({{z + 0.05f, 0.675f, 0.72f, 0.4f, 0.7f, 2.2f}, {z - 0.05f, 0.675f, 0.72f, 0.4f, 0.7f, 2.2f}},
                 tile, 24, 1));
    // Add changes strakes and details themselves, so neither can be used for anything else after
    // this. The second body below is a coarser one, with 8 sides and four slices; a new outline of
    // the hull has to be carried over to it by hand.
    return {"hull",
            {{hull, strakes.Add(body)},
             {paint, spine},
             {machinery, details.Add(seat).Add(frame)},
             {glass, canopy}},
            {},
            Body({{9.2f, 0.1f, 0.08f, 0.08f, -0.35f},
                  {3, 1.2f, 1.5f, 0.8f, 0, 3},
                  {-3.5f, 1.5f, 1.4f, 0.9f, 0.1f, 3.2f},
                  {-8, 0.8f, 0.7f, 0.6f, 0.1f, 2.6f}},
                 tile, 8, 1),
            {}};
}

ModelPart RightWing() {
    // Starts at breakLine, where the stump in RightEngine ends, so the two close without a gap.
    // That slice lies on the straight line from the stump's 3.6 to 7.6 here: 0.35 of 4 metres is
    // 0.0875, and -0.2 - 0.0875 * 3.2 = -0.48 is its front edge. If either neighbour moves, it
    // must be worked out anew, or the wing gets a kink.
    const Shape wing = Wing({breakLine, {7.6f, -0.42f, -3.4f, -6.3f, 0.2f}}, tile);
    // Begins at 7.4, inside the wing that ends at 7.6, so no slit opens where the surfaces change.
    const Shape tip = Wing({{7.4f, -0.41f, -3.2f, -6.3f, 0.22f},
                            {8.3f, -0.3f, -4.2f, -6.8f, 0.16f},
                            {8.9f, 0.5f, -5.6f, -7.2f, 0.08f}},
                           tile);
    // Pairs of z and radius. The last two run back from 3.6 to 3 and make the hollow of the
    // barrel. Moved by -1.6, the mouth lies at z = 2, as the muzzles in the list above.
    Shape gun = Lathe({{-2.2f, 0.1f},
                       {-2, 0.2f},
                       {0.6f, 0.2f},
                       {0.9f, 0.11f},
                       {3.2f, 0.085f},
                       {3.25f, 0.13f},
                       {3.6f, 0.13f},
                       {3.6f, 0.06f},
                       {3, 0.05f}},
                      12, 3);
    return {"right wing",
            {{hull, wing}, {paint, tip}, {machinery, gun.Moved(4.6f, -0.5f, -1.6f)}},
            {},
            Wing({{1, 0, 2.6f, -5.6f, 0.62f}, {8.9f, 0, -4.5f, -7, 0.4f}}, tile),
            At(4, -0.2f, -3)};
}

ModelPart RightEngine() {
    // The outline goes forward along the outside, round the lip at 0.5 and back inside to -0.8,
    // which leaves the air intake open.
    const Shape casing = Lathe({{-7.6f, 0.62f},
                                {-7, 0.78f},
                                {-4.5f, 0.95f},
                                {-2, 0.98f},
                                {0.2f, 0.84f},
                                {0.5f, 0.76f},
                                {0.45f, 0.68f},
                                {-0.8f, 0.6f}},
                               24, tile);
    const Shape nozzle = Lathe({{-7.2f, 0.7f}, {-8.5f, 0.56f}, {-8.55f, 0.5f}, {-7.7f, 0.52f}}, 24, 2);
    // Closes the nozzle from inside: it lies between -7.72 and -7.95, while the nozzle goes on to
    // -8.55.
    const Shape glow = Lathe({{-7.72f, 0.5f}, {-7.85f, 0.3f}, {-7.95f, 0.02f}}, 24, 1);
    Shape fin = Wing(
        {{0, 0, -4.4f, -7.6f, 0.2f}, {1.3f, 0, -5.7f, -8.1f, 0.14f}, {2.5f, 0, -7.1f, -8.6f, 0.07f}}, tile);
    // Built lying to the side, then raised by 68 degrees. Its tip comes to x = 2.5 * cos 68 + 0.2
    // + 2.15 = 3.29 and y = 2.5 * sin 68 + 0.75 + 0.12 = 3.19, the fin in the list above.
    fin = fin.Turned('z', 68).Moved(0.2f, 0.75f, 0);
    // What is left of a lost wing begins in the engine's wall: farther in it would be seen in the air intake.
    Shape stump =
        Wing({{2.85f, -0.1f, 0.1f, -5.8f, 0.48f}, {3.6f, -0.15f, -0.2f, -5.9f, 0.42f}, breakLine}, tile);
    // The stump belongs to the engine and not to the wing, so it remains when the wing is gone.
    return {"right engine",
            {{hull, stump.Add(casing.Moved(engineX, engineY, 0))},
             {machinery, nozzle.Moved(engineX, engineY, 0)},
             {fire, glow.Moved(engineX, engineY, 0)},
             {paint, fin.Moved(engineX, engineY, 0)}},
            {},
            Lathe({{-8.5f, 0.6f}, {-4.5f, 0.95f}, {0.5f, 0.8f}}, 8, tile).Moved(engineX, engineY, 0),
            At(engineX, engineY, -4)};
}

// Turned by the game about its own x, which looks ahead.
ModelPart RightFan() {
    Shape blades = Lathe({{-0.75f, 0.24f}, {-0.7f, 0.24f}, {-0.1f, 0.03f}}, 16, 2);
    // Each blade is pitched by 30 degrees, moved out and only then turned round the hub by steps
    // of 32.7 degrees. It reaches from 0.19 to 0.61, so its root is sunk in the hub, whose radius
    // is 0.24.
    for (int blade = 0; blade < 11; ++blade)
        blades.Add(Box(0.05f, 0.42f, 0.25f, 2)
                       .Turned('y', 30)
                       .Moved(0, 0.4f, -0.55f)
                       .Turned('z', blade * 360.0 / 11));
    // The first row of the place is the part's own x, here the ship's z. The last row has to be
    // the middle of the moved blades, or the fan would wobble.
    return {"right RotationFan",
            {{machinery, blades.Moved(engineX, engineY, 0)}},
            {},
            {},
            {{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}, {engineX, engineY, 0}}};
}

// Goes up into the ship along its own z, by 1.1 metres.
ModelPart Gear(const char* name, float x, float z) {
    // The foot's middle is at -1.85 and it is 0.14 high, so its sole is at -1.92, where the list
    // above has the feet.
    Shape leg = Box(0.16f, 1.3f, 0.16f, 2, 0.03f).Moved(x, -1.15f, z);
    leg.Add(Box(0.1f, 0.9f, 0.1f, 2).Turned('x', 25).Moved(x, -1.1f, z - 0.25f));
    leg.Add(Box(0.5f, 0.14f, 0.9f, 2, 0.05f).Moved(x, -1.85f, z));
    // The third row is the part's own z, which points up in the ship.
    return {name, {{machinery, leg}}, {}, {}, {{1, 0, 0}, {0, 0, -1}, {0, 1, 0}, {x, -1.2f, z}}};
}

// Lies on a wing between two places across, and breaks off with it: as a group it would do so instead of the
// wing. Pictures look ahead.
ModelPart EmblemPlane(const char* name, const ModelPart& wing, float left, float leftY, float right,
                      float rightY, float back, float length) {
    // The picture runs from left to right with x and from back to front with z, so left must be
    // the smaller x on both wings.
    const Corner a{{left, leftY, back}, 0, 0}, b{{right, rightY, back}, 1, 0},
        c{{right, rightY, back + length}, 1, 1}, d{{left, leftY, back + length}, 0, 1};
    return {name, {{emblem, {{{a, b, c}, {a, c, d}}}}}, {}, {}, wing.place, true};
}

} // namespace

ModelPart Kestrel() {
    const ModelPart engine = RightEngine(), fan = RightFan();
    // The left wing is made before the planes are hung on, so no emblem is mirrored and none reads
    // backwards.
    ModelPart right = RightWing(), left = Mirrored(right, "left wing");
    left.parts = {EmblemPlane("InSignPlane_0_1", left, -6.2f, -0.13f, -4.2f, 0.03f, -5, 2)};
    right.parts = {EmblemPlane("NumberPlane_0_1", right, 4.0f, 0.05f, 6.4f, -0.15f, -4.6f, 1.3f)};
    // Emblems hide what is drawn later behind them, also where one sees through them: the wings come after
    // the engines.
    return {"Kestrel",
            {},
            {Mirrored(engine, "left engine"), engine, Mirrored(fan, "left RotationFan"), fan, left, right,
             Gear("front gear", 0, 4.6f), Gear("left gear", -1.9f, -3.4f), Gear("right gear", 1.9f, -3.4f),
             Hull()},
            {},
            {}};
}
