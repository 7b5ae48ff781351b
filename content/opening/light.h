#pragma once

#include "content/make/lettering.h"

#include <algorithm>
#include <cmath>

// Pictures as light that is looked up at any place, and letters that shine.

constexpr Colour Pale = {0.84f, 1, 1}, Cyan = {0.21f, 0.84f, 0.9f}, Amber = {1, 0.66f, 0.26f};

inline Colour operator+(const Colour& a, const Colour& b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }

// Between four pixels. The place must lie inside of the picture, half a pixel from its edge.
template <class Row>
auto Interpolate(float x, float y, const Row& row) {
    const int column = static_cast<int>(x - 0.5f), line = static_cast<int>(y - 0.5f);
    const float right = x - 0.5f - static_cast<float>(column), below = y - 0.5f - static_cast<float>(line);
    const auto *upper = row(line) + column, *lower = row(line + 1) + column;
    return (upper[0] * (1 - right) + upper[1] * right) * (1 - below) +
           (lower[0] * (1 - right) + lower[1] * right) * below;
}

// The edge goes on outside.
inline Colour Look(const Canvas& canvas, float x, float y) {
    return Interpolate(std::clamp(x, 0.5f, static_cast<float>(canvas.width) - 1),
                       std::clamp(y, 0.5f, static_cast<float>(canvas.height) - 1),
                       [&](int line) { return &canvas.At(0, line); });
}

// Letters, and soft light round them.
class Shine {
public:
    struct Light {
        float letter, glow; // 0 to 1
        Light operator*(float part) const { return {letter * part, glow * part}; }
        Light operator+(const Light& other) const { return {letter + other.letter, glow + other.glow}; }
    };

    explicit Shine(const Canvas& letters, int reach = 12); // pixels

    Light At(float x, float y) const {
        if (y < top || y > bottom || x < 0.5f || x > static_cast<float>(width) - 1)
            return {0, 0};
        return Interpolate(x, y, [&](int line) {
            return &light[static_cast<std::size_t>(line) * static_cast<std::size_t>(width)];
        });
    }

private:
    void Blur(int reach);

    const int width, height;
    float top = 0, bottom = 0; // no light is above or below
    std::vector<Light> light;
};

// A line of letters, centred.
void WriteCentred(Canvas& canvas, const std::string& fontFile, int pixels, float x, float baseLine,
                  const std::string& text, float spacing, const Colour& colour = {1, 1, 1});

// The game's name, centred: a small word above a large one.
void WriteGameName(Canvas& canvas, const std::string& fontFile, int pixels, float x, float baseLine,
                   float spacing);
