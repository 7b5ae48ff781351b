/*
 * Decodes a BMP into 24-bit pixels. ReadBmpImage reads the header, turns down what DecodePixel has
 * no way to read, takes a palette for depths up to 8 bits and checks that the pixel data is long
 * enough. Only then does it write to `image`, so a failure leaves that as it was.
 */
#include "engine/render/image_readers.h"

#include <array>
#include <cmath>
#include <cstdlib>

namespace {

constexpr std::size_t FileHeaderBytes = 14;
constexpr std::size_t OutputBytes = 3;

struct BmpHeader {
    std::uint32_t pixelOffset, headerSize;
    std::int64_t width, height;
    std::uint16_t bitCount;
    std::uint32_t compression, colorsUsed;
};

BmpHeader ReadHeader(ByteReader& file) {
    BmpHeader header = {};
    file.Seek(10);
    header.pixelOffset = file.UInt32();
    header.headerSize = file.UInt32();
    header.width = file.Int32();
    header.height = file.Int32();
    file.Skip(2); // planes
    header.bitCount = file.Word();
    header.compression = file.UInt32();
    file.Skip(12); // size of the pixels, resolution
    header.colorsUsed = file.Word();
    return header;
}

bool CanDecode(const BmpHeader& header) {
    const bool runLengthEncoded = header.compression == 1 || header.compression == 2;
    // The fields are read as a 40-byte header has them; in a shorter one, such as the 12-byte kind
    // with 16-bit sizes, they would be nonsense.
    if (header.headerSize < 40 || runLengthEncoded || header.width == 0 || header.height == 0)
        return false;
    switch (header.bitCount) {
    case 1:
    case 4:
    case 8:
    case 16:
    case 24:
    case 32:
        return true;
    default:
        return false;
    }
}

using Palette = std::array<std::array<std::uint8_t, OutputBytes>, 256>;

Palette ReadPalette(ByteReader& file, const BmpHeader& header) {
    Palette palette = {};
    file.Seek(FileHeaderBytes + header.headerSize);
    // At most 256, as palettes are read for depths up to 8 bits; 4 bits make 16 colours. Entries
    // from `count` on stay black.
    const std::size_t most = std::size_t(1) << header.bitCount;
    const std::size_t count = header.colorsUsed && header.colorsUsed < most ? header.colorsUsed : most;
    for (std::size_t i = 0; i < count; ++i) {
        for (std::uint8_t& channel : palette[i])
            channel = file.Byte();
        file.Skip(1);
    }
    return palette;
}

// Writes one pixel; `row` is the file's row, where colours are already blue, green, red.
void DecodePixel(const std::uint8_t* row, std::size_t x, unsigned bits, const Palette& palette,
                 std::uint8_t* pixel) {
    const std::uint8_t* source = row + x * bits / 8;
    if (bits <= 8) {
        // The leftmost pixel is in the highest bits: with 4 bits, pixel 3 is in byte 1 at shift 8
        // - 4 - 12 % 8 = 0, the lower half.
        const auto shift = static_cast<unsigned>(8 - bits - x * bits % 8);
        source = palette[static_cast<std::size_t>(*source >> shift & ((1 << bits) - 1))].data();
    } else if (bits == 16) {
        const int value = source[0] | source[1] << 8;
        // Five bits a channel with blue lowest; the cast cuts off the other two. 31 becomes 248.
        pixel[0] = static_cast<std::uint8_t>(value << 3);
        pixel[1] = static_cast<std::uint8_t>((value >> 5 & 31) << 3);
        pixel[2] = static_cast<std::uint8_t>((value >> 10 & 31) << 3);
        return;
    }
    pixel[0] = source[0];
    pixel[1] = source[1];
    pixel[2] = source[2];
}

} // namespace

bool ReadBmpImage(ByteReader file, TextureImage& image) {
    if (file.Byte() != 'B' || file.Byte() != 'M')
        return false;
    const BmpHeader header = ReadHeader(file);
    if (file.Overrun() || !CanDecode(header))
        return false;
    const Palette palette = header.bitCount <= 8 ? ReadPalette(file, header) : Palette();

    const auto width = static_cast<std::size_t>(std::abs(header.width));
    const auto height = static_cast<std::size_t>(std::abs(header.height));
    const std::size_t usedBytes = (width * header.bitCount + 7) / 8;
    // Rows are padded to 4 bytes: 5 pixels of 24 bits use 15 and take 16.
    const std::size_t rowBytes = (usedBytes + 3) / 4 * 4;
    file.Seek(header.pixelOffset);
    // The last row may lack its padding: three rows of 15 used bytes need 2 * 16 + 15 = 47, and 47
    // / 16 + 1 = 3 lets them through.
    if (file.Overrun() || file.Left() / rowBytes + 1 < height)
        return false;
    const std::span<const std::uint8_t> rows = file.Take((height - 1) * rowBytes + usedBytes);
    if (rows.empty())
        return false;

    image.pixels.resize(width * height * OutputBytes);
    const bool topDown = header.height < 0, mirrored = header.width < 0;
    for (std::size_t y = 0; y < height; ++y) {
        const std::uint8_t* row = rows.data() + y * rowBytes;
        // Rows go out bottom first, as files usually have them; a negative height means top first,
        // so those are turned over.
        std::uint8_t* target = image.pixels.data() + (topDown ? height - 1 - y : y) * width * OutputBytes;
        for (std::size_t x = 0; x < width; ++x)
            DecodePixel(row, x, header.bitCount, palette,
                        target + (mirrored ? width - 1 - x : x) * OutputBytes);
    }
    image.width = static_cast<std::uint32_t>(width);
    image.height = static_cast<std::uint32_t>(height);
    image.mipCount = 1;
    image.code = ImageRGB24;
    return true;
}
