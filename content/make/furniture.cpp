/*
 * Builds pieces of furniture for rooms out of turned profiles, boxes, pictures and lamps. Each
 * function adds its shapes straight to the RoomMaker it is given and keeps nothing itself, so
 * pieces can be added in any order. Some shapes go between BeginPart and EndPart, which puts them
 * into a part with a name; what follows EndPart stays outside it. Lengths are added to the given
 * place, and z points up.
 */
#include "content/make/furniture.h"

#include <algorithm>
#include <cmath>
#include <numbers>

namespace furniture {

// A profile is a list of heights, each with its radius, from the bottom up. It is turned round the
// origin and then moved to its place.
Shape Turned(const std::vector<Turning>& profile, int sides, const N5mVector& place) {
    return Lathe(profile, sides, 1).Moved(place.x, place.y, place.z);
}

void AddStool(RoomMaker& room, float x, float y) {
    room.AddShape(Turned({{0, 0.22f}, {0.03f, 0.22f}, {0.05f, 0.035f}, {0.66f, 0.035f}}, 12, {x, y, 0}),
                  Steel);
    room.AddShape(Ring(0.21f, 0.03f, 0.03f, 18, 1).Moved(x, y, 0.3f), Steel); // for feet
    // The seat begins at 0.66, where the column ends.
    room.AddShape(Turned({{0.66f, 0.17f}, {0.69f, 0.2f}, {0.75f, 0.2f}, {0.78f, 0.16f}}, 14, {x, y, 0}),
                  Leather);
}

// Its picture lies round it, with the middle in front.
void AddBottle(RoomMaker& room, float x, float y, float z, int kind, double facing) {
    // Height repeats after four kinds, width and shoulder after three and the label after five, so
    // neighbours on a shelf differ. Kind 5 is 0.27 high and 0.047 in radius, with its shoulder at
    // 0.167. Kinds count from 0.
    const float height = 0.24f + 0.03f * static_cast<float>(kind % 4),
                wide = 0.035f + 0.006f * static_cast<float>(kind % 3),
                shoulder = height * (0.52f + 0.05f * static_cast<float>(kind % 3));
    constexpr int sides = 10; // with corners in front and behind
    Shape bottle = Lathe({{0, 0.93f * wide},
                          {0.012f, wide},
                          {shoulder, wide},
                          {shoulder + 0.035f, 0.8f * wide},
                          {shoulder + 0.065f, 0.014f},
                          {height, 0.013f}},
                         sides, 1);
    constexpr float turn = 2 * std::numbers::pi_v<float>;
    for (Triangle& triangle : bottle.triangles) {
        // A corner right behind has an angle of half a turn, which could count as left or right.
        // The whole triangle decides for its corners, or a triangle at the back would stretch
        // across the entire label. This works because no triangle reaches across the front or the
        // back.
        const float side = triangle[0].position.x + triangle[1].position.x + triangle[2].position.x;
        for (Corner& corner : triangle) {
            const float angle = std::abs(std::atan2(corner.position.x, corner.position.y));
            // Kind 7 uses picture 2 of 5: its middle, 0.5, is in front, and the two sides run to
            // 0.4 and 0.6 at the back.
            corner.u = (static_cast<float>(kind % BottleKinds) + 0.5f + std::copysign(angle, side) / turn) /
                       BottleKinds;
            corner.v = corner.position.z / height;
        }
    }
    // The label is made to face y, which is 90 degrees, so only the difference is turned. Turning
    // comes before moving, while the bottle still stands on the origin.
    room.AddShape(bottle.Turned('z', facing - 90).Moved(x, y, z), {"bottles.txb", {1, 1, 1}, 1, 0.6f}, 60);
}

void AddHangingLamp(RoomMaker& room, float x, float y, float top, float z, const Colour& colour,
                    float candles) {
    // The rod starts at 0.16, a little inside the shade that ends at 0.18, so no gap shows. The
    // light is a flat box just below the rim, which is at z.
    room.AddShape(Turned({{z + 0.16f, 0.01f}, {top, 0.01f}}, 5, {x, y, 0}), Black);
    room.AddShape(Turned({{z, 0.17f}, {z + 0.12f, 0.07f}, {z + 0.18f, 0.03f}}, 14, {x, y, 0}), Brass);
    room.AddLamp({x - 0.07f, y - 0.07f, z - 0.03f}, {x + 0.07f, y + 0.07f, z}, colour, candles);
}

void AddCrate(RoomMaker& room, const N5mVector& low, const N5mVector& size, const RoomSurface& surface) {
    const N5mVector high = low + size;
    room.AddBox(low, high, surface);
    const float edge = 0.05f;
    for (const float x : {low.x, high.x - edge})
        for (const float y : {low.y, high.y - edge})
            room.AddShape(Box(edge * 1.5f, edge * 1.5f, size.z + 0.03f, 1)
                              .Moved(x + edge / 2, y + edge / 2, low.z + size.z / 2),
                          Steel);
}

void AddPanelledBox(RoomMaker& room, const N5mVector& low, const N5mVector& high) {
    const RoomSurface panels[] = {{"paint.txb", {0.9f, 0.9f, 0.9f}, 3.2f},
                                  {"sand.txb", {1, 1, 1}, 3.2f},
                                  {"teal.txb", {0.9f, 0.9f, 0.9f}, 3.2f},
                                  {"hull.txb", {0.8f, 0.8f, 0.8f}, 3.2f}};
    constexpr float usual = 0.75f, gap = 0.02f, thick = 0.03f;
    room.BeginPart("counter"); // named parts are drawn later, so what the panels cover takes no time
    room.AddBox(low, high, DarkPlates);
    room.EndPart();
    // The panels share the length evenly, as near to the usual width as possible: 2 long gives
    // 2.67, so three panels of 0.667. A box shorter than 0.375 gets none.
    const int count = static_cast<int>(std::lround((high.x - low.x) / usual));
    const float width = (high.x - low.x) / static_cast<float>(count);
    for (int i = 0; i < count; ++i) {
        const float left = low.x + width * static_cast<float>(i);
        room.AddBox({left + gap, high.y, low.z + 0.1f}, {left + width - gap, high.y + thick, high.z - 0.07f},
                    panels[i % 4]);
    }
}

void AddDoor(RoomMaker& room, float x, float y, float facing) {
    // The door reaches from the wall into the room, with facing 1 or -1 for the direction along y.
    // The two ends are sorted because boxes take their low corner first: y 5 and facing -1 give
    // 4.88 to 5.
    const float front = y + facing * 0.12f, low = std::min(y, front), high = std::max(y, front);
    room.AddBox({x - 1.0f, low, 0}, {x - 0.8f, high, 2.5f}, Steel);
    room.AddBox({x + 0.8f, low, 0}, {x + 1.0f, high, 2.5f}, Steel);
    room.AddBox({x - 1.0f, low, 2.3f}, {x + 1.0f, high, 2.5f}, Steel);
    room.AddBox({x - 0.8f, std::min(y, y + facing * 0.04f), 0},
                {x - 0.01f, std::max(y, y + facing * 0.04f), 2.3f}, DarkPlates);
    room.AddBox({x + 0.01f, std::min(y, y + facing * 0.04f), 0},
                {x + 0.8f, std::max(y, y + facing * 0.04f), 2.3f}, DarkPlates);
    room.AddLamp({x - 0.3f, low, 2.56f}, {x + 0.3f, high, 2.6f}, Teal, 0.35f);
}

void AddWindow(RoomMaker& room, const char* view, float wall, float from, float to, float low, float high) {
    const float depth = wall + 0.14f;
    // The picture lies 0.02 before the wall, deep inside a frame of 0.14. It starts at the far end
    // and runs back, hence the negative width.
    room.AddPicture({wall + 0.02f, to, low}, {0, from - to, 0}, {0, 0, high - low},
                    {view, {1, 1, 1}, 1, 0.75f});
    room.AddBox({wall, from - 0.15f, low - 0.15f}, {depth, to + 0.15f, low}, Steel);
    room.AddBox({wall, from - 0.15f, high}, {depth, to + 0.15f, high + 0.15f}, Steel);
    // Bars at both ends and at the thirds: for a window from 0 to 3 the inner ones begin at 0.95
    // and 1.95.
    for (const float y : {from - 0.15f, (2 * from + to) / 3 - 0.05f, (from + 2 * to) / 3 - 0.05f, to})
        room.AddBox({wall, y, low}, {depth, y + 0.12f, high}, Steel);
}

void AddTerminal(RoomMaker& room, float x, float y, float z) {
    room.BeginPart("selectable_counter");
    room.AddShape(Box(0.9f, 0.06f, 0.55f, 1, 0.02f).Moved(x, y, z + 0.36f), Black);
    room.AddShape(Box(0.12f, 0.12f, 0.2f, 1).Moved(x, y - 0.03f, z + 0.06f), Steel);
    // The case ends at y + 0.03, so the picture lies just in front of it.
    room.AddPicture({x - 0.41f, y + 0.035f, z + 0.12f}, {0.82f, 0, 0}, {0, 0, 0.48f},
                    {"shop_screen.tga", {0.7f, 1, 1}, 1, 1.5f});
    room.EndPart();
    room.AddLamp({x - 0.4f, y + 0.05f, z + 0.09f}, {x + 0.4f, y + 0.06f, z + 0.1f}, Teal, 0.35f);
}

void AddNewsScreen(RoomMaker& room, const N5mVector& corner, float width) {
    constexpr N5mVector edge{0.06f, 0, 0.06f};
    const N5mVector size{width, 0, width / 2};
    room.BeginPart("screen");
    room.AddPicture(corner, {width, 0, 0}, {0, 0, width / 2}, {"white.tga", {1, 1, 1}, 1, 0.7f});
    room.BeginPart("selectable_news");
    // The case reaches 0.06 past the picture on every side and ends 0.01 behind it, so it frames
    // the picture without covering it.
    room.AddBox(corner - edge - N5mVector{0, 0.15f, 0}, corner + size + edge - N5mVector{0, 0.01f, 0}, Black);
    room.EndPart();
}

} // namespace furniture
