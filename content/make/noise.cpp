/*
 * Gives every whole-number point a fixed random value and blends between the eight round a place.
 * Nothing is stored, so the same place always gives the same value.
 */
#include "content/make/noise.h"

#include <cmath>
#include <cstdint>

float Noise(const N5mVector& at) {
    const auto corner = [](int x, int y, int z) {
        // Unsigned numbers wrap on overflow, so negative places work too.
        std::uint32_t bits =
            std::uint32_t(x) * 73856093u ^ std::uint32_t(y) * 19349663u ^ std::uint32_t(z) * 83492791u;
        bits = (bits ^ bits >> 13) * 1274126177u;
        return static_cast<float>((bits ^ bits >> 16) & 0xFFFF) / 32767.5f - 1;
    };
    // Rounds down, also below 0: -0.3 lies in cell -1 at 0.7.
    const int x = static_cast<int>(std::floor(at.x)), y = static_cast<int>(std::floor(at.y)),
              z = static_cast<int>(std::floor(at.z));
    const auto smooth = [](float t) { return t * t * (3 - 2 * t); };
    const float u = smooth(at.x - static_cast<float>(x)), v = smooth(at.y - static_cast<float>(y)),
                w = smooth(at.z - static_cast<float>(z));
    const auto line = [&](int j, int k) { return std::lerp(corner(x, j, k), corner(x + 1, j, k), u); };
    return std::lerp(std::lerp(line(y, z), line(y + 1, z), v),
                     std::lerp(line(y, z + 1), line(y + 1, z + 1), v), w);
}

// Each grain has half the strength, so the sum stays between -2 and 2.
float Roughness(N5mVector at, int grains) {
    float sum = 0, strength = 1;
    for (int i = 0; i < grains; ++i, strength *= 0.5f, at *= 2.03f)
        sum += strength * Noise(at);
    return sum;
}
