/*
 * Changes the pixel format of a texture image in place. Convert checks both codes, then Decode
 * turns the pixels into 32-bit ones and Encode turns those into the wanted format. Plain formats
 * run through ChangePixels with a small function for one pixel; the remaining codes go to the DXT
 * functions. The code says how the bytes are to be read, so ChangePixels replaces both together.
 */
#include "engine/render/dxt.h"
#include "engine/render/texture_image.h"

// Every conversion goes through 32-bit pixels. All levels are converted alike, so a chain of plain pixels is
// one long row.

namespace {

constexpr std::uint32_t Pixel(std::uint32_t alpha, std::uint32_t red, std::uint32_t green,
                              std::uint32_t blue) {
    return alpha << 24 | red << 16 | green << 8 | blue;
}

std::uint32_t Decode24(std::uint32_t value) { return 0xFF000000 | value; }

// Scales by the largest value of the channel, so that full stays full: red 31 gives 255, red 16
// gives 16 * 255 / 31 = 131. Red needs no mask, as the value has 16 bits.
std::uint32_t Decode565(std::uint32_t value) {
    return Pixel(255, (value >> 11) * 255 / 31, (value >> 5 & 63) * 255 / 63, (value & 31) * 255 / 31);
}

// 17 is 255 / 15: 15 becomes 255 and 8 becomes 136.
std::uint32_t Decode4444(std::uint32_t value) {
    return Pixel((value >> 12) * 17, (value >> 8 & 15) * 17, (value >> 4 & 15) * 17, (value & 15) * 17);
}

// Drops alpha and cuts off the low bits. What Decode565 made comes back exactly: 131 >> 3 is 16
// again.
std::uint32_t Encode565(std::uint32_t pixel) {
    return (pixel >> 8 & 0xF800) | (pixel >> 5 & 0x07E0) | (pixel >> 3 & 0x001F);
}

std::uint32_t Encode4444(std::uint32_t pixel) {
    return (pixel >> 16 & 0xF000) | (pixel >> 12 & 0x0F00) | (pixel >> 8 & 0x00F0) | (pixel >> 4 & 0x000F);
}

// Two channels and the single channel lie in the low bytes, with nothing around them.
std::uint32_t Same(std::uint32_t value) { return value; }

template <unsigned SourceBytes, unsigned TargetBytes, class Change>
void ChangePixels(TextureImage& image, std::uint32_t newCode, Change change) {
    // Bytes at the end that don't fill a pixel are dropped.
    const std::size_t count = image.pixels.size() / SourceBytes;
    std::vector<std::uint8_t> changed(count * TargetBytes);
    const std::uint8_t* source = image.pixels.data();
    std::uint8_t* target = changed.data();
    for (std::size_t pixel = 0; pixel < count; ++pixel) {
        // Low byte first, on reading and on writing. Bytes the source lacks are 0; those the
        // target lacks are cut off.
        std::uint32_t value = 0;
        for (unsigned byte = 0; byte < SourceBytes; ++byte)
            value |= static_cast<std::uint32_t>(*source++) << (8 * byte);
        value = change(value);
        for (unsigned byte = 0; byte < TargetBytes; ++byte)
            *target++ = static_cast<std::uint8_t>(value >> (8 * byte));
    }
    image.pixels = std::move(changed);
    image.code = newCode;
}

bool Decode(TextureImage& image) {
    switch (image.code) {
    case ImageWork:
    case ImageARGB32:
        return true;
    case ImageRGB24:
        return ChangePixels<3, 4>(image, ImageWork, Decode24), true;
    case ImageRGB565:
        return ChangePixels<2, 4>(image, ImageWork, Decode565), true;
    case ImageARGB4444:
        return ChangePixels<2, 4>(image, ImageWork, Decode4444), true;
    case ImageV8U8:
        return ChangePixels<2, 4>(image, ImageWork, Same), true;
    case ImageA8:
        return ChangePixels<1, 4>(image, ImageWork, Same), true;
    default:
        return DxtDecompressImage(image, image.code);
    }
}

// Needs the four bytes a pixel that Decode leaves. The first two codes share that layout, so the
// label alone changes.
bool Encode(TextureImage& image, std::uint32_t code) {
    switch (code) {
    case ImageWork:
    case ImageARGB32:
        image.code = code;
        return true;
    case ImageRGB24:
        return ChangePixels<4, 3>(image, code, Same), true;
    case ImageRGB565:
        return ChangePixels<4, 2>(image, code, Encode565), true;
    case ImageARGB4444:
        return ChangePixels<4, 2>(image, code, Encode4444), true;
    case ImageV8U8:
        return ChangePixels<4, 2>(image, code, Same), true;
    case ImageA8:
        return ChangePixels<4, 1>(image, code, Same), true;
    default:
        return DxtCompressImage(image, code);
    }
}

bool IsImageCode(std::uint32_t code) {
    constexpr std::uint32_t firstOfFile = ImageFormatId(ImageRGB24);
    const std::uint32_t id = ImageFormatId(code);
    // The range is tested first, because the shift is valid for ids from firstOfFile on.
    return code == ImageWork || (id >= firstOfFile && id <= ImageFormatId(ImageA8) &&
                                 ImageCodeOfFormat(1u << (id - firstOfFile)) == code);
}

} // namespace

bool TextureImage::Convert(std::uint32_t newCode) {
    if (!IsImageCode(code) || !IsImageCode(newCode))
        return false;
    return code == newCode || (Decode(*this) && Encode(*this, newCode));
}
