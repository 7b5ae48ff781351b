#pragma once

#include "engine/script/storage.h"

#include <charconv>
#include <cmath>

// A number that a script can read again: what is none becomes 0.
inline double Finite(double number) { return std::isfinite(number) ? number : 0; }

// The shortest text that reads as the same number again.
template <class Number>
Storage& WriteNumber(Storage& storage, Number number) {
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, std::isfinite(number) ? number : 0).ptr;
    return storage.WriteText({text, static_cast<std::size_t>(end - text)});
}
