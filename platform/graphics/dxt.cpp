/*
 * Unpacks one compressed block into 16 pixels. DecodeDxtBlock lets DecodeColours write whole
 * pixels first; for kinds 3 and 5 the alpha from the block's first eight bytes then replaces the
 * opaque one, so this order matters.
 */
#include "platform/graphics/dxt.h"

namespace graphics {
namespace {

struct Colour {
    int r, g, b;

    static Colour From565(unsigned word) {
        // Repeats the upper bits below, so the range is filled: 31 becomes 248 | 7 = 255, and 0
        // stays 0. The word must fit in 16 bits.
        int r = word >> 11, g = word >> 5 & 63, b = word & 31;
        return {r << 3 | r >> 2, g << 2 | g >> 4, b << 3 | b >> 2};
    }
    static Colour Mix(Colour a, int partsA, Colour b, int partsB) {
        int all = partsA + partsB;
        return {(a.r * partsA + b.r * partsB) / all, (a.g * partsA + b.g * partsB) / all,
                (a.b * partsA + b.b * partsB) / all};
    }
    std::uint32_t Word() const { return std::uint32_t(r) << 16 | std::uint32_t(g) << 8 | std::uint32_t(b); }
};

// Only DXT1 has the mode with three colours and a hole.
void DecodeColours(const std::uint8_t* block, bool mayHaveHoles, std::uint32_t* pixels) {
    unsigned first = block[0] | block[1] << 8, second = block[2] | block[3] << 8;
    Colour a = Colour::From565(first), b = Colour::From565(second);
    std::uint32_t palette[4] = {a.Word() | 0xFF000000u, b.Word() | 0xFF000000u};
    if (first > second || !mayHaveHoles) {
        palette[2] = Colour::Mix(a, 2, b, 1).Word() | 0xFF000000u;
        palette[3] = Colour::Mix(a, 1, b, 2).Word() | 0xFF000000u;
    } else {
        palette[2] = Colour::Mix(a, 1, b, 1).Word() | 0xFF000000u;
        palette[3] = 0;
    }
    // A byte for each row, two bits for each pixel, the lowest first: pixel 6 has bits 4 and 5 of
    // block[5].
    for (int i = 0; i < 16; ++i)
        pixels[i] = palette[block[4 + i / 4] >> (i % 4 * 2) & 3];
}

void SetAlpha(std::uint32_t& pixel, unsigned alpha) { pixel = (pixel & 0xFFFFFF) | alpha << 24; }

void DecodeInterpolatedAlpha(const std::uint8_t* block, std::uint32_t* pixels) {
    unsigned a = block[0], b = block[1];
    unsigned palette[8] = {a, b, 0, 0, 0, 0, 0, 255};
    // With a > b six values lie between the ends and overwrite the 0 and 255 above; otherwise four
    // do, and these two stay. For 255 and 0, palette[2] is 255 * 6 / 7 = 218.
    unsigned steps = a > b ? 7 : 5;
    for (unsigned i = 1; i < steps; ++i)
        palette[i + 1] = (a * (steps - i) + b * i) / steps;
    std::uint64_t indices = 0;
    for (int i = 0; i < 6; ++i)
        indices |= std::uint64_t(block[2 + i]) << (8 * i);
    for (int i = 0; i < 16; ++i)
        SetAlpha(pixels[i], palette[indices >> (3 * i) & 7]);
}

} // namespace

void DecodeDxtBlock(int kind, const std::uint8_t* block, std::uint32_t* pixels) {
    DecodeColours(kind == 1 ? block : block + 8, kind == 1, pixels);
    if (kind == 3)
        for (int i = 0; i < 16; ++i)
            SetAlpha(pixels[i], (block[i / 2] >> (i % 2 * 4) & 15) * 17u);
    if (kind == 5)
        DecodeInterpolatedAlpha(block, pixels);
}

} // namespace graphics
