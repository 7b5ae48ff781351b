#pragma once

#include "engine/core/weak.h"
#include "engine/script/handle.h"

class InteriorRoom;
class GameApp;
struct dmInteriorRoom;

// A room as its values know it: what the world says of it, and the room itself while the player is in it.
struct RoomOwner {
    WeakReference<dmInteriorRoom> record;
    WeakReference<InteriorRoom> room; // null: it isn't shown
    GameApp* game;
};

N5cHandle MakeRoomObjectsValue(const RoomOwner& owner); // what stands in it
N5cHandle MakeRoomItemsValue(const RoomOwner& owner);   // what is on sale in it
