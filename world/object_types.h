#pragma once

#include "world/location_object.h"

#include <string_view>

// The kinds' names in scripts. Unknown has none; any other text means Unknown.
const char* ObjectTypeName(ObjectKind kind);
ObjectKind ObjectKindOf(std::string_view typeName);
