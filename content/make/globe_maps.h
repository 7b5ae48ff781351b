#pragma once

#include "content/make/painter.h"
#include "engine/core/vector.h"

#include <algorithm>
#include <cmath>
#include <numbers>

// Maps of planets show half a globe, which the other half repeats: they go on at the left and right edge. The
// first row is the south pole.

struct Spot {
    N5mVector place; // for noise: once round for half a globe
    float latitude;  // from -1 to 1, the sine
};

inline Spot SpotOf(int size, int x, int y) {
    constexpr float pi = std::numbers::pi_v<float>;
    const float around = 2 * pi * (static_cast<float>(x) + 0.5f) / static_cast<float>(size),
                up = pi * ((static_cast<float>(y) + 0.5f) / static_cast<float>(size) - 0.5f);
    return {{std::cos(up) * std::cos(around), 2 * std::sin(up), std::cos(up) * std::sin(around)},
            std::sin(up)};
}

inline Colour WithAlpha(const Colour& colour, float alpha) { return {colour.r, colour.g, colour.b, alpha}; }

template <class Paint>
Picture Map(int size, Paint paint) {
    Picture picture(size);
    for (int y = 0; y < size; ++y)
        for (int x = 0; x < size; ++x)
            picture.At(x, y) = paint(SpotOf(size, x, y));
    return picture;
}

// Red the height, with its finer half in the alpha.
inline Colour HeightColour(float height) {
    const float steps = std::clamp(height, 0.0f, 1.0f) * 255;
    return {std::floor(steps) / 255, 0, 0, (steps - std::floor(steps)) * 256 / 255};
}
