#pragma once

#include <string>

// The pictures that the folder's texts name.
void PaintFolder(const std::string& folder);

// Places on the planet, by its map. Degrees; the map repeats on the other half.
struct Place {
    double latitude, longitude;
};
constexpr Place InTheWoods{12, 40}, OnTheMeadows{12, 85}, AtSea{-25, 50};
