#pragma once

#include "engine/core/arrays.h"
#include "platform/graphics_types.h"
#include "world/item.h"
#include "world/location_object.h"
#include "world/record_list.h"

struct dmRoom;

// A model or a light in a room.
struct dmRoomObject {
    N5String Name;
    N5String Model; // a file, or the name of another object whose model it shares
    N5mVector Position;
    N5mVector Rotation; // radians
    D3DLIGHT9 light{};
    bool hasLight = false;
};

// A room of one station or port.
struct dmInteriorRoom : WeakTarget {
    explicit dmInteriorRoom(dmRoom& typeRoom);

    dmRoom* typeRoom;
    int Enable = 1;
    int Fog = 0;
    float FogNear = 0;
    float FogFar = 1000;
    std::uint8_t FogColor[4] = {255, 255, 255, 255}; // red, green, blue
    int ShowInMenu;
    RecordList<dmItem> items; // on sale here
    TArray<dmRoomObject> objects;
};

// An object that can be entered.
class dmInterior : public dmLocationObject {
public:
    using dmLocationObject::dmLocationObject;

    // The rooms are made from the type record.
    void ApplyTypeRecord() override;

    RecordList<dmInteriorRoom> rooms;
    N5String EnterToRoomOnTakeOn; // where the player comes in; empty: nowhere
};

// What ships dock at.
struct dmExterior {
    int EnterEnabled = 0;
};
