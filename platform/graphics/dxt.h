#pragma once

#include <cstdint>

namespace graphics {

// One block of 4 x 4 pixels as A8R8G8B8 words, row by row. kind is 1, 3 or 5.
void DecodeDxtBlock(int kind, const std::uint8_t* block, std::uint32_t* pixels);

} // namespace graphics
