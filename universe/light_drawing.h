#pragma once

#include "engine/render/device.h"
#include "universe/light_groups.h"

#include <cmath>
#include <vector>

// What all drawers of lights share.

// How a sort of light looks: its sprite's size for a size of 1, and its cell in the picture of all lights.
struct FlareEffect {
    float halfWidth = 0, halfHeight = 0;
    float left = 0, top = 0, right = 0, bottom = 0;

    // Two edges share a number: the first one has five digits before the point, the second one stands behind.
    Register Pack() const {
        return {std::trunc(left * 100000) + right * 0.1f, std::trunc(top * 100000) + bottom * 0.1f, halfWidth,
                halfHeight};
    }
};

// Whether a dot there is drawn: some pixels of it still reach in from beside the picture. The last number of
// a place is 1, that of a direction 0.
inline bool IsInPicture(const Register* toScreen, const Register& point) {
    constexpr float reach = 1.1f;
    const auto along = [&](const Register& axis) {
        return axis[0] * point[0] + axis[1] * point[1] + axis[2] * point[2] + axis[3] * point[3];
    };
    const float edge = reach * along(toScreen[3]);
    return std::abs(along(toScreen[0])) < edge && std::abs(along(toScreen[1])) < edge;
}

inline void SetPixelRegister(float colour, float alpha) {
    const float values[4] = {colour, colour, colour, alpha};
    DevSetPixelShaderConstants(0, values, 1);
}

// Draws lights that smoke leaves equally clear together: draw(first, count). Most are.
template <class Draw>
void ForEachAlike(const std::vector<float>& clear, Draw draw) {
    for (std::size_t from = 0, to = 0; from < clear.size(); from = to) {
        do // what is no number isn't even like itself
            ++to;
        while (to < clear.size() && clear[to] == clear[from]);
        draw(static_cast<unsigned>(from), static_cast<unsigned>(to - from));
    }
}
