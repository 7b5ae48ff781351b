#pragma once

#include "interiors/room_objects.h"

// A camera shows people who stand far away, more than 500 metres from the middle of the room, and a screen
// shows its picture. Global variables of scripts describe both, as docs/missions.md shows.
//
// The picture's upper edge is where the node's v is 0. In pictures from files it is where v is 1.
std::unique_ptr<RoomObject> MakeRoomMonitorCamera(InteriorRoom& room, const N5String& name,
                                                  const N5String& variable);
std::unique_ptr<RoomObject> MakeRoomMonitor(InteriorRoom& room, const N5String& name,
                                            const N5String& variable);
