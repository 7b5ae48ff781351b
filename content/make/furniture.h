#pragma once

#include "content/make/room_maker.h"

#include <vector>

// What stands in several rooms. Places are on the floor unless something else is said.
namespace furniture {

inline const RoomSurface Plates{"hull.txb", {0.62f, 0.6f, 0.58f}, 3},
    DarkPlates{"hull.txb", {0.3f, 0.31f, 0.34f}, 3}, Floor{"room_floor.tga", {0.75f, 0.72f, 0.68f}, 2},
    Wood{"wood.tga", {0.95f, 0.8f, 0.65f}, 1.6f}, Leather{"white.tga", {0.36f, 0.08f, 0.06f}, 1},
    Steel{"steel.txb", {1.3f, 1.25f, 1.2f}, 1.5f}, Brass{"white.tga", {0.55f, 0.4f, 0.17f}, 1},
    Stripes{"stripes.txb", {0.6f, 0.6f, 0.6f}, 2}, Black{"white.tga", {0.05f, 0.05f, 0.06f}, 1};

inline const Colour Warm{1, 0.7f, 0.4f}, Cold{0.65f, 0.85f, 1}, Amber{1, 0.5f, 0.15f},
    Teal{0.2f, 0.8f, 0.85f};

Shape Turned(const std::vector<Turning>& profile, int sides, const N5mVector& place);
void AddStool(RoomMaker& room, float x, float y);
// Somebody who looks at its label stands in that direction, in degrees from x to y.
void AddBottle(RoomMaker& room, float x, float y, float z, int kind, double facing = 90);
inline constexpr int BottleKinds = 5; // side by side in their picture
void AddHangingLamp(RoomMaker& room, float x, float y, float top, float z, const Colour& colour,
                    float candles);
void AddCrate(RoomMaker& room, const N5mVector& low, const N5mVector& size, const RoomSurface& surface);
// Whoever comes in sees panels that were parts of ships.
void AddPanelledBox(RoomMaker& room, const N5mVector& low, const N5mVector& high);
// A door in the wall that the viewer has behind him or ahead.
void AddDoor(RoomMaker& room, float x, float y, float facing);
// A window in the wall at the left, with its frame.
void AddWindow(RoomMaker& room, const char* view, float wall, float from, float to, float low, float high);
// A screen for those who trade, which can be clicked.
void AddTerminal(RoomMaker& room, float x, float y, float z);
// The news, which can be clicked. The room draws what stands in them.
void AddNewsScreen(RoomMaker& room, const N5mVector& corner, float width);

} // namespace furniture
