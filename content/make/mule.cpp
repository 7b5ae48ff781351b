/*
 * Builds a freighter from a bridge, a spine, engines and six containers, and its wreck from the
 * same parts. Each part is shaped in the ship's own coordinates, with Z ahead and Y up, and most
 * also name their middle as their place. Mule joins them as they are. Wreck passes them to Fallen,
 * which takes a part back to its middle, turns it and lays it on ground where Z is up. A changed
 * part therefore changes both models.
 */
#include "content/make/models.h"

#include <cmath>

using namespace surfaces;

// Points for the ship's description:
//   flames (+-2.6, +-2.6, -33), what touches first: bridge (0, 0, 33.5), containers (+-10, +-4, 15) and
//   (+-10, +-4, -17), engines (+-4, +-4, -33)

namespace {

constexpr float tile = 11;
const Surface striped{"COVERING", {"stripes.txb", "plates_bumps.txb"}};

ModelPart Bridge() {
    const Shape body = Body({{33.5f, 1.6f, 0.7f, 1.2f, -0.3f, 3.4f},
                             {31, 3, 2, 2, 0, 4},
                             {26, 3.5f, 2.8f, 2.6f, 0.2f, 4.4f},
                             {20, 3.2f, 2.6f, 2.4f, 0.2f, 4.4f},
                             {17.5f, 2, 1.6f, 1.6f, 0, 4}},
                            tile);
    Shape details = Box(4.6f, 1.1f, 3.2f, 4, 0.2f).Moved(0, 3.1f, 24.4f);
    // A lathe's shape runs along Z; the turn by -90 degrees sets the masts upright along Y.
    details.Add(Lathe({{0, 0.14f}, {4.4f, 0.05f}}, 8, 3).Turned('x', -90).Moved(1.3f, 3.5f, 22.5f)); // masts
    details.Add(Lathe({{0, 0.14f}, {3, 0.05f}}, 8, 3).Turned('x', -90).Moved(-1.3f, 3.5f, 21.9f));
    details.Add(Lathe({{0, 0.2f}, {0.3f, 1.1f}, {0.6f, 1.4f}, {0.5f, 1.2f}, {0.2f, 0.1f}}, 18, 3)
                    .Turned('x', -40)
                    .Moved(0, 3.9f, 19.5f));
    const Shape windows = Box(4.4f, 0.75f, 0.5f, 4, 0.1f).Turned('x', 24).Moved(0, 1.55f, 31.3f);
    Shape lights;
    for (const float x : {-3.3f, 3.3f})
        lights.Add(Box(0.3f, 0.3f, 1.4f, 2).Moved(x, -0.6f, 27));
    return {"bridge",
            {{inhabited, body}, {machinery, details}, {glass, windows}, {lamps, lights}},
            {},
            Box(6.6f, 5.6f, 15.5f, tile).Moved(0, 0.1f, 25.5f),
            At(0, 0, 25)};
}

ModelPart Spine() {
    Shape beams;
    // The beams reach from -23 to 19, so they end inside the bridge, which begins at 17.5, and the
    // engines, which begin at -21.
    for (const float x : {-1.1f, 1.1f})
        for (const float y : {-1.1f, 1.1f})
            beams.Add(Box(0.5f, 0.5f, 42, 5, 0.1f).Moved(x, y, -2));
    Shape ribs;
    for (int i = 0; i <= 10; ++i) {
        const float z = -22 + 4 * static_cast<float>(i);
        ribs.Add(Box(3, 3, 0.5f, 4, 0.12f).Moved(0, 0, z));
        // True for 1, 5 and 9, so the arms are at z = -18, -2 and 14.
        if (i % 4 == 1) // the arms that hold the containers
            ribs.Add(Box(8, 0.8f, 1.2f, 4, 0.15f).Moved(0, 0, z));
    }
    const Shape pipes = Lathe({{-22, 0.55f}, {18, 0.55f}}, 10, 5);
    return {
        "spine", {{hull, beams}, {machinery, ribs.Add(pipes)}}, {}, Box(3, 3, 42, tile).Moved(0, 0, -2), {}};
}

ModelPart Freight(const char* name, float side, float z) {
    // The box reaches from 2.4 to 9.8 metres off the middle, and its ribs to 10.05. Rows stand 11
    // metres apart and a box is 9.4 long, which leaves gaps of 1.6.
    const float x = side * 6.1f;
    const Shape box = Box(7.4f, 7.4f, 9.4f, tile, 0.35f).Moved(x, 0, z);
    Shape ribs;
    for (const float offset : {-4.5f, -1.5f, 1.5f, 4.5f})
        ribs.Add(Box(7.9f, 7.9f, 0.5f, 4, 0.3f).Moved(x, 0, z + offset));
    return {name,
            {{striped, box}, {machinery, ribs}},
            {},
            Box(7.9f, 7.9f, 9.6f, tile).Moved(x, 0, z),
            At(x, 0, z)};
}

ModelPart Engines() {
    Shape block = Body({{-21, 2.2f, 2.2f, 2.2f, 0, 5},
                        {-23, 4.4f, 4.2f, 4.2f, 0, 5},
                        {-28.6f, 4.4f, 4.2f, 4.2f, 0, 5},
                        {-30, 3.6f, 3.4f, 3.4f, 0, 5}},
                       tile, 24, 2);
    Shape nozzles, glows;
    for (const float x : {-2.6f, 2.6f})
        for (const float y : {-2.6f, 2.6f}) {
            // The outline goes back along the outside to the rim at -33.1, then forward inside to
            // -31. The glow closes the nozzle just behind that, so the fire lies about two metres
            // deep.
            nozzles.Add(
                Lathe({{-28, 1.1f}, {-30.4f, 1.2f}, {-33, 1.75f}, {-33.1f, 1.6f}, {-31, 1.05f}}, 24, 3)
                    .Moved(x, y, 0));
            glows.Add(Lathe({{-31.05f, 1.05f}, {-31.2f, 0.6f}, {-31.3f, 0.02f}}, 24, 1).Moved(x, y, 0));
        }
    Shape tanks;
    // With a radius of 1.3 round 5.4, the tanks are sunk 0.3 metres into the block's side at 4.4.
    for (const float side : {-1.0f, 1.0f})
        tanks.Add(Lathe({{-28, 0.3f}, {-27.4f, 1.3f}, {-23.4f, 1.3f}, {-22.8f, 0.3f}}, 18, 5)
                      .Moved(side * 5.4f, 0, 0));
    return {"engines",
            {{hull, block}, {machinery, nozzles}, {fire, glows}, {paint, tanks}},
            {},
            Box(9.6f, 8.4f, 12, tile).Moved(0, 0, -27),
            At(0, 0, -27)};
}

} // namespace

ModelPart Mule() {
    return {"Mule",
            {},
            {Bridge(), Spine(), Engines(), Freight("freight 1", -1, 10), Freight("freight 2", 1, 10),
             Freight("freight 3", -1, -1), Freight("freight 4", 1, -1), Freight("freight 5", -1, -12),
             Freight("freight 6", 1, -12)},
            {},
            {}};
}

namespace {

// As it lies on the ground, where Z is up: its middle at a place, turned about three axes.
ModelPart Fallen(const ModelPart& part, const N5mVector& degrees, const N5mVector& place) {
    const N5mVector middle = part.place.t;
    // The order matters: turned before it is brought to its middle, a part would swing round the
    // ship's origin and land elsewhere. The 90 degrees bring Y up to Z; the rest is how it tilts
    // and lies. The volume takes the same steps, so it stays with what is seen.
    const auto lay = [&](const Shape& shape) {
        return shape.Moved(-middle.x, -middle.y, -middle.z)
            .Turned('x', 90 + degrees.x)
            .Turned('y', degrees.y)
            .Turned('z', degrees.z)
            .Moved(place.x, place.y, place.z);
    };
    ModelPart fallen{part.name, {}, {}, lay(part.volume), {}};
    // The test for hull.txb also meets the bridge's cover with lit windows, so umber takes their
    // light away as well.
    for (const auto& [surface, shape] : part.meshes)
        if (surface.textures.back() != "lamps.tga") // they are out
            fallen.meshes.push_back({surface.textures[0] == "hull.txb" ? umber : surface, lay(shape)});
    return fallen;
}

} // namespace

ModelPart Wreck() {
    Shape embers;
    // Nine heaps, 4.4 metres apart from -20 to 15.2. Sines scatter them instead of chance, so the
    // wreck is the same each time.
    for (int i = 0; i < 9; ++i) {
        const auto along = static_cast<float>(i);
        embers.Add(Box(2.6f, 1.8f, 0.5f, 2)
                       .Turned('z', 47.0 * i)
                       .Moved(4 * std::sin(along * 2.4f), 4.4f * along - 20, 0.6f + 0.2f * std::sin(along)));
    }
    // Fallen takes each container back to its middle, so the side and z given to Freight make no
    // difference here; only the last two vectors decide how and where it lies.
    return {"Wreck",
            {{fire, embers}},
            {Fallen(Engines(), {9, 14, 12}, {-2, -29, 2.6f}), Fallen(Spine(), {5, 8, -4}, {0, -1, 2.2f}),
             Fallen(Bridge(), {-17, -24, 31}, {7, 28, 1.4f}),
             Fallen(Freight("freight 1", -1, 10), {4, 21, 40}, {-19, 14, 2.4f}),
             Fallen(Freight("freight 2", 1, -1), {-3, 3, -15}, {7, -3, 3}),
             Fallen(Freight("freight 3", 1, -12), {12, -38, 74}, {21, -17, 1.8f})},
            {},
            {}};
}
