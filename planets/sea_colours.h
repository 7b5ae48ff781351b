#pragma once

#include "engine/core/vector.h"

#include <string>

// What a planet's sea looks like from above: as the folder's pictures "Sea0", where it is shallow, and
// "Sea1". Water is darker than they are, for it swallows most of the light.
struct SeaColours {
    explicit SeaColours(const std::string& folder);

    N5mVector shallow, deep;
};
