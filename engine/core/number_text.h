#pragma once

#include <string_view>

// The number that a text begins with, after blanks, and 0 when there is none: "1.5 km" is 1.5, "km" is 0.
// Always with a decimal point; neither hexadecimal nor "inf".
double LeadingNumber(std::string_view text);

// A number, and nothing behind it but words of their own: "1.5 km", not "25O" or "0,08".
bool HoldsNumber(std::string_view text);

// The same for whole numbers. Colours are written as unsigned 32-bit numbers, so a large one wraps round.
int LeadingInteger(std::string_view text);
