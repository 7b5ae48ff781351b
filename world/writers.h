#pragma once

#include "engine/script/storage.h"

class dmInterior;
class dmLocationObject;

// The parts of the text in which a saved game keeps the world.

// The object's own table: everything from its first brace to the semicolon.
void WriteObjectTable(Storage& storage, const dmLocationObject& object);

// The table of the rooms of a station or port.
void WriteRooms(Storage& storage, const dmInterior& interior);
