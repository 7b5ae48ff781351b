#pragma once

#include "planets/square_painter.h"

#include <algorithm>
#include <functional>
#include <utility>
#include <vector>

// A square painted with fewer pixels. It says where coasts are, which need all of them, and what lies between
// them. Of a square that wants more than its coasts there is none: all of that is fine.
class SquareSketch {
public:
    using Square = SquarePainter::Square;
    using MayHideCoast = std::function<bool(const Square::Spot&)>; // a coast that such pixels don't show

    SquareSketch(const SquarePainter& painter, Square square, const MayHideCoast& mayHideCoast,
                 const std::atomic<bool>& stop);

    // Whether the square needs pixels of its own there, or so near to it.
    bool IsFine(int x, int y, int around = 0) const {
        const auto has = [this](int i, int j) {
            return coasts[Index(std::clamp(i / Step, 0, size - 1), std::clamp(j / Step, 0, size - 1))];
        };
        return size == 0 || has(x - around, y - around) || has(x + around, y - around) ||
               has(x - around, y + around) || has(x + around, y + around);
    }
    // Between the middles of four pixels.
    std::uint32_t At(int x, int y) const {
        constexpr int parts = 2 * Step;
        const auto find = [this](int place) {
            const int at = std::clamp(2 * place + 1 - Step, 0, parts * (size - 1) - 1);
            return std::pair(at / parts, static_cast<std::uint32_t>(at % parts));
        };
        const auto [column, u] = find(x);
        const auto [row, v] = find(y);
        const auto mix = [](std::uint32_t from, std::uint32_t to, std::uint32_t part) { // two bytes at once
            constexpr std::uint32_t bytes = 0xFF00FF;
            const auto both = [&](int shift) {
                return ((from >> shift & bytes) * (parts - part) + (to >> shift & bytes) * part) / parts &
                       bytes;
            };
            return both(8) << 8 | both(0);
        };
        const std::uint32_t* const low = &pixels[Index(column, row)];
        return mix(mix(low[0], low[1], u), mix(low[size], low[size + 1], u), v);
    }

private:
    static constexpr int Step = 8; // pixels of the square
    std::size_t Index(int x, int y) const { return static_cast<std::size_t>(y * size + x); }
    void FindCoasts(const Square& square, const MayHideCoast& mayHideCoast);

    int size = 0;
    std::vector<std::uint32_t> pixels;
    std::vector<char> coasts;
};
