#pragma once

#include "interiors/room_objects.h"

// The player's own ship, as it stands in a hangar: on its wheels at the object's place.
std::unique_ptr<RoomObject> MakeParkedShip(InteriorRoom& room, const N5String& name,
                                           const N5String& parameters);
