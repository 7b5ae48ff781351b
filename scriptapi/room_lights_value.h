#pragma once

#include "engine/script/handle.h"
#include "platform/graphics_types.h"

class InteriorRoom;
struct RoomObjectOwner;

// The lights of a room, by their places in its lists, and a light that belongs to nobody.
N5cHandle MakeRoomLightsValue(InteriorRoom& room);
N5cHandle MakeCharacterLightsValue(InteriorRoom& room);
N5cHandle MakeShadowSourcesValue(InteriorRoom& room);
N5cHandle MakeObjectLightValue(const RoomObjectOwner& object);
N5cHandle MakeLightValue(const D3DLIGHT9& light);

// Reads those of its members that a table has.
void ReadLightTable(const N5cHandle& table, D3DLIGHT9& light);
