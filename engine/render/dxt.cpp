/*
 * Converts images of 4 bytes per pixel to DXT1 to DXT5 and back, with their mip levels.
 * ForEachBlock walks the image in blocks of 4 x 4 pixels; DxtFetchBlock and EncodeBlock serve one
 * direction, DecodeBlock and DxtStoreBlock the other. DXT1 has 8 bytes of colour per block, and
 * the other formats put 8 bytes of alpha before them. The compressed side is read and written
 * strictly in the order of the walk, so both directions must share it.
 */
#include "engine/render/dxt.h"

#include <algorithm>
#include <array>
#include <cstring>

namespace {

constexpr int BlockPixels = 16;

struct Color {
    int blue, green, red;
};

// Channels lie apart: all loops over a block are loops over plain arrays.
struct Block {
    int blue[BlockPixels], green[BlockPixels], red[BlockPixels], alpha[BlockPixels];
};

// What lies outside the level counts as half transparent grey.
Block DxtFetchBlock(const std::uint8_t* pixels, std::uint32_t x, std::uint32_t y, std::uint32_t width,
                    std::uint32_t height) {
    Block block;
    for (std::uint32_t i = 0; i < BlockPixels; ++i) {
        const std::uint32_t column = x + i % 4, row = y + i / 4;
        if (column < width && row < height) {
            const std::uint8_t* pixel = pixels + (std::size_t(row) * width + column) * 4;
            block.blue[i] = pixel[0];
            block.green[i] = pixel[1];
            block.red[i] = pixel[2];
            block.alpha[i] = pixel[3];
        } else {
            // An alpha of 128 still counts as opaque in DXT1, so padding at the edge doesn't force
            // a transparent entry.
            block.blue[i] = block.green[i] = block.red[i] = block.alpha[i] = 128;
        }
    }
    return block;
}

void DxtStoreBlock(const Block& block, std::uint8_t* pixels, std::uint32_t x, std::uint32_t y,
                   std::uint32_t width, std::uint32_t height) {
    // Cuts off what lies outside the level: with a width of 6, the block at x = 4 stores 2
    // columns. x and y must lie inside the level, or the unsigned subtraction wraps.
    const std::uint32_t columns = std::min(4u, width - x), rows = std::min(4u, height - y);
    for (std::uint32_t row = 0; row < rows; ++row) {
        std::uint8_t* pixel = pixels + (std::size_t(y + row) * width + x) * 4;
        for (std::uint32_t i = row * 4; i < row * 4 + columns; ++i) {
            *pixel++ = static_cast<std::uint8_t>(block.blue[i]);
            *pixel++ = static_cast<std::uint8_t>(block.green[i]);
            *pixel++ = static_cast<std::uint8_t>(block.red[i]);
            *pixel++ = static_cast<std::uint8_t>(block.alpha[i]);
        }
    }
}

struct ColorEnds {
    std::uint16_t color0, color1;
};

// Takes 0xRRGGBB and drops the low bits of each channel: 0x804020 keeps red 16, green 16 and blue
// 4, which makes 0x8204.
std::uint16_t Pack565(std::uint32_t color) {
    return static_cast<std::uint16_t>((color >> 8 & 0xF800) | (color >> 5 & 0x07E0) | (color >> 3 & 0x001F));
}

// Scales back so that full channels reach 255 again: 0x8204 gives blue 32, green 64 and red 131.
Color Expand565(std::uint16_t color) {
    return {(color & 31) * 255 / 31, (color >> 5 & 63) * 255 / 63, (color >> 11) * 255 / 31};
}

// The two colours that lie farthest apart. With `withAlpha`, transparent pixels stay out of it, and one of
// them is enough to order the ends for a block that has a transparent entry.
ColorEnds DxtChooseColorEnds(const Block& block, bool withAlpha) {
    int used[BlockPixels], count = 0;
    for (int i = 0; i < BlockPixels; ++i)
        if (!withAlpha || block.alpha[i] >= 128)
            used[count++] = i;

    std::uint32_t first = 0, second = 0;
    int best = 0;
    // Compares each pair of used pixels once, at most 120 pairs.
    for (int a = 0; a < count; ++a) {
        const int i = used[a];
        int distances[BlockPixels];
        for (int j = 0; j < BlockPixels; ++j) {
            const int blue = block.blue[i] - block.blue[j];
            const int green = block.green[i] - block.green[j];
            const int red = block.red[i] - block.red[j];
            distances[j] = blue * blue + green * green + red * red;
        }
        for (int b = a + 1; b < count; ++b) {
            const int j = used[b];
            // Equality counts too: in a block of one colour all distances are 0, and with a plain
            // greater-than the ends would stay black.
            if (distances[j] >= best) {
                best = distances[j];
                first = static_cast<std::uint32_t>(block.red[i] << 16 | block.green[i] << 8 | block.blue[i]);
                second = static_cast<std::uint32_t>(block.red[j] << 16 | block.green[j] << 8 | block.blue[j]);
            }
        }
    }
    const bool transparent = count < BlockPixels;
    // The order of the ends is what tells a decoder the kind of block: color0 above color1 means
    // four colours, otherwise three and the transparent entry. Red and blue as ends of an opaque
    // block give 0xF800, 0x001F; with a transparent pixel they change places. Packing keeps the
    // order but can make the two equal.
    const auto [smaller, larger] = std::minmax(first, second);
    return transparent ? ColorEnds{Pack565(smaller), Pack565(larger)}
                       : ColorEnds{Pack565(larger), Pack565(smaller)};
}

// Two thirds of one colour and one of the other.
Color MixThird(const Color& more, const Color& less) {
    // The added 1 rounds to the nearest: 1 and 0 give (2 + 0 + 1) / 3 = 1 instead of 0.
    return {(2 * more.blue + less.blue + 1) / 3, (2 * more.green + less.green + 1) / 3,
            (2 * more.red + less.red + 1) / 3};
}

// Four colours, or three and black.
std::array<Color, 4> ColorPalette(ColorEnds ends, bool four) {
    const Color e0 = Expand565(ends.color0), e1 = Expand565(ends.color1);
    if (four)
        return {e0, e1, MixThird(e0, e1), MixThird(e1, e0)};
    return {
        e0, e1, {(e0.blue + e1.blue) >> 1, (e0.green + e1.green) >> 1, (e0.red + e1.red) >> 1}, {0, 0, 0}};
}

// Picks the nearest palette entry for each pixel by squared distance.
std::uint32_t DxtColorIndices(ColorEnds ends, const Block& block) {
    const bool four = ends.color1 < ends.color0;
    const std::array<Color, 4> palette = ColorPalette(ends, four);
    int best[BlockPixels], index[BlockPixels] = {};
    // Above the largest possible distance, 3 * 255 * 255 = 195075, so entry 0 is taken first and
    // later ones must be nearer.
    std::fill_n(best, BlockPixels, 1 << 20);
    // With three colours entry 3 is left out, because in DXT1 it means transparent, not black. The
    // other formats get here only with equal ends, where entries 0 to 2 are the same colour
    // however the block is read.
    for (int entry = 0; entry < (four ? 4 : 3); ++entry) {
        const Color color = palette[static_cast<std::size_t>(entry)];
        for (int i = 0; i < BlockPixels; ++i) {
            const int blue = block.blue[i] - color.blue;
            const int green = block.green[i] - color.green;
            const int red = block.red[i] - color.red;
            const int distance = blue * blue + green * green + red * red;
            // The index must be set before `best`, since both lines compare with the old distance.
            index[i] = distance < best[i] ? entry : index[i];
            best[i] = distance < best[i] ? distance : best[i];
        }
    }
    std::uint32_t indices = 0;
    // Two bits per pixel, with pixel 0 in the lowest.
    for (int i = 0; i < BlockPixels; ++i)
        indices |= static_cast<std::uint32_t>(index[i]) << (2 * i);
    return indices;
}

// Writes the lowest byte first whatever the byte order of the machine; Get reads it back the same
// way.
void Put(std::uint8_t* target, std::uint64_t value, int bytes) {
    for (int i = 0; i < bytes; ++i)
        target[i] = static_cast<std::uint8_t>(value >> (8 * i));
}

std::uint64_t Get(const std::uint8_t* source, int bytes) {
    std::uint64_t value = 0;
    for (int i = 0; i < bytes; ++i)
        value |= static_cast<std::uint64_t>(source[i]) << (8 * i);
    return value;
}

void EncodeColorBlock(const Block& block, bool withAlpha, std::uint8_t* target) {
    const ColorEnds ends = DxtChooseColorEnds(block, withAlpha);
    std::uint32_t indices = DxtColorIndices(ends, block);
    if (withAlpha)
        for (int i = 0; i < BlockPixels; ++i)
            if (block.alpha[i] < 128)
                indices |= 3u << (2 * i);
    Put(target, ends.color0, 2);
    Put(target + 2, ends.color1, 2);
    Put(target + 4, indices, 4);
}

// DXT1 blocks may have a transparent entry; in the others alpha lies in the block before.
void DxtDecodeColorBlock(const std::uint8_t* source, bool withAlpha, Block& block) {
    const ColorEnds ends = {static_cast<std::uint16_t>(Get(source, 2)),
                            static_cast<std::uint16_t>(Get(source + 2, 2))};
    // Outside DXT1 the order of the ends has no meaning and the block is read as four colours.
    const bool four = !withAlpha || ends.color1 < ends.color0;
    const std::array<Color, 4> palette = ColorPalette(ends, four);
    const auto indices = static_cast<std::uint32_t>(Get(source + 4, 4));
    for (int i = 0; i < BlockPixels; ++i) {
        const std::uint32_t index = indices >> (2 * i) & 3;
        block.blue[i] = palette[index].blue;
        block.green[i] = palette[index].green;
        block.red[i] = palette[index].red;
        // Otherwise the alpha that was decoded from the block before must stay.
        if (withAlpha)
            block.alpha[i] = index == 3 && !four ? 0 : 255;
    }
}

using AlphaPalette = std::array<int, 8>;

// Eight steps from one end to the other.
AlphaPalette EightAlphas(int a0, int a1) {
    AlphaPalette palette = {a0, a1};
    for (int k = 1; k <= 6; ++k)
        palette[static_cast<std::size_t>(k) + 1] = ((7 - k) * a0 + k * a1 + 3) / 7;
    return palette;
}

// Six steps, then nothing and everything.
AlphaPalette SixAlphas(int a0, int a1) {
    AlphaPalette palette = {a0, a1};
    for (int k = 1; k <= 4; ++k)
        palette[static_cast<std::size_t>(k) + 1] = ((5 - k) * a0 + k * a1 + 2) / 5;
    palette[6] = 0;
    palette[7] = 255;
    return palette;
}

struct AlphaPalettes {
    AlphaPalette eight, six;
};

// Offers both palettes for a block. The larger end goes first for eight steps and the smaller for
// six, as this order is how the decoder tells them apart.
AlphaPalettes DxtAlphaPalettes(const Block& block) {
    const auto [smallest, largest] = std::minmax_element(block.alpha, block.alpha + BlockPixels);
    int x = 0, y = 255; // the ends of what is neither nothing nor everything
    // Alphas of 0, 50, 90 and 255 give x = 90 and y = 50, so the six steps cover only 50 to 90
    // while 0 and 255 have entries of their own. If there are only 0 and 255, x stays 0 and y
    // stays 255.
    for (const int alpha : block.alpha) {
        x = alpha < 255 ? std::max(x, alpha) : x;
        y = alpha > 0 ? std::min(y, alpha) : y;
    }
    return {EightAlphas(*largest, *smallest), SixAlphas(std::min(x, y), std::max(x, y))};
}

struct AlphaChoice {
    int error;
    int index[BlockPixels];
};

// Gives each pixel its nearest entry and sums the squared differences, so that two palettes can be
// compared. The start value 256 lies above any difference.
AlphaChoice NearestAlphas(const Block& block, const AlphaPalette& palette) {
    AlphaChoice choice = {};
    int best[BlockPixels];
    std::fill_n(best, BlockPixels, 256);
    for (int entry = 0; entry < 8; ++entry) {
        const int alpha = palette[static_cast<std::size_t>(entry)];
        for (int i = 0; i < BlockPixels; ++i) {
            const int difference = block.alpha[i] - alpha;
            const int distance = difference < 0 ? -difference : difference;
            choice.index[i] = distance < best[i] ? entry : choice.index[i];
            best[i] = distance < best[i] ? distance : best[i];
        }
    }
    for (const int distance : best)
        choice.error += distance * distance;
    return choice;
}

void DxtEncodeAlphaBlock(const Block& block, std::uint8_t* target) {
    const AlphaPalettes palettes = DxtAlphaPalettes(block);
    const AlphaChoice eight = NearestAlphas(block, palettes.eight), six = NearestAlphas(block, palettes.six);
    // A tie must go to six. With one alpha throughout both errors are 0, and eight steps with
    // equal ends would be read back as six.
    const bool useEight = eight.error < six.error;
    const AlphaPalette& palette = useEight ? palettes.eight : palettes.six;
    const AlphaChoice& choice = useEight ? eight : six;
    // 16 indices of 3 bits are 48 bits, hence the 64-bit value and the 6 bytes stored.
    std::uint64_t indices = 0;
    for (int i = 0; i < BlockPixels; ++i)
        indices |= static_cast<std::uint64_t>(choice.index[i]) << (3 * i);
    target[0] = static_cast<std::uint8_t>(palette[0]);
    target[1] = static_cast<std::uint8_t>(palette[1]);
    Put(target + 2, indices, 6);
}

void DxtDecodeAlphaBlock(const std::uint8_t* source, Block& block) {
    const int a0 = source[0], a1 = source[1];
    const AlphaPalette palette = a1 < a0 ? EightAlphas(a0, a1) : SixAlphas(a0, a1);
    const std::uint64_t indices = Get(source + 2, 6);
    for (int i = 0; i < BlockPixels; ++i)
        block.alpha[i] = palette[indices >> (3 * i) & 7];
}

// Keeps the upper 4 bits of each alpha, two pixels to a byte with the first in the low half: 0xC8
// and 0x64 make 0x6C.
void EncodeExplicitAlpha(const Block& block, std::uint8_t* target) {
    for (int i = 0; i < BlockPixels; i += 2)
        *target++ = static_cast<std::uint8_t>(block.alpha[i] >> 4 | (block.alpha[i + 1] & 0xF0));
}

void DecodeExplicitAlpha(const std::uint8_t* source, Block& block) {
    const std::uint64_t alphas = Get(source, 8);
    // 17 spreads 0..15 over 0..255 exactly: 12 becomes 204 and 15 becomes 255.
    for (int i = 0; i < BlockPixels; ++i)
        block.alpha[i] = static_cast<int>(alphas >> (4 * i) & 15) * 17;
}

// DXT2 shares its layout with DXT3, and DXT4 with DXT5.
void EncodeBlock(const Block& block, std::uint32_t code, std::uint8_t* target) {
    if (code == ImageDXT1)
        return EncodeColorBlock(block, true, target);
    if (code == ImageDXT2 || code == ImageDXT3)
        EncodeExplicitAlpha(block, target);
    else
        DxtEncodeAlphaBlock(block, target);
    EncodeColorBlock(block, false, target + 8);
}

void DecodeBlock(const std::uint8_t* source, std::uint32_t code, Block& block) {
    if (code == ImageDXT1)
        return DxtDecodeColorBlock(source, true, block);
    if (code == ImageDXT2 || code == ImageDXT3)
        DecodeExplicitAlpha(source, block);
    else
        DxtDecodeAlphaBlock(source, block);
    // The two halves write different channels: with false, the colour half leaves the alpha alone.
    DxtDecodeColorBlock(source + 8, false, block);
}

bool IsDxt(std::uint32_t code) {
    return ImageBlockWidth(code) == 4 && code >= ImageDXT1 && code <= ImageDXT5;
}

// Calls `visit` for each block of each level, with the level's pixels and the block's place in them.
template <class Pixels, class Visit>
void ForEachBlock(const TextureImage& image, Pixels* pixels, Visit visit) {
    std::uint32_t width = image.width, height = image.height;
    for (std::uint32_t level = 0; level < image.mipCount; ++level, width /= 2, height /= 2) {
        for (std::uint32_t y = 0; y < height; y += 4)
            for (std::uint32_t x = 0; x < width; x += 4)
                visit(pixels, x, y, width, height);
        // Levels lie one after another without gaps.
        pixels += std::size_t(width) * height * 4;
    }
}

} // namespace

bool DxtCompressImage(TextureImage& image, std::uint32_t code) {
    if (!IsDxt(code))
        return false;
    // The walk advances `target` without a check, so this size must cover each block that
    // ForEachBlock visits.
    std::vector<std::uint8_t> blocks(ImageDataSize(code, image.mipCount, image.width, image.height));
    std::uint8_t* target = blocks.data();
    ForEachBlock(image, image.pixels.data(), [&](const std::uint8_t* pixels, auto... place) {
        EncodeBlock(DxtFetchBlock(pixels, place...), code, target);
        target += ImageBlockBytes(code);
    });
    // Replaced only after the walk, which still reads the old pixels. A refused code leaves the
    // image as it was.
    image.pixels = std::move(blocks);
    image.code = code;
    return true;
}

// The blocks are read as `code` says; image.code is not consulted, only set at the end.
bool DxtDecompressImage(TextureImage& image, std::uint32_t code) {
    if (!IsDxt(code))
        return false;
    std::vector<std::uint8_t> pixels(ImageDataSize(ImageARGB32, image.mipCount, image.width, image.height));
    const std::uint8_t* source = image.pixels.data();
    // Reused without clearing, as DecodeBlock fills all four channels for each format.
    Block block;
    ForEachBlock(image, pixels.data(), [&](std::uint8_t* level, auto... place) {
        DecodeBlock(source, code, block);
        DxtStoreBlock(block, level, place...);
        source += ImageBlockBytes(code);
    });
    image.pixels = std::move(pixels);
    image.code = ImageARGB32;
    return true;
}
