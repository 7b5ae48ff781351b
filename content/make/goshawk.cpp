/*
 * Builds the fighter as a tree of parts, with lengths along z from the nose at 12 back to the
 * nozzles at -12. A wing and an engine are modelled for the right side, and the left ones are
 * mirrored copies, so a change on the right reaches both sides. The hull lies across the middle
 * and mirrors its own plates and guns while it is being put together. Each part pairs shapes with
 * surfaces and adds a plainer outline of itself, which has to be kept in step by hand.
 */
#include "content/make/models.h"

using namespace surfaces;

// Points for the ship's description:
//   flames (+-3.1, 0.55, -12), muzzles (+-8.9, -0.3, 7.9) and (+-0.75, -0.75, 11.4)
//   what touches first: nose (0, -0.5, 12), wing tips (+-9.3, -0.3, 3.8), fins (+-5.2, 4.4, -12), belly
//   (0, -1.5, 2) and (+-2, -1.5, -7)

namespace {

constexpr float tile = 8;
// The engine's axis. The whole engine is modelled round x = 0, y = 0 and moved here last, which is
// also where the flames in the list above sit.
constexpr float engineX = 3.1f, engineY = 0.55f;

ModelPart Hull() {
    // Rows run from nose to tail. The first number is z and the last of the five plain ones the
    // height of the middle: 12 and -0.5 give the nose point listed above.
    const Shape body = Body({{12, 0.3f, 0.15f, 0.2f, -0.5f},
                             {10.4f, 0.85f, 0.42f, 0.5f, -0.4f, 3},
                             {7.5f, 1.5f, 0.8f, 0.9f, -0.2f, 3.6f},
                             {3, 2.2f, 1.25f, 1.15f, 0, 4},
                             {-2, 2.5f, 1.4f, 1.25f, 0.1f, 4.2f},
                             {-7, 2.2f, 1.2f, 1.15f, 0.15f, 4},
                             {-10.6f, 1.4f, 0.8f, 0.8f, 0.15f, 3}},
                            tile);
    // Armour laid over the shoulders and the back.
    Shape plates = Box(1.5f, 0.3f, 5, tile, 0.12f).Turned('z', -24).Moved(1.75f, 1.12f, 0.4f);
    plates.Add(Box(1.3f, 0.3f, 4, tile, 0.12f).Turned('z', -24).Moved(1.6f, 1.16f, -5.2f));
    // Mirroring copies what has been added so far, so both boxes must come before it and the
    // spine, which lies on the middle, after it; otherwise the spine would be there twice.
    plates.Add(plates.Mirrored());
    plates.Add(Body({{1.4f, 0.45f, 0.2f, 0.4f, 1.2f},
                     {-0.5f, 0.7f, 0.8f, 0.5f, 1.2f, 3},
                     {-7, 0.55f, 0.55f, 0.5f, 1.15f, 3},
                     {-10.8f, 0.2f, 0.1f, 0.3f, 0.9f}},
                    tile, 16));
    // The profile turns back inside from 3.2 to 2.6 to leave a bore. Moved by 8.2, its front end
    // lies at 11.4, the muzzle listed above.
    Shape guns =
        Lathe({{-3, 0.22f}, {0, 0.24f}, {0.4f, 0.13f}, {3.2f, 0.11f}, {3.2f, 0.05f}, {2.6f, 0.05f}}, 10, 3)
            .Moved(0.75f, -0.75f, 8.2f);
    guns.Add(Box(0.8f, 0.35f, 3.4f, 3, 0.1f).Moved(1.2f, -1.15f, -2));
    guns.Add(Box(0.4f, 0.3f, 2.2f, 3, 0.1f).Moved(1.9f, -0.9f, 4.2f));
    guns.Add(guns.Mirrored());
    // Added after the mirroring because it sits on the middle line.
    guns.Add(Box(1.6f, 1, 0.6f, 3, 0.12f).Moved(0, 0.15f, -10.6f));
    const Shape canopy = Body({{7.2f, 0.15f, 0.05f, 0.2f, 0.42f},
                               {5.8f, 0.6f, 0.42f, 0.3f, 0.6f, 2.4f},
                               {4, 0.78f, 0.72f, 0.4f, 0.85f, 2.4f},
                               {2, 0.6f, 0.5f, 0.4f, 1.05f, 2.4f}},
                              tile, 20);
    Shape frame;
    // Two hoops, 0.16 long, a little wider than the canopy so that they stand out of the glass.
    for (const float z : {5.2f, 3.6f})
        frame.Add(
            Body({{z + 0.08f, 0.82f, 0.74f, 0.4f, 0.78f, 2.4f}, {z - 0.08f, 0.82f, 0.74f, 0.4f, 0.78f, 2.4f}},
                 tile, 20, 1));
    return {
        "hull",
        {{steel, body}, {teal, plates}, {machinery, guns.Add(frame)}, {glass, canopy}},
        {},
        Body(
            {{12, 0.3f, 0.2f, 0.3f, -0.5f}, {3, 2.3f, 1.9f, 1.2f, 0, 3.6f}, {-10.6f, 1.8f, 1.4f, 1, 0.1f, 3}},
            tile, 8, 1),
        {}};
}

// Swept forward, with a gun in the tip.
ModelPart RightWing() {
    const Shape wing = Wing(
        {{1.8f, 0, 2.6f, -7.6f, 0.95f}, {5, -0.1f, 2.2f, -4.8f, 0.6f}, {8.9f, -0.3f, 3.6f, -0.6f, 0.32f}},
        tile);
    // The strip follows the wing's rear edge. At x = 4.6 that edge is at about z = -5.15, and the
    // strip runs from -4.6 to -5.6 across it.
    const Shape edge = Wing({{4.6f, -0.09f, -4.6f, -5.6f, 0.3f}, {8.6f, -0.29f, -0.5f, -1.7f, 0.16f}}, tile);
    const Shape pod =
        Lathe({{-2.8f, 0.12f}, {-2.2f, 0.42f}, {2.6f, 0.5f}, {3.6f, 0.38f}, {3.8f, 0.2f}}, 14, 4);
    // It starts at 3.4, inside the pod that ends at 3.8, so no gap shows. Its front at 7.9 is the
    // muzzle listed above.
    const Shape gun = Lathe(
        {{3.4f, 0.17f}, {7.2f, 0.14f}, {7.25f, 0.22f}, {7.9f, 0.22f}, {7.9f, 0.09f}, {7, 0.08f}}, 12, 3);
    // The plain outline reaches x = 9.3, past the wing's last row at 8.9, to take in the pod.
    return {"right wing",
            {{steel, wing},
             {teal, edge},
             {steel, pod.Moved(8.9f, -0.3f, 0)},
             {machinery, gun.Moved(8.9f, -0.3f, 0)}},
            {},
            Wing({{1.8f, 0, 2.6f, -7.6f, 0.9f}, {9.3f, -0.3f, 4, -2.6f, 0.8f}}, tile),
            At(5, -0.1f, -1.5f)};
}

ModelPart RightEngine() {
    const Shape casing = Lathe({{-10.6f, 0.82f},
                                {-9.6f, 1.05f},
                                {-5, 1.3f},
                                {-0.5f, 1.25f},
                                {1.5f, 1.02f},
                                {1.9f, 0.9f},
                                {1.8f, 0.8f},
                                {0.3f, 0.7f}},
                               24, tile);
    Shape nozzle = Lathe({{-10.2f, 0.95f}, {-12, 0.76f}, {-12.05f, 0.68f}, {-10.9f, 0.7f}}, 24, 2);
    // Closes the nozzle from within: it begins at -10.95 with radius 0.68, just behind the
    // nozzle's inner end at -10.9.
    const Shape glow = Lathe({{-10.95f, 0.68f}, {-11.1f, 0.4f}, {-11.2f, 0.02f}}, 24, 1);
    Shape rings;
    for (const float z : {-8.2f, -6.0f, -2.6f})
        rings.Add(Ring(1.24f, 0.16f, 0.3f, 24, 3).Moved(0, 0, z));
    Shape fin = Wing(
        {{0, 0, -5, -10.6f, 0.32f}, {2.2f, 0, -7.4f, -11.4f, 0.22f}, {3.9f, 0, -9.6f, -12.4f, 0.1f}}, tile);
    // Turned first, about the engine's axis, and then moved. A tip 3.9 out ends about 1.8 to the
    // side and 3.4 up, and the root stays sunk in the casing, which is 1.3 thick at z = -5.
    fin = fin.Turned('z', 62).Moved(0.25f, 0.9f, 0);
    Shape low = Wing({{0, 0, -6.5f, -9.8f, 0.22f}, {1.7f, 0, -8.6f, -10.6f, 0.1f}}, tile);
    low = low.Turned('z', -62).Moved(0.3f, -0.9f, 0);
    return {"right engine",
            {{steel, casing.Moved(engineX, engineY, 0)},
             {machinery, nozzle.Add(rings).Moved(engineX, engineY, 0)},
             {fire, glow.Moved(engineX, engineY, 0)},
             {teal, fin.Add(low).Moved(engineX, engineY, 0)}},
            {},
            Lathe({{-12, 0.8f}, {-5, 1.3f}, {1.9f, 1}}, 8, tile).Moved(engineX, engineY, 0),
            At(engineX, engineY, -5.5f)};
}

} // namespace

ModelPart Goshawk() {
    const ModelPart wing = RightWing(), engine = RightEngine();
    return {"Goshawk",
            {},
            {Mirrored(wing, "left wing"), wing, Mirrored(engine, "left engine"), engine, Hull()},
            {},
            {}};
}
