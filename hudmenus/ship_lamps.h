#pragma once

#include "platform/types.h"

#include <vector>

class ShipTarn;

// What the pilot has to know in one word, as long as it lasts.
struct ShipLamp {
    const char* text; // an identifier of the string table
    DWORD colour;     // alarms blink
};
std::vector<ShipLamp> FindLitLamps(const ShipTarn& ship);
