/*
 * Writes the hangar and the bridge of a cruiser as models, together with the crane, a camera, a
 * screen texture and the animation that moves crane and camera. The rooms are filled piece by
 * piece through a RoomMaker, with z up and the windows at the negative end of y. WriteFilm
 * computes a key for the eye, the trolley and the hook every tenth of a second. Its names and
 * starting places have to agree with the parts made in Crane() and the view made in
 * MakeCruiserRooms.
 */
#include "content/make/furniture.h"
#include "content/make/lettering.h"
#include "content/make/models.h"
#include "content/make/steps.h"
#include "engine/core/quaternion.h"

#include <cmath>
#include <cstdio>

// The rooms of cruisers: cold light, red lamps, and everything in its place. The film that shows their hangar
// to whoever comes for the first time is made here, too.

using namespace furniture;

namespace {

const Colour Red{1, 0.12f, 0.06f}, White{0.8f, 0.9f, 1};
const RoomSurface Grey{"hull.txb", {0.42f, 0.46f, 0.52f}, 5},
    Deck{"room_floor.tga", {0.34f, 0.37f, 0.42f}, 3};

// ---- The hangar: rockets on both sides, and a crane for them

constexpr float DeckTop = 8.5f, RailY = 3, RailZ = 7.9f;

// The lathe's profile lies along z; the turn about y lays it along x, with the nose at +2.
Shape Rocket() { // along x
    return Lathe({{-1.9f, 0.1f}, {-1.9f, 0.24f}, {1.3f, 0.24f}, {1.7f, 0.16f}, {2, 0.02f}}, 14, 1)
        .Turned('y', 90);
}

void AddRack(RoomMaker& room, float x) {
    for (const float y : {-7.5f, -3.2f}) {
        for (const float edge : {-2.0f, 2.0f})
            room.AddBox({x - 0.5f, y + edge - 0.08f, 0}, {x + 0.5f, y + edge + 0.08f, 3.1f}, Steel);
        // The remainder leaves some places empty, so that the rack looks used. For y = -7.5, which
        // is cut to -7, row 2 on the negative side gives 6 - 7 + 1 = 0 and is skipped; for y =
        // -3.2 it is row 1 on the positive side, 3 - 3 = 0. Each rack thus holds 14 rockets of 16.
        for (int row = 0; row < 4; ++row)
            for (const float side : {-0.27f, 0.27f})
                if ((row * 3 + static_cast<int>(y) + (side < 0)) % 5 != 0)
                    room.AddShape(
                        Rocket().Turned('z', 90).Moved(x + side, y, 0.5f + 0.72f * static_cast<float>(row)),
                        row % 2 ? RoomSurface{"paint.txb", {1, 1, 1}, 2} : Plates);
    }
}

std::string MakeHangar() {
    RoomMaker room;
    constexpr float left = -14, right = 14, back = -13, front = 13;
    room.SetHall({left, back, 0}, {right, front, DeckTop}, Deck, Grey, {"hull.txb", {0.18f, 0.2f, 0.24f}, 5});
    // The mouth, through which ships come in.
    room.AddPicture({-9, back + 0.1f, 0.5f}, {18, 0, 0}, {0, 0, 6}, {"window_view.tga", {1, 1, 1}, 1, 0.8f});
    // Posts, lintel and sill leave an opening of 18 by 6, exactly the size of the picture. They
    // are 1 deep while the picture stands 0.1 from the wall, so it appears set back.
    for (const float x : {-10.0f, 9.0f}) {
        room.AddBox({x, back, 0}, {x + 1, back + 1, 7.5f}, Stripes);
        room.AddLamp({x + 0.4f, back + 1, 0.6f}, {x + 0.6f, back + 1.08f, 6.4f}, Red, 7);
    }
    room.AddBox({-9, back, 6.5f}, {9, back + 1, 7.5f}, Stripes);
    room.AddBox({-9, back, 0}, {9, back + 1, 0.5f}, Stripes);
    AddRack(room, -12.6f);
    AddRack(room, 12.6f);
    // Ribs of the hull, with a lamp in each.
    for (const float y : {-9.5f, -5.3f, -1.0f, 5.5f, 9.8f}) {
        for (const float x : {left, right - 0.6f})
            room.AddBox({x, y - 0.3f, 0}, {x + 0.6f, y + 0.3f, DeckTop}, Steel);
        room.AddBox({left, y - 0.3f, DeckTop - 0.5f}, {right, y + 0.3f, DeckTop}, Steel);
        for (const float x : {-6.0f, 6.0f})
            room.AddLamp({x - 1.4f, y - 0.14f, DeckTop - 0.6f}, {x + 1.4f, y + 0.14f, DeckTop - 0.52f}, White,
                         20);
    }
    for (const float x : {left + 0.62f, right - 0.7f})
        for (const float y : {0.9f, 7.6f})
            room.AddLamp({x, y - 0.8f, 2.6f}, {x + 0.08f, y + 0.8f, 2.7f}, Red, 1.6f);
    // Runs at y = 3, in the wide space between the ribs at -1 and 5.5, as it reaches higher than
    // their lower edge at 8.
    room.AddBox({left, RailY - 0.25f, RailZ}, {right, RailY + 0.25f, RailZ + 0.3f}, Stripes); // of the crane
    // A lane of marks that leads in from the mouth.
    for (int i = 0; i < 9; ++i)
        for (const float x : {-6.5f, 6.5f})
            room.AddShape(Box(0.25f, 1.4f, 0.02f, 1).Moved(x, -11 + 2.3f * static_cast<float>(i), 0.02f),
                          {"white.tga", {0.7f, 0.75f, 0.8f}, 1});
    AddCrate(room, {-12.9f, 7.2f, 0}, {2, 2, 1.8f}, {"stripes.txb", {1, 1, 1}, 3});
    AddCrate(room, {-12.6f, 9.6f, 0}, {1.7f, 1.6f, 1.4f}, {"steel.txb", {1, 1, 1}, 3});
    AddDoor(room, 0, front, -1);
    return room.WriteModel("Hangar");
}

// Runs along its rail with a rocket on the hook. Both are moved by the film, from the places given here.
ModelPart Crane() {
    // Both shapes are first built round the trolley's or the rocket's own middle, and moved onto
    // the rail by place() below.
    Shape trolley = Box(1.8f, 1, 0.5f, 3, 0.08f);
    for (const float x : {-0.6f, 0.6f})
        trolley.Add(Lathe({{-0.6f, 0.16f}, {0.6f, 0.16f}}, 12, 1).Turned('x', 90).Moved(x, 0, 0.3f));
    // Starts above the rocket and ends at 3.5, which is the trolley's middle once the hook has
    // been placed 3.5 below it.
    Shape hook = Lathe({{0.3f, 0.03f}, {3.5f, 0.03f}}, 6, 1);
    for (const float x : {-0.9f, 0.9f})
        hook.Add(Box(0.12f, 0.62f, 0.62f, 1, 0.04f).Moved(x, 0, 0));
    hook.Add(Box(2, 0.1f, 0.12f, 1).Moved(0, 0, 0.32f));
    // The film's first key for the trolley repeats this place, so both must change together, or
    // the crane would jump when the film starts.
    const N5mMatrix onRail = At(-10, RailY, RailZ - 0.3f);
    const auto place = [&](const Shape& shape, float down) {
        return shape.Moved(onRail.t.x, onRail.t.y, onRail.t.z - down);
    };
    // Uses the trolley's own origin although its shapes hang 3.5 lower. That is why the film's
    // keys for the hook start at zero and hold only how far it has been let down.
    const ModelPart load{"crane hook",
                         {{surfaces::machinery, place(hook, 3.5f)}, {surfaces::paint, place(Rocket(), 3.5f)}},
                         {},
                         {},
                         onRail};
    return {
        "Crane", {}, {{"crane trolley", {{surfaces::steel, place(trolley, 0)}}, {load}, {}, onRail}}, {}, {}};
}

// ---- The bridge

// A desk with screens, turned to whoever sits behind it.
void AddConsole(RoomMaker& room, float x, float y, const char* picture) {
    room.AddBox({x - 1.1f, y - 0.35f, 0}, {x + 1.1f, y + 0.35f, 0.85f}, DarkPlates);
    room.AddBox({x - 1.2f, y - 0.42f, 0.85f}, {x + 1.2f, y + 0.42f, 0.9f}, Steel);
    for (const float side : {-0.55f, 0.55f}) {
        // The picture stands 0.005 before the front of this case and is 0.04 smaller all round,
        // which leaves a black rim. It looks towards +y, where AddArmchair puts the seat.
        room.AddShape(Box(0.96f, 0.05f, 0.56f, 1, 0.02f).Moved(x + side, y - 0.2f, 1.22f), Black);
        room.AddPicture({x + side - 0.44f, y - 0.17f, 0.98f}, {0.88f, 0, 0}, {0, 0, 0.48f},
                        {picture, {0.7f, 1, 1}, 1, 1.3f});
    }
    room.AddLamp({x - 1, y + 0.1f, 0.905f}, {x + 1, y + 0.14f, 0.915f}, Teal, 0.3f);
}

void AddArmchair(RoomMaker& room, float x, float y) {
    room.AddShape(Turned({{0, 0.3f}, {0.05f, 0.3f}, {0.07f, 0.06f}, {0.4f, 0.06f}}, 14, {x, y, 0}), Steel);
    room.AddBox({x - 0.36f, y - 0.36f, 0.4f}, {x + 0.36f, y + 0.36f, 0.54f}, Leather);
    room.AddBox({x - 0.36f, y + 0.26f, 0.54f}, {x + 0.36f, y + 0.38f, 1.3f}, Leather);
    // These are the left edges of boxes 0.08 wide, so -0.44 and 0.36 give arms that are
    // symmetrical about x. The back is at +y: whoever sits here looks towards the window.
    for (const float side : {-0.44f, 0.36f})
        room.AddBox({x + side, y - 0.3f, 0.54f}, {x + side + 0.08f, y + 0.3f, 0.74f}, Steel);
}

std::string MakeBridge() {
    RoomMaker room;
    constexpr float left = -7, right = 7, back = -5, front = 5, top = 3.6f;
    room.SetHall({left, back, 0}, {right, front, top}, Deck, Grey, {"hull.txb", {0.2f, 0.22f, 0.26f}, 3});
    // The window, over the whole width.
    room.AddPicture({-6, back + 0.05f, 0.9f}, {12, 0, 0}, {0, 0, 2.2f},
                    {"window_view.tga", {1, 1, 1}, 1, 0.8f});
    // Sill and beam leave z from 0.9 to 3.1 open, the height of the picture. The five posts hide
    // its ends and divide it; their x is again a left edge.
    room.AddBox({-6.2f, back, 0}, {6.2f, back + 0.35f, 0.9f}, Steel);
    room.AddBox({-6.2f, back, 3.1f}, {6.2f, back + 0.35f, top}, Steel);
    for (const float x : {-6.2f, -3.1f, -0.1f, 2.9f, 6.0f})
        room.AddBox({x, back, 0.9f}, {x + 0.2f, back + 0.25f, 3.1f}, Steel);
    for (const float x : {-4.3f, 4.3f})
        AddConsole(room, x, -2.9f, "bridge_screen.tga");
    AddArmchair(room, -4.3f, -1.9f);
    AddArmchair(room, 4.3f, -1.9f);
    // The captain's place, a step higher, and the radar beside it.
    room.AddBox({-1.9f, -2.2f, 0}, {1.9f, 0.6f, 0.16f}, Steel);
    room.AddLamp({-1.8f, 0.62f, 0.06f}, {1.8f, 0.65f, 0.1f}, Red, 0.7f);
    // Only the picture goes between BeginPart and EndPart, so it alone belongs to the part called
    // radar. The black case behind it stays with the room.
    room.BeginPart("radar");
    room.AddPicture({2.5f, 0.05f, 0.97f}, {1.3f, 0, 0}, {0, 0, 1.3f}, {"white.tga", {1, 1, 1}, 1, 1});
    room.EndPart();
    room.AddBox({2.42f, -0.05f, 0}, {3.88f, 0.04f, 2.35f}, Black);
    for (const float y : {-3.4f, -0.4f, 2.6f}) {
        room.AddBox({left, y - 0.12f, top - 0.25f}, {right, y + 0.12f, top}, Steel);
        for (const float x : {-4.5f, 0.0f, 4.5f})
            room.AddLamp({x - 0.6f, y - 0.05f, top - 0.3f}, {x + 0.6f, y + 0.05f, top - 0.26f}, White, 2.6f);
    }
    for (const float x : {left + 0.02f, right - 0.08f})
        room.AddLamp({x, -3, 2.7f}, {x + 0.06f, 3, 2.76f}, Red, 1.4f);
    AddDoor(room, -4.6f, front, -1);
    return room.WriteModel("Bridge");
}

// ---- The film

constexpr float FilmLength = 9; // seconds

// One line of the film: the number from its table of names, a place, a turn as x, y, z, w, and
// three more numbers, which are {1, 1, 1} for the parts of the crane.
std::string WriteKey(int name, const N5mVector& place, const N5mQuaternion& turn, const N5mVector& last) {
    char line[256];
    std::snprintf(line, sizeof line, "  %d  %.5f %.5f %.5f  %.6f %.6f %.6f %.6f  %.5f %.5f %.5f\n", name,
                  static_cast<double>(place.x), static_cast<double>(place.y), static_cast<double>(place.z),
                  static_cast<double>(turn.x), static_cast<double>(turn.y), static_cast<double>(turn.z),
                  static_cast<double>(turn.w), static_cast<double>(last.x), static_cast<double>(last.y),
                  static_cast<double>(last.z));
    return line;
}

// Stays 0 before from and 1 after to, and starts and stops without a jerk. Ease(5, 9, 6) has part
// = 0.25 and gives 0.0625 * 2.5 = 0.156. The two times must differ.
float Ease(float from, float to, float time) {
    const float part = std::clamp((time - from) / (to - from), 0.0f, 1.0f);
    return part * part * (3 - 2 * part);
}

// From the mouth round the ship, while the crane brings a rocket; it ends where the player stands.
std::string WriteFilm() {
    // The eye follows a curve from mouth to eye that is drawn towards side without touching it:
    // halfway it is at (-5.25, 3.325, 5.125).
    const N5mVector mouth{-7.5f, -10.5f, 5.2f}, side{-12, 6, 6.2f}, eye{10.5f, 11.8f, 2.9f},
        ship{0, -3.5f, 1.6f}, ahead = eye + N5mVector{-0.72f, -1, -0.11f} * 12;
    // The counts here and in each FRAI block must match the lines that follow, and the names must
    // be spelt as in Crane() and in the view of Eye.n5t.
    std::string text = "{ ANIM\n  0\n}\n{ TABL\n  3 names\n  0 eye\n  1 crane trolley\n  2 crane hook\n}\n";
    // The added 0.05 makes sure of the key at 9 seconds even though the sum of tenths is not
    // exact. That gives 91 keys.
    for (float time = 0; time < FilmLength + 0.05f; time += 0.1f) {
        // Until second 5 the eye looks at the ship; from then on its target glides to a point
        // ahead of where the player will stand.
        const float round = Ease(0, FilmLength, time), end = Ease(5, FilmLength, time);
        const N5mVector from = mouth * ((1 - round) * (1 - round)) + side * (2 * round * (1 - round)) +
                               eye * (round * round),
                        target = ship * (1 - end) + ahead * end;
        N5mMatrix camera;
        N5mMatrix::LookAt(camera, from, target, {0, 0, 1});
        char moment[64];
        std::snprintf(moment, sizeof moment, "{ FRAI\n  %.2f seconds\n  3 keys\n", static_cast<double>(time));
        // The trolley goes from x = -10 to 1 between seconds 0.5 and 6.5. The hook begins to sink
        // at 6, while the trolley is still coming to rest, and is 2.2 lower at 8.5.
        const N5mVector rail{-10 + 11 * Ease(0.5f, 6.5f, time), RailY, RailZ - 0.3f},
            rope{0, 0, -2.2f * Ease(6, 8.5f, time)};
        text += moment + WriteKey(0, camera.t, N5mQuaternion().FromMatrix(camera), {1.0472f, 0.1f, 400}) +
                WriteKey(1, rail, {}, {1, 1, 1}) + WriteKey(2, rope, {}, {1, 1, 1}) + "}\n";
    }
    return text;
}

} // namespace

void MakeCruiserRooms(const Path& content, const Path& game) {
    // Written under the name that MakeBridge gives to its consoles.
    WriteBytes(game / "Models" / "Textures" / "bridge_screen.tga",
               LitScreen(FindFontFile(content, "Fonts/MainMenu.fnt"), {0.45f, 0.75f, 0.95f}, "ALL STATIONS",
                         {"GATES . . . . . . OPEN", "TURRETS . . . . 6 OF 6"}, "COFFEE . . . . . . LOW"));
    const Path folder = game / "Models" / "Cruiser";
    WriteBytes(folder / "hangar.n5t", MakeHangar());
    WriteBytes(folder / "bridge.n5t", MakeBridge());
    // The place is the one where the film's curve ends, and 1.0472 is also in each of the film's
    // keys for the eye. Keep them equal, or the view would jump between the film and the still
    // model.
    const ModelView eye{"eye", {10.5f, 11.8f, 2.9f}, {0, -1, 1.6f}, 1.0472f};
    WriteBytes(folder / "Crane.n5t", WriteModel(Crane()));
    // Alone, or the film would move the eye of whatever else is in the room.
    WriteBytes(folder / "Eye.n5t",
               WriteModel({"Eye", {{surfaces::steel, Box(1, 1, 1, 1)}}, {}, {}, {}}, &eye));
    WriteBytes(game / "Anim" / "hangar.N5A", WriteFilm());
}
