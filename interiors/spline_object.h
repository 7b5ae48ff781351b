#pragma once

#include "interiors/room_objects.h"

// A model that travels along curves, one after the other, again and again. A global variable of scripts
// describes it, as docs/missions.md shows. The first and the last point of a curve are the same place in
// time: it is periodic.
std::unique_ptr<RoomObject> MakeSplineObject(InteriorRoom& room, const N5String& name,
                                             const N5String& variable);
