#include "content/make/models.h"
#include "content/make/steps.h"

using namespace surfaces;

// What moves or can be used in rooms: x ahead, z up, on the floor.

namespace {

// Carries crates round the hangar, and warns of itself.
ModelPart Cart() {
    Shape frame = Box(2.8f, 1.3f, 0.22f, 2, 0.05f).Moved(0, 0, 0.5f), wheels;
    frame.Add(Box(0.7f, 1.2f, 0.7f, 2, 0.08f).Moved(1.05f, 0, 0.9f));
    for (const float x : {-0.9f, 0.95f})
        wheels.Add(Lathe({{-0.68f, 0.28f}, {0.68f, 0.28f}}, 14, 1).Turned('x', 90).Moved(x, 0, 0.28f));
    const Shape load = Box(1.5f, 1.1f, 0.9f, 2, 0.04f).Moved(-0.5f, 0, 1.06f);
    const Shape lamp = Lathe({{1.25f, 0.09f}, {1.38f, 0.09f}, {1.42f, 0.04f}}, 10, 1).Moved(1.05f, 0, 0);
    return {"Cart", {{paint, frame}, {machinery, wheels}, {teal, load}, {yellowNeon, lamp}}, {}, {}, {}};
}

// Looks for crumbs under the stools.
ModelPart Sweeper() {
    const Shape body = Lathe({{0.02f, 0.2f}, {0.05f, 0.23f}, {0.11f, 0.23f}, {0.14f, 0.17f}}, 20, 1);
    const Shape eye = Lathe({{0.13f, 0.06f}, {0.165f, 0.05f}, {0.18f, 0.01f}}, 12, 1).Moved(0.08f, 0, 0);
    return {"Sweeper", {{steel, body}, {lamps, eye}}, {}, {}, {}};
}

// A screen on a foot, which shows whoever stands before the eye of this model.
ModelPart Videophone() {
    constexpr float x = 0.3f, low = 0.16f, high = 0.61f, front = 0.035f;
    Shape frame = Box(0.68f, 0.06f, 0.54f, 1, 0.02f).Moved(0, 0, 0.385f);
    frame.Add(Lathe({{0, 0.15f}, {0.02f, 0.15f}, {0.04f, 0.03f}, {0.14f, 0.03f}}, 14, 1));
    const Corner a{{-x, front, low}, 0, 1}, b{{x, front, low}, 1, 1}, c{{x, front, high}, 1, 0},
        d{{-x, front, high}, 0, 0};
    return {"Videophone",
            {{machinery, frame}},
            {{"screen", {{{"DEFAULT", {"white.tga"}}, {{{a, b, c}, {a, c, d}}}}}, {}, {}, {}}},
            {},
            {}};
}

} // namespace

void MakeRoomThings(const Path& game) {
    const Path folder = game / "Models" / "Harbour";
    WriteBytes(folder / "Cart.n5t", WriteModel(Cart()));
    WriteBytes(folder / "Sweeper.n5t", WriteModel(Sweeper()));
    const ModelView eye{"eye", {0, 1000, 1.64f}, {0, 1001, 1.6f}, 0.55f}; // far from everybody in the room
    WriteBytes(folder / "Videophone.n5t", WriteModel(Videophone(), &eye));
}
