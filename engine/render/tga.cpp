/*
 * Decodes uncompressed TGA pictures, colour-mapped, true-colour or grey, into one level of 24 or
 * 32 bits a pixel, bottom row first. The header is checked before anything is sized by it; then
 * the identification bytes, the map and the pixels are taken in the order of the file. A decoder
 * makes four bytes of a pixel, of which the output keeps three or four, while rows that already
 * have the output's layout are copied whole. The image is written only after the last check, so a
 * failure leaves it as it was.
 */
#include "engine/render/image_readers.h"

#include <algorithm>
#include <array>

namespace {

enum TgaType { ColorMapped = 1, TrueColor = 2, Grey = 3 };

struct TgaHeader {
    std::uint8_t idLength, mapType, type;
    std::uint16_t mapFirst, mapLength;
    std::uint8_t mapBits;
    std::uint16_t width, height;
    std::uint8_t bits, descriptor;
};

TgaHeader ReadTgaHeader(ByteReader& file) {
    // The order of these reads is the file's layout. It packs the fields into 18 bytes, while the
    // struct has padding, so the header can't be copied over in one piece.
    TgaHeader header;
    header.idLength = file.Byte();
    header.mapType = file.Byte();
    header.type = file.Byte();
    header.mapFirst = file.Word();
    header.mapLength = file.Word();
    header.mapBits = file.Byte();
    file.Skip(4); // origin
    header.width = file.Word();
    header.height = file.Word();
    header.bits = file.Byte();
    header.descriptor = file.Byte();
    return header;
}

bool IsOneOf(int bits, std::initializer_list<int> known) {
    return std::find(known.begin(), known.end(), bits) != known.end();
}

bool CanDecode(const TgaHeader& header) {
    if (header.width == 0 || header.height == 0)
        return false;
    switch (header.type) {
    case ColorMapped:
        return header.mapType == 1 && IsOneOf(header.mapBits, {16, 24, 32}) &&
               IsOneOf(header.bits, {1, 4, 8, 16});
    case TrueColor:
        return IsOneOf(header.bits, {16, 24, 32});
    case Grey:
        return IsOneOf(header.bits, {1, 4, 8, 16});
    default: // the run-length encoded ones among them
        return false;
    }
}

using TgaColor = std::array<std::uint8_t, 4>;

TgaColor ReadColor(const std::uint8_t* source, unsigned bits) {
    if (bits == 16) {
        // Five bits a channel with blue lowest; the top bit is ignored and alpha is full. 0x7C00
        // gives 0, 0, 248, 255, so the brightest channel stops at 248.
        const int value = source[0] | source[1] << 8;
        return {static_cast<std::uint8_t>(value << 3), static_cast<std::uint8_t>((value >> 5 & 31) << 3),
                static_cast<std::uint8_t>((value >> 10 & 31) << 3), 255};
    }
    return {source[0], source[1], source[2], bits == 32 ? source[3] : std::uint8_t(255)};
}

// Pixels and map entries of whole bytes, or parts of a byte with the highest bits first. Rows are not padded:
// a row may begin inside a byte.
unsigned ReadValue(const std::uint8_t* pixels, std::size_t index, unsigned bits) {
    if (bits == 16)
        return static_cast<unsigned>(pixels[2 * index] | pixels[2 * index + 1] << 8);
    // With 4 bits, index 3 begins at bit 12: byte 1, shifted by 8 - 4 - 4 = 0, which is its low
    // half. Widths of 1, 4 and 8 never cross a byte; 16 would make the shift wrap and is handled
    // above.
    const std::size_t position = index * bits;
    return static_cast<unsigned>(pixels[position / 8] >> (8 - bits - position % 8)) & ((1u << bits) - 1);
}

// The header is held by reference and must outlive the decoder; the map is converted at once and
// isn't needed later.
class PixelDecoder {
public:
    PixelDecoder(const TgaHeader& header, std::span<const std::uint8_t> map)
        : header(header) {
        // Only for this type has mapBits been checked to be 16, 24 or 32. Another type's map may
        // have entries under 8 bits, and the step would then be 0.
        if (header.type == ColorMapped)
            for (std::size_t at = 0; at < map.size(); at += header.mapBits / 8u)
                colors.push_back(ReadColor(map.data() + at, header.mapBits));
    }

    unsigned OutputBytes() const {
        return header.type == Grey || (header.type == ColorMapped ? header.mapBits : header.bits) == 32 ? 4
                                                                                                        : 3;
    }

    TgaColor Decode(const std::uint8_t* pixels, std::size_t index) const {
        if (header.type == TrueColor)
            return ReadColor(pixels + index * (header.bits / 8u), header.bits);
        const unsigned value = ReadValue(pixels, index, header.bits);
        if (header.type == Grey) {
            // Scales the full range to 0..255: 7 of 4 bits gives 7 * 255 / 15 = 119. Alpha gets
            // the same value, hence the four output bytes.
            const auto grey = static_cast<std::uint8_t>(value * 255 / ((1u << header.bits) - 1));
            return {grey, grey, grey, grey};
        }
        // The map's first entry may stand for a higher index: with mapFirst 16, value 20 is entry
        // 4. A value below mapFirst wraps to a huge number and fails the size test, giving all
        // zeros.
        const std::size_t entry = value - std::size_t(header.mapFirst);
        return entry < colors.size() ? colors[entry] : TgaColor();
    }

private:
    const TgaHeader& header;
    std::vector<TgaColor> colors;
};

} // namespace

bool ReadTgaImage(ByteReader file, TextureImage& image) {
    const TgaHeader header = ReadTgaHeader(file);
    if (file.Overrun() || !CanDecode(header))
        return false;
    file.Skip(header.idLength);
    // True-colour pictures may carry a map too; it only has to be passed over.
    const std::size_t mapBytes =
        header.mapType == 1 ? std::size_t(header.mapLength) * ((header.mapBits + 7) / 8) : 0;
    const PixelDecoder decoder(header, file.Take(mapBytes));
    const std::size_t width = header.width, height = header.height;
    // The bits of all rows are rounded up together: 5 by 3 pixels of 1 bit take 2 bytes.
    const std::span<const std::uint8_t> pixels = file.Take((width * height * header.bits + 7) / 8);
    if (file.Overrun())
        return false;

    const std::size_t pixelBytes = decoder.OutputBytes();
    image.pixels.resize(width * height * pixelBytes);
    const bool mirrored = header.descriptor & 0x10, topDown = header.descriptor & 0x20;
    const bool wholeRows = header.type == TrueColor && header.bits >= 24 && !mirrored;
    for (std::size_t y = 0; y < height; ++y) {
        // Rows that the file stores from the top are turned over: of 4 rows, the first goes to row
        // 3.
        std::uint8_t* row = image.pixels.data() + (topDown ? height - 1 - y : y) * width * pixelBytes;
        if (wholeRows) {
            std::copy_n(pixels.data() + y * width * pixelBytes, width * pixelBytes, row);
            continue;
        }
        for (std::size_t x = 0; x < width; ++x) {
            const TgaColor color = decoder.Decode(pixels.data(), y * width + x);
            std::copy_n(color.data(), pixelBytes, row + (mirrored ? width - 1 - x : x) * pixelBytes);
        }
    }
    image.width = header.width;
    image.height = header.height;
    image.mipCount = 1;
    image.code = pixelBytes == 4 ? ImageARGB32 : ImageRGB24;
    return true;
}
