#include "content/make/models.h"

using namespace surfaces;

// Gates of a race track, 600 metres wide. Ships fly along Z.

namespace {

constexpr float radius = 300, tile = 40;

// One of the lamps is lit: the game knows them by these names.
ModelPart Lamps(const char* colour) {
    const Surface lit{"COVERING", {"black.tga", "", std::string(colour) + "_lamps.tga"}};
    Shape lights = Ring(radius - 9, 6, 10, 48, tile);
    lights.Add(RoundIt(Box(16, 40, 12, tile).Moved(radius + 16, 0, 0), 12, 15));
    return {colour, {{lit, lights}}, {}, {}, {}};
}

ModelPart Frame() {
    Shape ring = Ring(radius, 10, 16, 48, tile);
    const Shape blocks = RoundIt(Box(34, 64, 40, tile, 6).Moved(radius + 8, 0, 0), 12);
    return {"frame", {{hull, ring}, {{"COVERING", {"stripes.txb", "plates_bumps.txb"}}, blocks}}, {}, {}, {}};
}

} // namespace

ModelPart StartGate() {
    return {"Start", {}, {Frame(), Lamps("red"), Lamps("green"), Lamps("yellow")}, {}, {}};
}

ModelPart TrackGate() { return {"CheckPoint", {}, {Frame(), Lamps("red"), Lamps("green")}, {}, {}}; }

ModelPart FinishGate() {
    ModelPart second = Frame();
    second.name = "second frame";
    for (ModelPart::Covered& mesh : second.meshes)
        mesh.shape = mesh.shape.Moved(0, 0, 90);
    return {
        "Finish", {{lamps, Ring(radius - 4, 8, 60, 48, tile).Moved(0, 0, 45)}}, {Frame(), second}, {}, {}};
}

// Between the gates. The game gives it its size and its colour.
ModelPart TrackRing() {
    return {"Donut01_OBJT", {{{"DEFAULT", {"lamps.tga"}}, Ring(radius, 7, 3, 40, tile)}}, {}, {}, {}};
}
