#pragma once

#include "engine/script/handle.h"

class dmLocationObject;
class RunningGame;
struct dmInteriorRoom;

// A room of a station or port as scripts hold it. While the player is in it, they may change how it looks.
N5cHandle MakeRoomValue(RunningGame& game, dmLocationObject& place, dmInteriorRoom& room);
// The one in which the player is; empty outside.
N5cHandle MakeCurrentRoomValue(RunningGame& game);
