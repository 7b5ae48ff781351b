#include "content/make/models.h"

using namespace surfaces;

// What shops show of a gun or a device: a metre or two long, with its muzzle ahead.

namespace {

constexpr float tile = 0.8f;

// The foot by which a ship holds it.
Shape Mount(float width, float length) {
    Shape mount = Box(width, 0.12f, length, tile, 0.02f).Moved(0, -0.42f, 0);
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
    const Shape glow = Box(0.52f, 0.05f, 0.7f, tile).Moved(0, -0.05f, -0.4f);
    return {"BoltGun",
            {{paint, housing}, {machinery, barrels.Add(Mount(0.36f, 0.9f))}, {lamps, glow}},
            {},
            {},
            {}};
}

ModelPart Device() {
    const Shape dish =
        Lathe({{0.02f, 0.08f}, {0.1f, 0.38f}, {0.26f, 0.62f}, {0.29f, 0.62f}, {0.13f, 0.36f}, {0.06f, 0.04f}},
              28, tile)
            .Turned('x', -35);
    Shape arms = Lathe({{0, 0.025f}, {0.5f, 0.015f}}, 8, tile).Turned('x', -35);
    arms.Add(Box(0.1f, 0.36f, 0.1f, tile).Moved(0, -0.2f, 0)).Add(Mount(0.5f, 0.5f));
    const Shape tip = Lathe({{0.48f, 0.05f}, {0.56f, 0.05f}}, 12, tile).Turned('x', -35);
    return {"Device", {{steel, dish}, {machinery, arms}, {lamps, tip}}, {}, {}, {}};
}
