#pragma once

#include "objects/static_object.h"

// The player's ship.
class ShipTarn : public StaticObject {
public:
    using StaticObject::StaticObject;

    bool destroyed = false;
};
