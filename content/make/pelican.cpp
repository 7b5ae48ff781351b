/*
 * Builds a ship as a tree of parts, with detailed surfaces and plainer outlines. Pelican joins a
 * hull, a turret with two parts of its own, and wings and engines that are made for the right side
 * and mirrored for the left. The outer wing and the piece with the engines are separate parts, and
 * share a slice so that they meet without a step. Shapes are placed in the ship's own coordinates:
 * x to the side, y up, z ahead.
 */
#include "content/make/models.h"

using namespace surfaces;

// Points for the ship's description:
//   flames (+-5.4, 0.35, -10.6) and (+-8.9, 0.5, -10.2), muzzles (+-1.2, -0.6, 10.6), bombs leave at (0,
//   -2.1, 0) the turret: "turret tower" turns, "turret barrel" rises; its muzzle is (0, 0, 3.4) of the barrel
//   what touches first: nose (0, 0, 11.4), wing tips (+-17.5, 1.6, -9), tails (+-13, 4.4, -10.6), belly
//   (0, -2.2, 3) and (+-2.5, -2, -6)

namespace {

constexpr float tile = 9;

ModelPart Hull() {
    const Shape body = Body({{11.4f, 0.9f, 0.4f, 0.5f, 0, 3},
                             {9, 2.2f, 1.1f, 0.9f, 0.05f, 3.2f},
                             {4, 3.3f, 1.8f, 1.7f, 0.1f, 3.4f},
                             {-3, 3.5f, 1.9f, 1.8f, 0.15f, 3.6f},
                             {-8, 2.6f, 1.2f, 1.2f, 0.3f, 3.4f},
                             {-10.4f, 1.4f, 0.5f, 0.5f, 0.35f, 3}},
                            tile);
    Shape bay = Box(3.2f, 0.5f, 9, tile, 0.18f).Moved(0, -1.75f, -0.4f); // the doors for the bombs
    // The doors, this beam and the ribs below have the same middle height, -1.75. Their heights of
    // 0.5, 0.7 and 0.62 let the beam stand out most, then the ribs, so that no two of them share a
    // lower face.
    Shape details = Box(0.16f, 0.7f, 9.2f, 3).Moved(0, -1.75f, -0.4f);
    for (const float z : {3.4f, 0.4f, -2.6f})
        details.Add(Box(3.4f, 0.62f, 0.18f, 3).Moved(0, -1.75f, z));
    Shape guns = Lathe({{-2, 0.2f}, {0, 0.2f}, {0.2f, 0.12f}, {1.7f, 0.1f}, {1.7f, 0.04f}}, 10, 3)
                     .Moved(1.2f, -0.6f, 9);
    guns.Add(Box(0.7f, 0.4f, 2.6f, 3, 0.1f).Moved(2.5f, 1.35f, -4.4f));
    details.Add(guns).Add(guns.Mirrored());
    const Shape windows = Body({{10.4f, 0.6f, 0.06f, 0.2f, 0.5f},
                                {9, 1.5f, 0.5f, 0.3f, 0.75f, 3},
                                {7.4f, 1.6f, 0.62f, 0.4f, 1.1f, 3},
                                {6, 1.2f, 0.3f, 0.4f, 1.45f, 3}},
                               tile, 24);
    Shape frame;
    for (const float z : {9.0f, 7.4f})
        frame.Add(Body({{z + 0.08f, 1.63f, 0.62f, 0.3f, z < 8 ? 1.1f : 0.72f, 3},
                        {z - 0.08f, 1.63f, 0.62f, 0.3f, z < 8 ? 1.1f : 0.76f, 3}},
                       tile, 24, 1));
    return {"hull",
            {{sand, body}, {umber, bay}, {machinery, details.Add(frame)}, {glass, windows}},
            {},
            Body({{11.4f, 1, 0.6f, 0.6f, 0, 3},
                  {4, 3.4f, 2, 1.9f, 0.1f, 3.4f},
                  {-10.4f, 2.4f, 1.2f, 1.2f, 0.3f, 3}},
                 tile, 8, 1),
            {}};
}

// Where a wing breaks off, beyond the engines.
constexpr WingSlice breakLine{10.3f, 0.59f, -0.88f, -8.35f, 1.11f};

// The break line lies on the straight way between the slices at 9 and 15: 1.3 of 6 is 0.217, so
// its last value is 1.25 - 0.65 * 0.217 = 1.11. If a neighbouring slice changes, work it out anew,
// or the unbroken wing gets a kink. The plainer outlines meet in the same manner, in the slice
// that ends with 1.67.
ModelPart RightWing() {
    const Shape wing =
        Wing({breakLine, {15, 0.9f, -4.8f, -8.9f, 0.6f}, {17.5f, 1.6f, -7.2f, -10, 0.22f}}, tile);
    // Slightly larger than the wing at the same place, so that it wraps round it: at 12.2 the wing
    // would end with about 0.90, the stripe has 0.98.
    const Shape stripe =
        Wing({{12.2f, 0.72f, -2.35f, -8.62f, 0.98f}, {13.4f, 0.8f, -3.35f, -8.75f, 0.86f}}, tile);
    Shape tail = Wing(
        {{0, 0, -5.6f, -9.2f, 0.35f}, {2.6f, 0, -7.6f, -10.4f, 0.2f}, {3.8f, 0, -8.9f, -10.9f, 0.1f}}, tile);
    // The fin is made lying flat with its root at the origin. It has to be turned before it is
    // moved, or it would swing round the middle of the ship.
    tail = tail.Turned('z', 78).Moved(12.8f, 0.8f, 0);
    return {"right wing",
            {{sand, wing}, {umber, tail.Add(stripe)}},
            {},
            Wing({{10.3f, 0.67f, -0.56f, -9.83f, 1.67f}, {17.5f, 1.6f, -7, -10, 0.4f}}, tile),
            At(13, 0.8f, -5)};
}

ModelPart RightEngines() {
    const Shape wing = Wing({{2.4f, 0.2f, 6.6f, -8.8f, 2}, {9, 0.5f, 0.2f, -8.2f, 1.25f}, breakLine}, tile);
    Shape engines, glows, nozzles;
    for (const auto& [x, y, z] : {N5mVector{5.4f, 0.35f, 0}, N5mVector{8.9f, 0.5f, 0.4f}}) {
        engines.Add(
            Lathe({{-9.4f, 0.8f}, {-8.4f, 1.1f}, {-2, 1.15f}, {2.2f, 0.95f}, {2.6f, 0.82f}, {1.2f, 0.7f}}, 20,
                  tile)
                .Moved(x, y, z));
        // The outer engine sits 0.4 farther ahead, so the end at -10.6 comes to -10.2 there: the
        // points for the flames depend on these numbers.
        nozzles.Add(
            Lathe({{-9, 0.95f}, {-10.6f, 0.75f}, {-10.65f, 0.66f}, {-9.6f, 0.68f}}, 20, 2).Moved(x, y, z));
        glows.Add(Lathe({{-9.65f, 0.66f}, {-9.8f, 0.4f}, {-9.9f, 0.02f}}, 20, 1).Moved(x, y, z));
    }
    return {"right engines",
            {{sand, engines.Add(wing)}, {machinery, nozzles}, {fire, glows}},
            {},
            Wing({{2.4f, 0.2f, 6.6f, -9.5f, 2.2f},
                  {9, 0.5f, 0.6f, -9.8f, 1.9f},
                  {10.3f, 0.67f, -0.56f, -9.83f, 1.67f}},
                 tile),
            At(6.5f, 0.4f, -3)};
}

ModelPart Turret() {
    const Shape dome =
        Lathe({{0, 1.25f}, {0.35f, 1.2f}, {0.8f, 0.85f}, {0.95f, 0.3f}}, 20, 3).Turned('x', -90);
    Shape guns = Lathe({{-0.4f, 0.2f}, {0.8f, 0.2f}, {1, 0.11f}, {3.3f, 0.09f}, {3.4f, 0.04f}}, 10, 3)
                     .Moved(0.32f, 0, 0);
    guns.Add(guns.Mirrored());
    // Added after the mirroring, so that the block between the two barrels is there once.
    guns.Add(Box(1, 0.5f, 0.8f, 3, 0.1f));
    // The surfaces and the points given with At both use these, so changing them here moves the
    // turret as a whole.
    const float y = 1.95f, z = -3.4f;
    const ModelPart cover{"turret dome", {{umber, dome.Moved(0, y, z)}}, {}, {}, At(0, y, z)},
        barrel{"turret barrel", {{machinery, guns.Moved(0, y + 0.6f, z)}}, {}, {}, At(0, y + 0.6f, z)};
    return {"turret tower", {}, {cover, barrel}, Box(2, 1, 2, tile).Moved(0, y + 0.5f, z), At(0, y, z)};
}

} // namespace

ModelPart Pelican() {
    const ModelPart wing = RightWing(), engines = RightEngines();
    return {"Pelican",
            {},
            {Mirrored(wing, "left wing"), wing, Mirrored(engines, "left engines"), engines, Turret(), Hull()},
            {},
            {}};
}
