#include "content/make/models.h"

#include <cmath>

using namespace surfaces;

// What the ball game is played with. The field is a thousand metres high, and Z is its up.

namespace {

constexpr float height = 1000, tile = 40;

// A mast with a lamp every hundred metres.
ModelPart Mast(const char* name, float radius, const Surface& light) {
    const Shape pole =
        Lathe({{0, 3 * radius}, {20, radius}, {height - 10, radius}, {height, 0.4f * radius}}, 12, tile);
    Shape lights;
    for (float z = 100; z < height; z += 100)
        lights.Add(Ring(radius + 2, 4, 12, 12, tile).Moved(0, 0, z));
    return {name, {{{"COVERING", {"stripes.txb", "plates_bumps.txb"}}, pole}, {light, lights}}, {}, {}, {}};
}

} // namespace

ModelPart FieldCorner() { return Mast("ygol_01", 8, lamps); }

ModelPart GoalPost() { return Mast("vorotina_01", 12, {"COVERING", {"black.tga", "", "yellow_lamps.tga"}}); }

ModelPart GameBall() {
    constexpr float radius = 50;
    std::vector<Turning> profile;
    for (int i = 0; i <= 16; ++i) {
        const float angle = (static_cast<float>(i) / 16 - 0.5f) * 3.14159265f;
        profile.push_back({radius * std::sin(angle), radius * std::cos(angle)});
    }
    Shape seams = Ring(radius - 0.5f, 3, 5, 48, tile);
    seams.Add(Ring(radius - 0.5f, 3, 5, 48, tile).Turned('x', 90));
    seams.Add(Ring(radius - 0.5f, 3, 5, 48, tile).Turned('y', 90));
    return {"Ball_01",
            {{{"COVERING", {"hull.txb", "plates_bumps.txb"}, 180}, Lathe(profile, 32, tile)}, {lamps, seams}},
            {},
            {},
            {}};
}
