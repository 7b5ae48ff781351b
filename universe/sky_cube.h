#pragma once

#include "engine/core/vector.h"

#include <cmath>
#include <cstdlib>

// The shape that the sky is painted on: a cube that bulges, so that its pictures are stretched evenly.

constexpr int SkySides = 6, SkySteps = 4; // each side is a grid of so many cells

// A grid point. Column and row run from 0 to SkySteps, along the picture's width and height.
inline N5mVector SkyGridPoint(int side, int column, int row) {
    // By the distance from the middle of the side, in cells: how far the point lies ahead, and how far it
    // lies to the side in which the first number counts.
    constexpr float ahead[3][3] = {
        {41.975f, 39.091f, 30.478f}, {39.091f, 36.450f, 28.647f}, {30.478f, 28.647f, 25}};
    constexpr float aside[3][3] = {{0, 0, 0}, {16.657f, 15.808f, 14.833f}, {30.478f, 28.647f, 25}};
    struct Axes {
        N5mVector ahead, along, up;
    };
    static constexpr Axes axes[SkySides] = {
        {{0, -1, 0}, {1, 0, 0}, {0, 0, 1}}, {{1, 0, 0}, {0, 1, 0}, {0, 0, 1}},
        {{0, 1, 0}, {-1, 0, 0}, {0, 0, 1}}, {{-1, 0, 0}, {0, -1, 0}, {0, 0, 1}},
        {{0, 0, 1}, {0, 1, 0}, {-1, 0, 0}}, {{0, 0, -1}, {0, 1, 0}, {1, 0, 0}},
    };
    const int x = column - SkySteps / 2, y = row - SkySteps / 2;
    const int i = std::abs(x), j = std::abs(y);
    const auto sign = [](int value) { return value < 0 ? -1.f : 1.f; };
    return axes[side].ahead * ahead[i][j] + axes[side].along * (sign(x) * aside[i][j]) +
           axes[side].up * (sign(y) * aside[j][i]);
}

// Any place of a side's picture: u and v run from 0 to 1, v downwards in the picture.
inline N5mVector SkyPoint(int side, float u, float v) {
    const float x = u * SkySteps, y = v * SkySteps;
    const int column = x < SkySteps ? static_cast<int>(x) : SkySteps - 1,
              row = y < SkySteps ? static_cast<int>(y) : SkySteps - 1;
    const float right = x - static_cast<float>(column), down = y - static_cast<float>(row);
    const N5mVector upper = SkyGridPoint(side, column, row) * (1 - right) +
                            SkyGridPoint(side, column + 1, row) * right,
                    lower = SkyGridPoint(side, column, row + 1) * (1 - right) +
                            SkyGridPoint(side, column + 1, row + 1) * right;
    return upper * (1 - down) + lower * down;
}
