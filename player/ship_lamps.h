#pragma once

#include "platform/types.h"

#include <string>
#include <vector>

class ShipTarn;

// What the pilot has to know in one word, as long as it lasts, and the key that ends it.
struct ShipLamp {
    std::string text;
    DWORD colour;        // alarms blink
    int picture;         // the number of its picture in layouts that have some, or -1
    bool isList = false; // of what is broken; it may be long
};
constexpr int LampPictureCount = 13;
std::vector<ShipLamp> FindLitLamps(const ShipTarn& ship);
