/*
 * Builds BMP, TGA and TXB files in memory as strings of bytes, and turns a loaded picture back
 * into letters for comparison. Little writes the numbers, Pixels the colours, and the file
 * builders put headers in front of them; TXB files are nested from Chunk and TxbDescription.
 * Corners goes the other way, from a TextureImage to four letters.
 */
#pragma once

#include "engine/render/texture_image.h"

#include <cstdint>
#include <string>
#include <string_view>

// Small picture files for tests, written byte by byte. Pixels are given as letters, in the file's order.

inline std::string Little(std::uint32_t value, int bytes) {
    std::string text;
    // The low byte comes first: 0x0403 in 4 bytes is 03 04 00 00. Beyond four bytes only zeros
    // follow, which the headers use for blank fields.
    for (; bytes > 0; --bytes, value >>= 8)
        text += static_cast<char>(value & 0xFF);
    return text;
}

// Red, Green, Blue, White or blacK as a pixel of 16, 24 or 32 bits.
inline std::string Pixels(std::string_view letters, int bits) {
    std::string bytes;
    for (const char letter : letters) {
        const bool red = letter == 'R' || letter == 'W', green = letter == 'G' || letter == 'W',
                   blue = letter == 'B' || letter == 'W';
        // Sixteen bits hold five for each colour, with the top bit clear. The opaque alpha of the
        // other branch is cut off by Little at 24 bits.
        if (bits == 16)
            bytes += Little((red ? 0x7C00u : 0) | (green ? 0x03E0u : 0) | (blue ? 0x001Fu : 0), 2);
        else
            bytes += Little((red ? 0xFF0000u : 0) | (green ? 0xFF00u : 0) | (blue ? 0xFFu : 0) | 0xFF000000u,
                            bits / 8);
    }
    return bytes;
}

// Negative sizes keep their bit pattern in the cast. Callers pad the rows to four bytes
// themselves.
inline std::string BmpFile(int width, int height, int bits, const std::string& palette,
                           const std::string& rows) {
    // 14 bytes of file header and 40 of picture header come before the palette, whose entries take
    // 4 bytes each.
    const auto start = static_cast<std::uint32_t>(54 + palette.size());
    return "BM" + Little(0, 8) + Little(start, 4) + Little(40, 4) +
           Little(static_cast<std::uint32_t>(width), 4) + Little(static_cast<std::uint32_t>(height), 4) +
           Little(1, 2) + Little(static_cast<std::uint32_t>(bits), 2) + Little(0, 16) +
           Little(static_cast<std::uint32_t>(palette.size() / 4), 4) + Little(0, 4) + palette + rows;
}

// A map begins at entry 1 and has 24-bit colours.
inline std::string TgaFile(int type, int width, int height, int bits, int descriptor, const std::string& map,
                           const std::string& rows) {
    // The leading 2 is the length of the "id" text behind the 18-byte header; a reader that does
    // not skip it gets shifted pixels.
    return Little(2, 1) + Little(!map.empty(), 1) + Little(static_cast<std::uint32_t>(type), 1) +
           Little(!map.empty(), 2) + Little(static_cast<std::uint32_t>(map.size() / 3), 2) + Little(24, 1) +
           Little(0, 4) + Little(static_cast<std::uint32_t>(width), 2) +
           Little(static_cast<std::uint32_t>(height), 2) + Little(static_cast<std::uint32_t>(bits), 1) +
           Little(static_cast<std::uint32_t>(descriptor), 1) + "id" + map + rows;
}

inline std::string Chunk(const std::string& tag, const std::string& content) {
    // The size includes the tag and itself: "NOTE" with "hm" says 10.
    return tag + Little(static_cast<std::uint32_t>(content.size() + 8), 4) + content;
}

inline std::string TxbDescription(std::uint32_t format, std::uint32_t width, std::uint32_t height,
                                  std::uint32_t levels) {
    return Chunk("DESC",
                 Little(format, 4) + Little(width, 4) + Little(height, 4) + Little(levels, 4) + Little(0, 8));
}

// A picture's four corners, top left, top right, bottom left, bottom right, as letters.
inline std::string Corners(TextureImage image) {
    std::string letters;
    if (!image.Convert(ImageARGB32))
        return letters;
    // Rows are stored from the bottom up, so the top one is the last.
    for (const std::uint32_t row : {image.height - 1, 0u})
        for (const std::uint32_t column : {0u, image.width - 1}) {
            const std::uint8_t* pixel = image.pixels.data() + (row * image.width + column) * 4;
            // Blue counts 1, green 2 and red 4, so pure red picks letter 4, 'R'. Mixtures give
            // '?'. The threshold leaves room for the losses of JPEG.
            const int bright = (pixel[0] > 127) | (pixel[1] > 127) << 1 | (pixel[2] > 127) << 2;
            letters += "KBG?R??W"[bright];
        }
    return letters;
}
