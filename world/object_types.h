#pragma once

#include "world/location_object.h"

#include <string_view>

// The kinds' names in scripts. Unknown has none; any other text means Unknown.
const char* ObjectTypeName(ObjectKind kind);
ObjectKind ObjectKindOf(std::string_view typeName);

// The sides' names in scripts. Any other side or name is neutral.
const char* SideName(int side);
Side SideOf(std::string_view name);
