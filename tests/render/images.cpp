/*
 * Tests how TextureImage reads picture files, refuses bad ones, converts pixel formats, builds mip
 * levels and flips. The files come from the builders in image_files.h or, for JPEG, from the test
 * data. One table of equal pictures in many formats serves both the reading test and the one with
 * damaged bytes. Tests of conversions and levels skip the readers and fill an image through
 * MakePicture. While a test runs, log texts are joined in loadLog, where the refusal test looks
 * for the reason.
 */
#include "engine/render/load_log.h"
#include "engine/render/texture_image.h"
#include "platform/files.h"
#include "tests/render/image_files.h"
#include "tests/support/mangler.h"

#include <gtest/gtest.h>

namespace {

std::string loadLog;

class Images : public testing::Test {
protected:
    void SetUp() override {
        loadLog.clear();
        SetLogSink([](std::string_view text) { loadLog += text; });
    }
    void TearDown() override { SetLogSink(nullptr); }
};

// A missing file is reported as a failure and gives an empty string, so the caller can go on.
std::string Fixture(const std::string& name) {
    const std::optional<std::string> file = ReadWholeFile(TEST_DATA "/images/" + name);
    EXPECT_TRUE(file) << name;
    return file.value_or("");
}

// Upright is built from these at program start, in order of definition, so they must stay above
// it. Palette counts from 0 and Map from 1, which makes R, G, B and W the entries 1 to 4 in both.
// Pad2 fills a BMP row of two 24-bit pixels from 6 to 8 bytes.
const std::string Palette = Pixels("KRGBW", 32), Map = Pixels("RGBW", 24), Pad2(2, '\0');

// Each file shows red and green above blue and white. Most store the bottom row first, hence
// "BWRG"; files marked as top-down or mirrored have their pixels rearranged to make up for it. In
// 8.bmp, 0x0403 becomes the bytes 03 04 00 00: blue, white and two of padding. In 16.txb,
// 0xFFFF001F becomes 1F 00 FF FF, blue and white again. TGA rows have no padding.
const struct {
    // The extension tells Read which format to expect, in capitals as well.
    const char* name;
    std::string file;
} Upright[] = {
    {"24.bmp", BmpFile(2, 2, 24, "", Pixels("BW", 24) + Pad2 + Pixels("RG", 24) + Pad2)},
    {"topdown.bmp", BmpFile(2, -2, 24, "", Pixels("RG", 24) + Pad2 + Pixels("BW", 24) + Pad2)},
    {"mirrored.dib", BmpFile(-2, 2, 24, "", Pixels("WB", 24) + Pad2 + Pixels("GR", 24) + Pad2)},
    {"32.bmp", BmpFile(2, 2, 32, "", Pixels("BWRG", 32))},
    {"16.bmp", BmpFile(2, 2, 16, "", Pixels("BWRG", 16))},
    {"8.bmp", BmpFile(2, 2, 8, Palette, Little(0x0403, 4) + Little(0x0201, 4))},
    {"4.bmp", BmpFile(2, 2, 4, Palette, Little(0x34, 4) + Little(0x12, 4))},
    {"24.tga", TgaFile(2, 2, 2, 24, 0, "", Pixels("BWRG", 24))},
    {"16.tga", TgaFile(2, 2, 2, 16, 0, "", Pixels("BWRG", 16))},
    {"topdown.tga", TgaFile(2, 2, 2, 32, 0x28, "", Pixels("RGBW", 32))},
    {"mirrored.tga", TgaFile(2, 2, 2, 24, 0x10, "", Pixels("WBGR", 24))},
    {"mapped.tga", TgaFile(1, 2, 2, 8, 0, Map, Little(0x02010403, 4))},
    {"truecolourwithmap.tga", TgaFile(2, 2, 2, 24, 0, Map, Pixels("BWRG", 24))},
    {"32.txb", Chunk("TXTR", TxbDescription(TextureA8R8G8B8, 2, 2, 1) + Chunk("NOTE", "hm") +
                                 Chunk("TEXB", Pixels("BWRG", 32)))},
    {"16.txb", Chunk("TXTR", TxbDescription(TextureR5G6B5, 2, 2, 1) +
                                 Chunk("TEXB", Little(0xFFFF001F, 4) + Little(0x07E0F800, 4)))},
    {"subsampled.JPG", Fixture("subsampled.jpg")},
    {"restarts.jfif", Fixture("restarts.jpg")},
    {"separatescans.jpeg", Fixture("separate.jpg")},
};

TEST_F(Images, ComeTheRightWayUpFromEveryFormat) {
    for (const auto& [name, file] : Upright) {
        TextureImage image;
        EXPECT_TRUE(image.Read(file, name)) << name;
        EXPECT_EQ(Corners(image), "RGBW") << name;
    }
}

// Two colours from a palette of one bit; single greys have an alpha of their own in TGA files.
TEST_F(Images, ReadBitsAndGreys) {
    TextureImage image;
    // Twelve pixels fill a byte and a half, and each row is padded to four bytes. 0x1080 is stored
    // as 80 10, which sets the first and the last pixel of the bottom row; 01 00 sets the eighth
    // of the top row.
    ASSERT_TRUE(
        image.Read(BmpFile(12, 2, 1, Pixels("KW", 32), Little(0x1080, 4) + Little(0x0001, 4)), "1.bmp"));
    std::string bits;
    // Three bytes make a pixel here, and looking at its first is enough to tell black from white.
    for (std::size_t i = 0; i < image.pixels.size(); i += 3)
        bits += image.pixels[i] ? '1' : '0';
    EXPECT_EQ(bits, "100000000001"
                    "000000010000");

    ASSERT_TRUE(image.Read(TgaFile(3, 3, 2, 4, 0, "", "\x0F\x81\x23"), "4.tga")); // rows share a byte
    // The half bytes are 0, F, 8 and 1, 2, 3, so the middle byte belongs to both rows. Each value
    // is multiplied by 17 for all four channels, alpha included: 8 gives 136.
    EXPECT_EQ(image.pixels,
              (std::vector<std::uint8_t>{0,  0,  0,  0,  255, 255, 255, 255, 136, 136, 136, 136,
                                         17, 17, 17, 17, 34,  34,  34,  34,  51,  51,  51,  51}));

    ASSERT_TRUE(image.Read(Fixture("grey.jpg"), "grey.jpg"));
    EXPECT_EQ(image.code, ImageRGB24);
    EXPECT_NEAR(image.pixels[0], 85, 2);           // bottom left: blue
    EXPECT_NEAR(image.pixels[31 * 3 + 1], 255, 2); // bottom right: white
    // Index 31 is the last pixel of the bottom row; its green and red have to be equal in a grey
    // picture.
    EXPECT_EQ(image.pixels[31 * 3 + 1], image.pixels[31 * 3 + 2]);
}

// Restart markers reset the running brightness and colour prediction. A reader that carried old
// values across a marker would give different pixels from there on.
TEST_F(Images, RestartsChangeNothingInAJpeg) {
    TextureImage plain, restarted;
    ASSERT_TRUE(plain.Read(Fixture("subsampled.jpg"), "a.jpg"));
    ASSERT_TRUE(restarted.Read(Fixture("restarts.jpg"), "b.jpg"));
    EXPECT_EQ(plain.pixels, restarted.pixels);
}

TEST_F(Images, RefuseWhatTheyCannotShow) {
    const std::string bmp = BmpFile(2, 2, 32, "", Pixels("BWRG", 32)), jpeg = Fixture("subsampled.jpg");
    // 32768 bytes are more than a 64 by 64 picture needs with its whole mip chain, so the cases
    // that use them fail for their order or level count and not for want of data.
    const std::string pixels = Chunk("TEXB", std::string(64 * 64 * 4 * 2, 'x'));
    std::string compressed = bmp;
    // Byte 30 is the compression field, 16 bytes into the header that follows the first 14; 1
    // means run-length coding.
    compressed[30] = 1;
    // Type 10 in a TGA file is run-length coding too. The cut in noend.jpg takes away the two-byte
    // end marker and the one in nostart.jpg the start marker, while an extra FF or other bytes
    // ahead of the start marker must do no harm.
    const struct {
        const char* name;
        std::string file;
        // Text that the log must contain. An empty one means that the file has to load.
        const char* reason;
    } cases[] = {
        {"short.bmp", bmp.substr(0, bmp.size() - 1), "Bad File"},
        {"runlength.bmp", compressed, "Bad File"},
        {"runlength.tga", TgaFile(10, 2, 2, 24, 0, "", Pixels("BWRG", 24)), "Bad File"},
        {"short.tga", TgaFile(2, 2, 2, 24, 0, "", Pixels("BWR", 24)), "Bad File"},
        {"pixelsfirst.txb", Chunk("TXTR", pixels + TxbDescription(TextureA8R8G8B8, 64, 64, 1)), "Bad File"},
        {"nopixels.txb", Chunk("TXTR", TxbDescription(TextureA8R8G8B8, 64, 64, 1)), "Bad File"},
        {"levels.txb", Chunk("TXTR", TxbDescription(TextureA8R8G8B8, 64, 64, 10) + pixels),
         "Wrong mipmap level"},
        {"progressive.jpg", Fixture("progressive.jpg"), "Bad File"},
        {"noend.jpg", jpeg.substr(0, jpeg.size() - 2), "Bad File"},
        {"filled.jpg", "\xFF" + jpeg, ""},
        {"behind.jpg", "something" + jpeg, ""},
        {"nostart.jpg", jpeg.substr(2), "Bad File"},
        {"picture.tga.bak", bmp, "Bad File"},
        {"bmp", bmp, ""}, // a name without a dot is its own extension
    };
    for (const auto& [name, file, reason] : cases) {
        loadLog.clear();
        TextureImage image;
        EXPECT_EQ(image.Read(file, name), *reason == 0) << name;
        // A refused file must leave no pixels behind.
        EXPECT_EQ(image.pixels.empty(), *reason != 0) << name;
        // Finding the text at position 0 means that the log begins with it, so the name is logged
        // before anything else.
        EXPECT_EQ(loadLog.rfind(std::string("[LOAD TEXTURE] Load: ") + name + "\n", 0), 0u) << loadLog;
        // An empty reason is found in any log, so this line asks nothing of the files that load.
        EXPECT_NE(loadLog.find(reason), std::string::npos) << name << ": " << loadLog;
    }
    TextureImage image;
    EXPECT_FALSE(image.LoadFile("nowhere.tga"));
    // The log still holds the last case, so the message is searched for anywhere in it.
    EXPECT_NE(loadLog.find("[LOAD TEXTURE] Error: Can not open file\n"), std::string::npos);
}

TEST_F(Images, SurviveDamagedFiles) {
    // Damaged bytes may be refused or still load; both are fine. What loads must have exactly as
    // many pixel bytes as its format, levels and size call for.
    for (const auto& [name, file] : Upright)
        MangleBytes(MangledBytes(file.begin(), file.end()), [&, name = name](const MangledBytes& damaged) {
            TextureImage image;
            // The length is passed along because the bytes may contain zeros and have no
            // terminator.
            if (image.Read({reinterpret_cast<const char*>(damaged.data()), damaged.size()}, name)) {
                EXPECT_EQ(image.pixels.size(),
                          ImageDataSize(image.code, image.mipCount, image.width, image.height));
            }
        });
}

// Nothing here compares the number of bytes with the size and format, so callers must get it
// right. More levels need mipCount set afterwards.
TextureImage MakePicture(std::uint32_t width, std::uint32_t height, std::uint32_t code,
                         std::vector<std::uint8_t> pixels) {
    TextureImage image;
    image.pixels = std::move(pixels);
    image.width = width;
    image.height = height;
    image.mipCount = 1;
    image.code = code;
    return image;
}

TEST_F(Images, ConvertBetweenFormats) {
    using Bytes = std::vector<std::uint8_t>;
    // Bytes are in memory order, blue first. 21 08 is 0x0821, a 1 in each colour, which widens to
    // 8, 4 and 8. Going down, low bits are cut and not rounded: green 07 becomes 1 of 63. ImageA8
    // exchanges its value with the first byte of a wider pixel, not with the alpha.
    const struct {
        std::uint32_t from, to;
        Bytes before, after;
    } cases[] = {
        {ImageRGB565, ImageARGB32, {0xFF, 0xFF}, {255, 255, 255, 255}},
        {ImageRGB565, ImageARGB32, {0x21, 0x08}, {8, 4, 8, 255}},
        {ImageARGB4444, ImageARGB32, {0x00, 0x8F}, {0, 0, 255, 0x88}},
        {ImageRGB24, ImageWork, {1, 2, 3}, {1, 2, 3, 255}},
        {ImageV8U8, ImageWork, {0x81, 0x7F}, {0x81, 0x7F, 0, 0}},
        {ImageA8, ImageWork, {9}, {9, 0, 0, 0}},
        {ImageARGB32, ImageRGB565, {0xFF, 0x07, 0x0F, 0}, {0x3F, 0x08}},
        {ImageARGB32, ImageARGB4444, {0x1F, 0x2F, 0x3F, 0x4F}, {0x21, 0x43}},
        {ImageARGB32, ImageRGB24, {1, 2, 3, 4}, {1, 2, 3}},
        {ImageARGB32, ImageV8U8, {1, 2, 3, 4}, {1, 2}},
        {ImageARGB32, ImageA8, {1, 2, 3, 4}, {1}},
    };
    for (const auto& [from, to, before, after] : cases) {
        TextureImage image = MakePicture(1, 1, from, before);
        EXPECT_TRUE(image.Convert(to));
        EXPECT_EQ(image.code, to);
        EXPECT_EQ(image.pixels, after) << std::hex << from << " to " << to;
    }
    TextureImage image = MakePicture(1, 1, ImageA8, {7});
    // A format that Convert does not know must leave the image as it was.
    EXPECT_FALSE(image.Convert(0x0D010101));
    EXPECT_EQ(image.pixels, Bytes{7});
}

TEST_F(Images, BuildMipLevels) {
    TextureImage wide = MakePicture(256, 64, ImageA8, std::vector<std::uint8_t>(256 * 64, 40));
    ASSERT_TRUE(wide.BuildMipChain(0));
    // The chain ends when the shorter side reaches 1: 256 by 64, halved six times, is 4 by 1.
    EXPECT_EQ(wide.mipCount, 7u);
    std::uint32_t width = wide.width, height = wide.height;
    // ImageLevelOffset also changes width and height to those of the level, 4 and 1, which the
    // next line checks as 4 * 10 + 1. The last level is 4 bytes long.
    EXPECT_EQ(ImageLevelOffset(wide.code, 6, width, height) + 4, wide.pixels.size());
    EXPECT_EQ(width * 10 + height, 41u);
    EXPECT_EQ(wide.pixels.back(), 40);
    // 0 asked for the full chain, 2 asks for two levels. The image already has seven, so the
    // surplus has to go.
    ASSERT_TRUE(wide.BuildMipChain(2));
    EXPECT_EQ(wide.pixels.size(), 256u * 64 + 128 * 32);

    // A mean of signed slopes must not turn -1 and +1 into a half.
    TextureImage slopes = MakePicture(2, 2, ImageV8U8, {0xFF, 0x7F, 0x01, 0x7F, 0xFF, 0x7F, 0xFE, 0x7F});
    ASSERT_TRUE(slopes.BuildMipChain(0));
    // The first bytes are -1, 1, -1 and -2. Their sum of -3, divided by 4, is cut to 0; taken as
    // unsigned they would give 191. The first level fills bytes 0 to 7, so 8 begins the second.
    EXPECT_EQ(slopes.pixels[8], 0);
    EXPECT_EQ(slopes.pixels[9], 0x7F);

    TextureImage fading = MakePicture(4, 4, ImageARGB32, std::vector<std::uint8_t>(64, 255));
    ASSERT_TRUE(fading.BuildFadingMipChain(0));
    // 64, 16 and 4 bytes for three levels. Alpha falls evenly from 255 over 127 to 0 in the last
    // one.
    ASSERT_EQ(fading.pixels.size(), 84u);
    EXPECT_EQ(fading.pixels[63], 255);
    EXPECT_EQ(fading.pixels[67], 127);
    EXPECT_EQ(fading.pixels[82], 255); // only alpha fades
    EXPECT_EQ(fading.pixels[83], 0);
}

TEST_F(Images, FlipEachLevel) {
    TextureImage image = MakePicture(3, 2, ImageA8, {1, 2, 3, 4, 5, 6, 9});
    // The 9 is the second level, a single pixel. It must stay where it is and not be taken for
    // part of the first.
    image.mipCount = 2;
    ASSERT_TRUE(image.ConvertFlipped(1));
    EXPECT_EQ(image.pixels, (std::vector<std::uint8_t>{3, 2, 1, 6, 5, 4, 9}));
    // Starts from the mirrored rows of the step before: 1 mirrored each row, 2 now swaps the rows.
    ASSERT_TRUE(image.ConvertFlipped(2));
    EXPECT_EQ(image.pixels, (std::vector<std::uint8_t>{6, 5, 4, 3, 2, 1, 9}));
}

} // namespace
