#pragma once

#include "engine/core/text.h"
#include "engine/core/weak.h"
#include "engine/script/handle.h"

class InteriorRoom;
class RunningGame;
class RoomObject;
struct dmInteriorRoom;
struct dmRoomObject;

// A room as its values know it: what the world says of it, and the room itself while the player is in it.
struct RoomOwner {
    WeakReference<dmInteriorRoom> record;
    WeakReference<InteriorRoom> room; // null: it isn't shown
    RunningGame* game;
};

// An object stands in the record, which is saved, and in the room that is shown. Those that the room has of
// its own, the parts of its model, are in no record.
struct RoomObjectOwner {
    RoomOwner place;
    N5String name;

    dmRoomObject* FindRecord() const;
    RoomObject* FindLive() const;
    bool IsThere() const { return FindLive() || FindRecord(); }
};

N5cHandle MakeRoomObjectsValue(const RoomOwner& owner); // what stands in it
N5cHandle MakeRoomItemsValue(const RoomOwner& owner);   // what is on sale in it
