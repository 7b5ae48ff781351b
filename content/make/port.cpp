/*
 * Builds the model of the platform from boxes, rings and lathed profiles. The larger parts return
 * their visible meshes, grouped by surface, with a simpler volume that leaves out fine detail, and
 * Port joins them under a root without meshes of its own. Shapes are moved to their final place in
 * the coordinates of the whole platform, even in parts with a frame of their own; there the frame
 * tells where the part's axes lie.
 */
#include "content/make/models.h"

#include <string>

using namespace surfaces;

// A platform that ships land on. Its up is Z. The pads lie where ports have their parking places, two metres
// below the middle of a ship that stands there.

namespace {

constexpr float tile = 60, fineTile = 24;
// Keel is the underside of the first details box in Middle: its top is Roof - 32 = -5 and it is 12
// thick. Change them together, or the hanging gun tower no longer meets it.
constexpr float UpperDeck = 39, LowerDeck = 23.6f, Roof = 27, Keel = -17; // heights

// With its top at a height.
Shape Slab(float width, float length, float thickness, float x, float y, float top, float cutEdge = 2) {
    // The box is centred on its place: top 27 and thickness 34 give the centre 10, so it reaches
    // down to -7.
    return Box(width, length, thickness, tile, cutEdge).Moved(x, y, top - thickness / 2);
}

Shape Column(float radius, float from, float to, float x, float y) {
    return Lathe({{from, radius}, {to, radius}}, 12, fineTile).Moved(x, y, 0);
}

// A ring of lamps round the place of one ship.
Shape Pad(float x, float y, float top) { return Ring(14.5f, 0.8f, 0.5f, 24, 10).Moved(x, y, top); }

ModelPart Middle() {
    const Shape body = Slab(300, 96, 34, -10, 0, Roof, 8);
    Shape details = Slab(220, 60, 12, -10, 0, Roof - 32, 4);
    for (const float x : {-130.0f, -70.0f, -10.0f, 50.0f, 110.0f})
        details.Add(Slab(10, 100, 38, x, 0, Roof + 1, 2));
    details.Add(Lathe({{-40, 3}, {-8, 9}}, 12, fineTile).Moved(-10, 0, 0));
    const Shape landing = Lathe({{Roof - 1, 30}, {Roof + 3, 30}, {Roof + 3, 0.1f}}, 32, tile).Moved(75, 5, 0);
    const Shape lights = Pad(75, 5, Roof + 3);
    // It is 46 thick, so it reaches from 27 down to -19 and takes in the hull, which ends at -7,
    // and the large details box, which ends at -17.
    Shape volume = Slab(300, 96, 46, -10, 0, Roof, 0);
    volume.Add(Lathe({{Roof - 1, 30}, {Roof + 3, 30}}, 12, tile).Moved(75, 5, 0));
    return {
        "hull", {{inhabited, body}, {machinery, details}, {steel, landing}, {lamps, lights}}, {}, volume, {}};
}

ModelPart UpperDeckPart() {
    Shape deck = Slab(190, 50, 5, 15, 82, UpperDeck);
    deck.Add(Lathe({{UpperDeck - 5, 24}, {UpperDeck, 24}}, 32, tile).Moved(140.42f, 104.23f, 0));
    // Bridges the gap between the deck, which ends at x = 110, and the round place, which begins
    // at about 116. Its top lies half a metre lower, so the surfaces do not coincide.
    deck.Add(Slab(50, 14, 4, 118, 96, UpperDeck - 0.5f));
    Shape columns;
    // Columns and bars end at 35, one metre inside the deck, whose underside is at 34.
    for (const float x : {-60.0f, -10.0f, 40.0f, 90.0f})
        columns.Add(Column(4, 0, UpperDeck - 4, x, 62)).Add(Slab(5, 30, 4, x, 75, UpperDeck - 4));
    Shape lights = Pad(140.42f, 104.23f, UpperDeck);
    for (const float x : {76.8f, 38.58f, -4.77f, -46.94f})
        lights.Add(Pad(x, 79.67f, UpperDeck));
    Shape volume = Slab(190, 50, 5, 15, 82, UpperDeck, 0);
    volume.Add(Lathe({{UpperDeck - 5, 24}, {UpperDeck, 24}}, 12, tile).Moved(140.42f, 104.23f, 0));
    return {"upper deck", {{steel, deck}, {machinery, columns}, {lamps, lights}}, {}, volume, {}};
}

ModelPart LowerDeckPart() {
    Shape deck = Slab(230, 50, 5, -58, -88, LowerDeck);
    deck.Add(Lathe({{LowerDeck - 5, 26}, {LowerDeck, 26}}, 32, tile).Moved(-180.3f, 24.1f, 0));
    Shape beams = Slab(40, 16, 6, -162, 24, LowerDeck - 1);
    // The beams meet the deck's underside at 18.6 and run four metres into the hull, whose side is
    // at y = -48.
    for (const float x : {-150.0f, -95.0f, -40.0f, 15.0f})
        beams.Add(Slab(6, 44, 6, x, -66, LowerDeck - 5));
    Shape lights = Pad(-180.3f, 24.1f, LowerDeck);
    for (const float x : {19.9f, -34.5f, -84.6f, -136.8f})
        lights.Add(Pad(x, -88.5f, LowerDeck));
    Shape volume = Slab(230, 50, 5, -58, -88, LowerDeck, 0);
    volume.Add(Lathe({{LowerDeck - 5, 26}, {LowerDeck, 26}}, 12, tile).Moved(-180.3f, 24.1f, 0));
    return {"lower deck", {{steel, deck}, {machinery, beams}, {lamps, lights}}, {}, volume, {}};
}

// From here somebody sees who comes. The mast breaks off.
ModelPart ControlTower() {
    const Shape shaft =
        Lathe({{Roof - 2, 22}, {Roof + 8, 15}, {78, 12}, {84, 24}, {100, 28}, {106, 20}, {110, 6}}, 20, tile)
            .Moved(-10, 0, 0);
    // Begins two metres inside the tower's top, so that no gap shows; the antenna's frame lies at
    // that top, 110.
    Shape mast = Lathe({{108, 2.4f}, {126, 1.4f}, {150, 0.4f}}, 8, fineTile).Moved(-10, 0, 0);
    mast.Add(Box(22, 1.2f, 1.2f, fineTile).Moved(-10, 0, 128))
        .Add(Box(1.2f, 14, 1.2f, fineTile).Moved(-10, 0, 136));
    const Shape volume =
        Lathe({{Roof - 2, 22}, {78, 13}, {84, 26}, {104, 26}, {110, 6}}, 10, tile).Moved(-10, 0, 0);
    const ModelPart antenna{"oblomki_part", {{machinery, mast}}, {}, {}, At(-10, 0, 110)};
    return {"control tower", {{inhabited, shaft}}, {antenna}, volume, {}};
}

// The tower turns about its Z axis, which looks out of the hull; the barrels rise about their Y axis and
// point against X.
ModelPart GunTower(const std::string& number, float x, float y, float height, bool hangs = false) {
    constexpr float pivot = 6.5f;
    const auto place = [&](const Shape& shape) {
        // The turn goes about the origin, so it must come before the move.
        return (hangs ? shape.Turned('x', 180) : shape).Moved(x, y, height);
    };
    const Shape dome = Lathe({{-1, 7}, {3, 7}, {7.5f, 4.6f}, {9, 1}}, 20, fineTile);
    Shape guns;
    for (const float side : {-1.1f, 1.1f})
        guns.Add(Lathe({{-1, 0.9f}, {3, 0.9f}, {3.4f, 0.5f}, {9, 0.42f}, {9, 0.2f}}, 12, fineTile)
                     .Turned('y', -90)
                     .Moved(0, side, pivot));
    const float out = hangs ? -1.0f : 1.0f;
    // For a hanging tower this is the same half turn about X as in place: Y and Z change sign
    // together, so the frame is turned and not mirrored.
    const N5mMatrix frame{{1, 0, 0}, {0, out, 0}, {0, 0, out}, {x, y, height}};
    N5mMatrix barrelFrame = frame;
    // The pivot lies 6.5 out of the hull: at 33.5 for towers on the roof, at -23.5 for the one
    // under the keel.
    barrelFrame.t.z += out * pivot;
    const ModelPart barrel{"gun barrel " + number, {{machinery, place(guns)}}, {}, {}, barrelFrame};
    return {"gun tower " + number,
            {{sand, place(dome)}},
            {barrel},
            place(Box(12, 12, 9, tile).Moved(0, 0, 4)),
            frame};
}

} // namespace

ModelPart Port() {
    return {"Port",
            {},
            {Middle(), UpperDeckPart(), LowerDeckPart(), ControlTower(), GunTower("1", -110, 42, Roof),
             GunTower("2", 120, -38, Roof), GunTower("3", -60, -20, Roof), GunTower("4", 60, 0, Keel, true)},
            {},
            {}};
}
