#pragma once

#include "interiors/room_objects.h"

// A screen on a wall of the room that goes from film to film. A film is a texture of side x side frames, its
// first row at the top. Scripts describe it in a global variable, whose name is the parameter, as
// docs/missions.md shows. They may change a texture: it is seen when its film begins anew.
std::unique_ptr<RoomObject> MakeRoomScreen(InteriorRoom& room, const N5String& name,
                                           const N5String& variable);
