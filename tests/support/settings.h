#pragma once

#include <cstdlib>
#include <sstream>
#include <string>

// What whoever runs a test may ask of it in the environment: TARN_ROUNDS=60, say, when he has more time.
template <class Number>
Number GetTestSetting(const char* name, Number usual) {
    if (const char* const text = std::getenv(name))
        std::istringstream(text) >> usual;
    return usual;
}
inline std::string GetTestSetting(const char* name, const char* usual) {
    const char* const text = std::getenv(name);
    return text ? text : usual;
}
