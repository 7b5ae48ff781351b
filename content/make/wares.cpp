/*
 * Builds the models from simple solids: boxes, rings, and profiles turned on a lathe. Each
 * function gathers its solids into one Shape per surface and returns them as a named ModelPart,
 * with Z running ahead and the origin near the middle. A profile lists pairs of a place along Z
 * and a radius. Parts are made round the origin, then turned, then moved, and since turning goes
 * round the origin too, that order matters throughout.
 */
#include "content/make/models.h"

using namespace surfaces;

// What shops show of a gun or an upgrade: a metre or two long, with its muzzle ahead.

namespace {

// Every box, ring and lathe gets the same value, so that surfaces keep one scale across all
// models.
constexpr float tile = 0.8f;

// The foot by which a ship holds it.
Shape Mount(float width, float length) {
    Shape mount = Box(width, 0.12f, length, tile, 0.02f).Moved(0, -0.42f, 0);
    // The post reaches from -0.40 to -0.16 and the foot from -0.48 to -0.36, so they overlap by
    // 0.04 and no gap shows.
    return mount.Add(Box(width * 0.5f, 0.24f, length * 0.6f, tile, 0.02f).Moved(0, -0.28f, 0));
}

} // namespace

ModelPart BeamGun() {
    const Shape housing = Body({{-0.95f, 0.12f, 0.12f, -0.12f},
                                {-0.8f, 0.2f, 0.2f, -0.2f},
                                {0.35f, 0.2f, 0.18f, -0.2f},
                                {0.6f, 0.1f, 0.1f, -0.1f}},
                               tile);
    Shape barrel = Lathe({{0.5f, 0.06f}, {1.5f, 0.05f}, {1.5f, 0.02f}}, 16, tile);
    for (const float z : {0.75f, 0.95f, 1.15f})
        barrel.Add(Ring(0.1f, 0.05f, 0.06f, 16, tile).Moved(0, 0, z));
    const Shape lens = Lathe({{1.44f, 0.045f}, {1.49f, 0.03f}}, 12, tile)
                           .Add(Box(0.42f, 0.03f, 0.5f, tile).Moved(0, 0.02f, -0.2f));
    return {
        "BeamGun", {{hull, housing}, {machinery, barrel.Add(Mount(0.3f, 0.8f))}, {lamps, lens}}, {}, {}, {}};
}

ModelPart BoltGun() {
    Shape housing = Box(0.5f, 0.4f, 1.1f, tile, 0.06f).Moved(0, 0, -0.4f);
    // A drum lying across the top: the lathe works along Z, and a quarter turn about Y lays it
    // along X. Moved first, it would swing round the origin and end up beside the housing.
    housing.Add(Lathe({{-0.14f, 0.24f}, {0.14f, 0.24f}}, 20, tile).Turned('y', 90).Moved(0, 0.2f, -0.45f));
    Shape barrels;
    for (const float x : {-0.13f, 0.13f})
        barrels.Add(Lathe({{0.1f, 0.09f},
                           {0.5f, 0.09f},
                           {0.55f, 0.055f},
                           {1.2f, 0.055f},
                           {1.2f, 0.085f},
                           {1.45f, 0.085f},
                           {1.45f, 0.04f}},
                          14, tile)
                        .Moved(x, 0, 0));
    // Is 0.02 wider than the housing, so that a strip of light stands out by 0.01 on either side.
    const Shape glow = Box(0.52f, 0.05f, 0.7f, tile).Moved(0, -0.05f, -0.4f);
    return {"BoltGun",
            {{paint, housing}, {machinery, barrels.Add(Mount(0.36f, 0.9f))}, {lamps, glow}},
            {},
            {},
            {}};
}

// ---- Upgrades

namespace {

ModelPart Ear() {
    const Shape dish =
        Lathe({{0.02f, 0.08f}, {0.1f, 0.38f}, {0.26f, 0.62f}, {0.29f, 0.62f}, {0.13f, 0.36f}, {0.06f, 0.04f}},
              28, tile)
            .Turned('x', -35);
    // Dish, arm and tip are each turned by the same -35 degrees and so stay on one axis. The post
    // and the mount are added after the turn, which keeps them upright.
    Shape arms = Lathe({{0, 0.025f}, {0.5f, 0.015f}}, 8, tile).Turned('x', -35);
    arms.Add(Box(0.1f, 0.36f, 0.1f, tile).Moved(0, -0.2f, 0)).Add(Mount(0.5f, 0.5f));
    const Shape tip = Lathe({{0.48f, 0.05f}, {0.56f, 0.05f}}, 12, tile).Turned('x', -35);
    return {"Ear", {{steel, dish}, {machinery, arms}, {lamps, tip}}, {}, {}, {}};
}

// A dark crystal between two coils.
ModelPart Cloak() {
    const Shape crystal = Lathe({{-0.5f, 0.05f}, {-0.2f, 0.34f}, {0.2f, 0.34f}, {0.5f, 0.05f}}, 6, tile);
    Shape frame = Mount(0.5f, 0.9f);
    for (const float z : {-0.55f, 0.55f})
        frame.Add(Ring(0.4f, 0.1f, 0.12f, 24, tile).Moved(0, 0, z));
    // RoundIt sets three copies 120 degrees apart about Z. The bar has to be moved off the axis
    // first, or all three would coincide; 0.4 is the radius of the coils and 1.1 the distance
    // between them.
    frame.Add(RoundIt(Box(0.05f, 0.05f, 1.1f, tile).Moved(0, 0.4f, 0), 3, 60));
    const Shape glow = Ring(0.43f, 0.03f, 0.05f, 24, tile);
    return {"Cloak", {{umber, crystal}, {machinery, frame}, {lamps, glow}}, {}, {}, {}};
}

// Two eyes that look down.
ModelPart Eyes() {
    Shape tubes, lenses;
    for (const float x : {-0.27f, 0.27f}) {
        tubes.Add(
            Lathe(
                {{-0.4f, 0.14f}, {0.2f, 0.16f}, {0.28f, 0.24f}, {0.5f, 0.24f}, {0.5f, 0.19f}, {0.42f, 0.17f}},
                20, tile)
                .Moved(x, 0, 0));
        lenses.Add(Lathe({{0.41f, 0.18f}, {0.46f, 0.1f}}, 20, tile).Moved(x, 0, 0));
    }
    tubes.Add(Box(0.4f, 0.12f, 0.3f, tile, 0.02f));
    // Tubes and lenses are turned alike so that the glass stays in its tube, while the mount stays
    // level.
    return {"Eyes",
            {{sand, tubes.Turned('x', 25)}, {lamps, lenses.Turned('x', 25)}, {machinery, Mount(0.4f, 0.6f)}},
            {},
            {},
            {}};
}

ModelPart Plates() {
    Shape plates, bolts;
    for (int i = 0; i < 3; ++i) {
        // Three steps: the lowest plate is at -0.2 and 0.14 ahead, the middle one at the origin,
        // the highest at 0.2 and 0.14 behind.
        const float up = 0.2f * static_cast<float>(i) - 0.2f, back = -0.14f * static_cast<float>(i) + 0.14f;
        plates.Add(Box(1.3f, 0.07f, 0.9f, tile, 0.03f).Moved(0, up, back));
        for (const float x : {-0.55f, 0.55f})
            for (const float z : {-0.35f, 0.35f})
                bolts.Add(Lathe({{-0.06f, 0.045f}, {0.06f, 0.045f}}, 6, tile)
                              .Turned('x', 90)
                              .Moved(x, up, back + z));
    }
    return {"Plates", {{hull, plates}, {machinery, bolts}}, {}, {}, {}};
}

// An open umbrella without cloth: its ribs carry the field.
ModelPart Umbrella() {
    // A rib of 0.72 leaning 25 degrees ends at 0.72 * cos 25 = 0.65 from the axis and 0.72 * sin
    // 25 = 0.30 behind the hub. The ring and the tips below are placed by these two numbers, so
    // all three change together.
    Shape ribs = RoundIt(Box(0.03f, 0.72f, 0.03f, tile).Moved(0, 0.36f, 0).Turned('x', -25), 10);
    ribs.Add(Ring(0.65f, 0.04f, 0.04f, 30, tile).Moved(0, 0, -0.3f))
        .Add(Lathe({{-0.8f, 0.04f}, {0.1f, 0.04f}}, 12, tile));
    const Shape tips = RoundIt(Box(0.07f, 0.07f, 0.07f, tile).Moved(0, 0.66f, -0.3f), 10)
                           .Add(Lathe({{0.08f, 0.08f}, {0.16f, 0.03f}}, 12, tile));
    // Only now is the whole tipped by 75 degrees, which brings the stick, made along Z, to within
    // 15 degrees of upright.
    return {"Umbrella", {{teal, ribs.Turned('x', -75)}, {lamps, tips.Turned('x', -75)}}, {}, {}, {}};
}

ModelPart Nozzle() {
    const Shape bell = Lathe({{-0.45f, 0.1f},
                              {-0.75f, 0.46f},
                              {-0.78f, 0.5f},
                              {-0.4f, 0.28f},
                              {-0.25f, 0.24f},
                              {0.45f, 0.3f},
                              {0.6f, 0.16f}},
                             24, tile);
    Shape pipes = RoundIt(Box(0.06f, 0.06f, 0.8f, tile).Moved(0, 0.33f, 0.1f), 6);
    pipes.Add(Ring(0.33f, 0.08f, 0.1f, 24, tile).Moved(0, 0, 0.4f)).Add(Mount(0.4f, 0.6f));
    // Sits within the bell, whose inner wall is 0.16 from the axis at -0.5 and widens faster than
    // the flame does.
    const Shape flame = Lathe({{-0.5f, 0.16f}, {-0.56f, 0.2f}}, 20, tile);
    return {"Nozzle", {{steel, bell}, {machinery, pipes}, {fire, flame}}, {}, {}, {}};
}

// The head of a rocket, which looks for its target.
ModelPart Seeker() {
    const Shape head = Lathe({{-0.7f, 0.24f}, {0.15f, 0.24f}, {0.45f, 0.19f}, {0.45f, 0.14f}}, 20, tile);
    Shape rings = Ring(0.25f, 0.04f, 0.08f, 20, tile).Moved(0, 0, -0.55f);
    rings.Add(Ring(0.25f, 0.04f, 0.05f, 20, tile)).Add(Mount(0.3f, 0.7f));
    // Begins 0.05 behind the mouth of the head. Where it passes the mouth at 0.45 its radius is
    // 0.1375, just under the 0.14 of the opening, so hardly a gap is left.
    const Shape eye = Lathe({{0.4f, 0.15f}, {0.52f, 0.12f}, {0.58f, 0.04f}}, 20, tile);
    return {"Seeker", {{paint, head}, {machinery, rings}, {redNeon, eye}}, {}, {}, {}};
}

// A shield against the heat of the air, with its belly ahead.
ModelPart Parasol() {
    const Shape shield =
        Lathe({{-0.1f, 0.8f}, {0.1f, 0.6f}, {0.2f, 0.1f}, {0.14f, 0.1f}, {0.03f, 0.58f}, {-0.16f, 0.78f}}, 28,
              tile);
    Shape struts = RoundIt(Box(0.04f, 0.6f, 0.04f, tile).Moved(0, 0.3f, -0.22f).Turned('x', 12), 6, 30);
    struts.Add(Lathe({{-0.4f, 0.14f}, {0.05f, 0.14f}}, 16, tile));
    return {"Parasol", {{sand, shield}, {machinery, struts}}, {}, {}, {}};
}

ModelPart Tanks() {
    Shape tanks, straps = Mount(0.8f, 0.9f);
    // With a radius of 0.26 at 0.31 from the middle, the tanks leave 0.1 between them.
    for (const float x : {-0.31f, 0.31f}) {
        tanks.Add(Lathe({{-0.75f, 0.04f},
                         {-0.7f, 0.16f},
                         {-0.55f, 0.26f},
                         {0.55f, 0.26f},
                         {0.7f, 0.16f},
                         {0.75f, 0.04f}},
                        20, tile)
                      .Moved(x, 0, 0));
        for (const float z : {-0.35f, 0.35f})
            straps.Add(Ring(0.27f, 0.04f, 0.08f, 20, tile).Moved(x, 0, z));
    }
    return {"Tanks", {{shell, tanks}, {machinery, straps}}, {}, {}, {}};
}

} // namespace

// The functions above can be called from here only, so a new upgrade has to be added to this list
// to be seen elsewhere.
std::vector<ModelPart> Upgrades() {
    return {Ear(), Cloak(), Eyes(), Plates(), Umbrella(), Nozzle(), Seeker(), Parasol(), Tanks()};
}
