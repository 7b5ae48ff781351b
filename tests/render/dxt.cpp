/*
 * Checks the conversion of ARGB pictures to DXT blocks and back, byte by byte. One test packs
 * small pictures computed from the pixel number and compares hexadecimal text; another unpacks
 * blocks written by hand. The last sends a chain of mip levels both ways, which works because its
 * colours survive DXT1 exactly.
 */
#include "engine/render/texture_image.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <functional>

namespace {

// Blocks and pixels as hexadecimal text.
std::string Hex(const std::vector<std::uint8_t>& bytes, std::size_t from = 0, std::size_t count = 1000) {
    std::string text;
    for (std::size_t i = from; i < std::min(bytes.size(), from + count); ++i) {
        text += "0123456789abcdef"[bytes[i] >> 4];
        text += "0123456789abcdef"[bytes[i] & 15];
    }
    return text;
}

using Pixel = std::function<std::uint32_t(std::uint32_t)>; // by number, as 0xAARRGGBB

// Bytes go in from the lowest up, so 0xAARRGGBB lies in memory as blue, green, red, alpha.
TextureImage Picture(std::uint32_t side, const Pixel& pixel) {
    TextureImage image;
    image.width = image.height = side;
    image.mipCount = 1;
    image.code = ImageARGB32;
    for (std::uint32_t i = 0; i < side * side; ++i)
        for (int shift = 0; shift < 32; shift += 8)
            image.pixels.push_back(static_cast<std::uint8_t>(pixel(i) >> shift));
    return image;
}

// Meant for numbers 0 to 15, where no channel leaves its byte: 15 gives 0xFFF078E1. Alpha 17 * i
// is the four-bit value i widened to eight bits, so DXT3 keeps it without loss.
std::uint32_t Gradient(std::uint32_t i) {
    return 17 * i << 24 | 16 * i << 16 | (255 - 9 * i) << 8 | i * i % 256;
}

TEST(Dxt, MakesTheVeryBlocksItAlwaysMade) {
    // With three alphas the block starts with 60 and 20, larger first, which selects eight steps:
    // 40 takes index 4, (4 * 60 + 3 * 20) / 7 = 42. A picture of 2 by 2 still needs a whole block.
    const struct {
        const char* what;
        std::uint32_t code, side;
        Pixel pixel;
        const char* block;
    } cases[] = {
        {"gradient", ImageDXT1, 4, Gradient, "a885dcf3ffff805a"},
        {"gradient", ImageDXT3, 4, Gradient, "1032547698badcfedcf3e00755ffaf0a"},
        {"gradient", ImageDXT5, 4, Gradient, "ff00c96fb7e42601dcf3e00755ffaf0a"},
        {"one colour", ImageDXT1, 4, [](auto) { return 0xFF0000FFu; }, "1f001f0000000000"},
        {"a single opaque pixel", ImageDXT1, 4, [](auto i) { return i ? 0x00FFFFFFu : 0xFFFFFFFFu; },
         "00000000fcffffff"},
        {"nothing and everything", ImageDXT5, 4, [](auto i) { return i % 2 ? 0xFF000000u : 0; },
         "00ff0882200882200000000000000000"},
        {"two alphas", ImageDXT5, 4, [](auto i) { return i % 2 ? 0x0A000000u : 0xC8000000u; },
         "0ac84110044110040000000000000000"},
        {"three alphas", ImageDXT5, 4, [](auto i) { return (i % 3 + 1) * 0x14000000u; },
         "3c142142840811220000000000000000"},
        {"grey beyond the edge", ImageDXT1, 2, [](auto) { return 0xFF808080u; }, "1084108400000000"},
    };
    for (const auto& [what, code, side, pixel, block] : cases) {
        TextureImage image = Picture(side, pixel);
        ASSERT_TRUE(image.Convert(code));
        EXPECT_EQ(Hex(image.pixels), block) << what << ", DXT code " << std::hex << code;
    }
}

TEST(Dxt, UnpacksBlocks) {
    // 0xE4 holds the indices 0, 1, 2, 3 from its lowest bits up. In DXT1 the order of the two
    // colours chooses between thirds and a half; DXT3 uses thirds in either order.
    const struct {
        std::uint32_t code;
        std::vector<std::uint8_t> block;
        const char* firstRow; // blue, green, red, alpha
    } cases[] = {
        // Red and blue, then the mixtures: thirds, or a half and nothing.
        {ImageDXT1,
         {0x00, 0xF8, 0x1F, 0x00, 0xE4},
         "0000ffff"
         "ff0000ff"
         "5500aaff"
         "aa0055ff"},
        {ImageDXT1,
         {0x1F, 0x00, 0x00, 0xF8, 0xE4},
         "ff0000ff"
         "0000ffff"
         "7f007fff"
         "00000000"},
        {ImageDXT3,
         {0x70, 0xF8, 0, 0, 0, 0, 0, 0, 0x1F, 0, 0, 0xF8, 0xE4},
         "ff000000"
         "0000ff77"
         "aa005588"
         "5500aaff"},
        // Alpha indices 0 to 3 of eight steps, then 1, 2, 6, 7 of six.
        {ImageDXT5,
         {200, 60, 0x88, 0x06},
         "000000c8"
         "0000003c"
         "000000b4"
         "000000a0"},
        {ImageDXT5,
         {60, 200, 0x91, 0x0F},
         "000000c8"
         "00000058"
         "00000000"
         "000000ff"},
    };
    // A copy, because the shortened block is filled up with zeros to its full size.
    for (auto [code, block, firstRow] : cases) {
        block.resize(ImageBlockBytes(code));
        TextureImage image;
        image.pixels = block;
        image.width = image.height = 4;
        image.mipCount = 1;
        image.code = code;
        ASSERT_TRUE(image.Convert(ImageARGB32));
        EXPECT_EQ(Hex(image.pixels, 0, 16), firstRow) << std::hex << code;
    }
}

TEST(Dxt, KeepsAllLevelsAndTheirEdges) {
    // Pure red and green fit 5:6:5 bits exactly, and the edge at column 8 is also an edge between
    // blocks.
    TextureImage image = Picture(12, [](std::uint32_t i) { return i % 12 < 8 ? 0xFFFF0000u : 0xFF00FF00u; });
    ASSERT_TRUE(image.BuildMipChain(0)); // 12, 6, 3, 1
    const TextureImage before = image;
    ASSERT_TRUE(image.Convert(ImageDXT1));
    // Levels of 12, 6, 3 and 1 pixels take 3 * 3, 2 * 2, 1 and 1 blocks of 8 bytes, 120 bytes in
    // total.
    EXPECT_EQ(image.pixels.size(), (9u + 4 + 1 + 1) * 8);
    ASSERT_TRUE(image.Convert(ImageARGB32));
    EXPECT_EQ(image.pixels, before.pixels);
}

} // namespace
