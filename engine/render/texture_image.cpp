/*
 * Works out where mip levels lie in memory, and flips images, rebuilds their chains and copies
 * levels out. Flipping and rebuilding go through ImageWork, where each pixel has four bytes, and
 * then convert back to the image's own format. Allocation and access both rest on
 * ImageLevelOffset, so sizes and offsets agree. Level 0 is the only source of a new chain.
 */
#include "engine/render/texture_image.h"

#include <algorithm>
#include <cstring>

namespace {

constexpr std::uint32_t WorkBytes = 4;

std::size_t RowBytes(std::uint32_t code, std::uint32_t width) {
    // Begun blocks count as whole ones: a DXT1 row of 5 pixels has 2 blocks, 16 bytes. ImageNone
    // has blocks of width 0 and gives 0 instead of dividing by it.
    const std::size_t blockWidth = ImageBlockWidth(code);
    return blockWidth ? (width + blockWidth - 1) / blockWidth * ImageBlockBytes(code) : 0;
}

std::size_t RowCount(std::uint32_t code, std::uint32_t height) {
    const std::size_t blockHeight = ImageBlockHeight(code);
    return blockHeight ? (height + blockHeight - 1) / blockHeight : 0;
}

int Average(const std::uint8_t* above, const std::uint8_t* below) {
    // Takes one channel of four neighbours: the pixel, the one to its right, and the two below.
    return (above[0] + above[WorkBytes] + below[0] + below[WorkBytes]) >> 2;
}

int SignedAverage(const std::uint8_t* above, const std::uint8_t* below) {
    // For channels with a sign. Bytes 255, 255, 1, 1 are -1, -1, 1, 1 and give 0, where Average
    // would give 128, which is -128 as a signed byte.
    const auto value = [](std::uint8_t byte) { return static_cast<std::int8_t>(byte); };
    return (value(above[0]) + value(above[WorkBytes]) + value(below[0]) + value(below[WorkBytes])) / 4;
}

// Makes the next level of 32-bit pixels. An odd side loses its last row or column.
template <class Mix>
void HalveLevel(const std::uint8_t* source, std::uint8_t* target, std::uint32_t width, std::uint32_t height,
                Mix mix) {
    const std::size_t pitch = std::size_t(width) * WorkBytes;
    // Both pointers are set anew for each pair of rows, so the last column of an odd width is
    // skipped and can't shift the rows below.
    for (std::uint32_t y = 0; y < height / 2; ++y) {
        const std::uint8_t* above = source + 2 * y * pitch;
        const std::uint8_t* below = above + pitch;
        for (std::uint32_t x = 0; x < width / 2; ++x, above += 2 * WorkBytes, below += 2 * WorkBytes)
            for (std::uint32_t channel = 0; channel < WorkBytes; ++channel)
                *target++ = static_cast<std::uint8_t>(mix(above + channel, below + channel));
    }
}

// Replaces the chain of a 32-bit image; `finish` is called with each new level, its number and its size.
template <class Mix, class Finish>
void RebuildChain(TextureImage& image, std::uint32_t levels, Mix mix, Finish finish) {
    std::vector<std::uint8_t> chain(ImageDataSize(ImageWork, levels, image.width, image.height));
    std::uint32_t width = image.width, height = image.height;
    std::size_t size = std::size_t(width) * height * WorkBytes;
    // Only level 0 is taken over; older smaller levels are dropped. The image must be in ImageWork
    // already.
    std::memcpy(chain.data(), image.pixels.data(), size);
    std::uint8_t* level = chain.data();
    for (std::uint32_t number = 1; number < levels; ++number) {
        std::uint8_t* next = level + size;
        HalveLevel(level, next, width, height, mix);
        width /= 2;
        height /= 2;
        size = std::size_t(width) * height * WorkBytes;
        // Runs before the following level is made from this one, so what `finish` changes is
        // carried down the chain.
        finish(next, number, size);
        level = next;
    }
    image.pixels = std::move(chain);
    image.mipCount = levels;
}

std::uint32_t ChainLength(const TextureImage& image, std::uint32_t levels) {
    const std::uint32_t full = FullMipCount(image.width, image.height);
    // Asking for more levels than the sides allow gives the full chain.
    return levels ? std::min(levels, full) : full;
}

} // namespace

void TextureImage::Init(const char* name) {
    // Has to come first, since clearing empties the path too.
    Clear();
    path = name;
}

void TextureImage::Clear() { *this = TextureImage(); }

bool TextureImage::ConvertFlipped(std::uint32_t flipFlags) {
    if ((flipFlags & 3) == 0)
        return true;
    // Works on a copy, so a failed conversion leaves this image untouched.
    TextureImage work = *this;
    if (!work.Convert(ImageWork))
        return false;
    std::uint8_t* row = work.pixels.data();
    std::uint32_t levelWidth = width, levelHeight = height;
    for (std::uint32_t level = 0; level < mipCount; ++level, levelWidth /= 2, levelHeight /= 2) {
        const std::size_t pitch = std::size_t(levelWidth) * WorkBytes;
        std::uint8_t* const first = row;
        for (std::uint32_t y = 0; y < levelHeight; ++y, row += pitch)
            if (flipFlags & 1)
                for (std::uint32_t left = 0, right = levelWidth; left + 1 < right; ++left)
                    std::swap_ranges(row + left * WorkBytes, row + (left + 1) * WorkBytes,
                                     row + --right * WorkBytes);
        if (flipFlags & 2)
            for (std::uint32_t y = 0; y < levelHeight / 2; ++y)
                std::swap_ranges(first + y * pitch, first + (y + 1) * pitch,
                                 first + (levelHeight - 1 - y) * pitch);
    }
    if (!work.Convert(code))
        return false;
    pixels = std::move(work.pixels);
    return true;
}

bool TextureImage::BuildMipChain(std::uint32_t levels) {
    levels = ChainLength(*this, levels);
    if (levels == mipCount)
        return true;
    // Kept for the way back, and to tell signed pixels from others once the image is in ImageWork.
    const std::uint32_t oldCode = code;
    if (!Convert(ImageWork))
        return false;
    const auto keep = [](std::uint8_t*, std::uint32_t, std::size_t) {};
    if (oldCode == ImageV8U8)
        RebuildChain(*this, levels, SignedAverage, keep);
    else
        RebuildChain(*this, levels, Average, keep);
    return Convert(oldCode);
}

bool TextureImage::BuildFadingMipChain(std::uint32_t levels) {
    levels = ChainLength(*this, levels);
    const std::uint32_t oldCode = code;
    if (!Convert(ImageWork))
        return false;
    RebuildChain(*this, levels, Average, [=](std::uint8_t* level, std::uint32_t number, std::size_t size) {
        // Each level scales what the level above has left, which makes even steps. With 4 levels,
        // an alpha of 255 is multiplied by 2/3, 1/2 and 0, giving 170, 85 and 0.
        const std::uint32_t left = levels - number;
        for (std::size_t alpha = 3; alpha < size; alpha += WorkBytes)
            level[alpha] = static_cast<std::uint8_t>(level[alpha] * (left - 1) / left);
    });
    return Convert(oldCode);
}

std::size_t TextureImage::CopyLevelRows(std::uint32_t level, void* destination, std::size_t pitch) const {
    std::uint32_t levelWidth = width, levelHeight = height;
    // This call also turns levelWidth and levelHeight into the level's own sides, so it must
    // precede the row sizes below.
    const std::uint8_t* source = pixels.data() + ImageLevelOffset(code, level, levelWidth, levelHeight);
    const std::size_t length = RowBytes(code, levelWidth);
    auto* target = static_cast<std::uint8_t*>(destination);
    for (std::size_t rows = RowCount(code, levelHeight); rows > 0; --rows, source += length, target += pitch)
        std::memcpy(target, source, length);
    return length;
}

std::size_t ImageDataSize(std::uint32_t code, std::uint32_t levels, std::uint32_t width,
                          std::uint32_t height) {
    // With the count of levels as the level, the offset is where the chain ends. The sides changed
    // are this function's own copies.
    return ImageLevelOffset(code, levels, width, height);
}

std::size_t ImageLevelOffset(std::uint32_t code, std::uint32_t level, std::uint32_t& width,
                             std::uint32_t& height) {
    std::size_t bytes = 0;
    // Level 2 of an 8x8 DXT1 image starts at 32 + 8 = 40, and the sides become 2x2. The loop ends
    // early when both sides are 0.
    for (; level > 0 && (width || height); --level, width >>= 1, height >>= 1)
        bytes += RowBytes(code, width) * RowCount(code, height);
    return bytes;
}

std::uint32_t FullMipCount(std::uint32_t width, std::uint32_t height) {
    std::uint32_t count = 1;
    // An 8x2 image has 2 levels: 8x2 and 4x1.
    for (; width > 1 && height > 1; width >>= 1, height >>= 1)
        ++count;
    return count;
}
