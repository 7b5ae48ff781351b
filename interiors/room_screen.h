#pragma once

#include "interiors/room_objects.h"

// A screen on a wall of the room that goes from film to film. A film is a texture of side x side frames, its
// first row at the top. Scripts describe it in a global variable, whose name is the parameter:
//
//     news = { { { 'texture' => 'Resources/news.tga', 'type' => 'film', 'param0' => 0.25, 'transitions' => {
//     1 } } },
//              4,             // frames along each side
//              'screen' };    // the node of the room's model
//
// 'param0' are the seconds of a frame. Other types than films show 'param1' frames by chance. A script may
// change a texture: it is seen when its film begins anew.
std::unique_ptr<RoomObject> MakeRoomScreen(InteriorRoom& room, const N5String& name,
                                           const N5String& variable);
