#pragma once

#include <cstdint>
#include <vector>

// A grid of heights for terrain. Row 0 is the bottom row of the picture.
struct HeightMap {
    std::uint32_t width = 0;
    std::uint32_t height = 0;
    std::vector<float> values;

    // DDS files hold the heights themselves (32-bit floats); of other pictures a channel is taken, 0 to 1:
    // 0 blue, 1 green, 2 red, 3 alpha. Gives 1, or 0 when it can't be read.
    int Load(const char* path, int channel);

    // -1000 outside the grid.
    float Sample(std::uint32_t row, std::uint32_t column) const;
};
