#pragma once

#include "engine/script/handle.h"

class dmLocationObject;

// An object as scripts hold it: events carry such values. The scripts' library sets the maker;
// without one scripts get the object's name.
using ObjectValueMaker = N5cHandle (*)(dmLocationObject& record);
inline ObjectValueMaker objectValueMaker = nullptr;

N5cHandle MakeObjectValue(dmLocationObject* record); // nil for none
