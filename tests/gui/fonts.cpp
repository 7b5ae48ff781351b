/*
 * Draws text with a font of small blocks and compares what is read back, pixel by pixel, with
 * pictures put together from the same blocks. Letters makes the expected picture and Shown reads
 * the real one without its alpha. Besides positions, batches and measures, the tests cover the
 * font that adds shadows, and font files with damaged contents.
 */
#include "tests/gui/block_font.h"
#include "tests/support/drawing.h"
#include "tests/support/mangler.h"

namespace {

constexpr DWORD white = 0xFFFFFFFF;

class Fonts : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        ASSERT_EQ(BlockFont::Load(font), S_OK);
        DevApplyStagePreset(0);
        DevSetDepthTest(0);
    }
    void TearDown() override {
        // The scale isn't kept in a font but holds for all of them, so it has to be put back for
        // the next test.
        N5fSetFontScale(1, 1);
        font.Unload();
        Drawing::TearDown();
    }

    // The picture of whole letters at these places, and nothing else.
    Picture Letters(const std::vector<POINT>& places) {
        Picture picture{Width, Height, std::vector<D3DCOLOR>(Width * Height)};
        for (const POINT& place : places)
            for (int y = 0; y < BlockFont::Size; ++y)
                for (int x = 0; x < BlockFont::Size; ++x)
                    picture.pixels[std::size_t((place.y + y) * int(Width) + place.x + x)] =
                        BlockFont::White(x, y);
        return picture;
    }

    Picture Shown() {
        Picture picture = Read();
        for (D3DCOLOR& pixel : picture.pixels)
            pixel &= 0xFFFFFF;
        return picture;
    }

    N5fFont font;
};

TEST_F(Fonts, LettersStandOnWholePixels) {
    const struct {
        const char* text;
        int spacing;
        std::vector<POINT> letters;
    } cases[] = {
        {"a", 0, {{10, 20}}},
        {"ab\nc\xFF", 0, {{10, 20}, {14, 20}, {10, 24}, {14, 24}}},
        {"a b\x01\tc", 0, {{10, 20}, {18, 20}, {22, 20}}}, // control characters take no place
        {"  a", 1, {{13, 20}}},                            // one texel to the left, letters two wide
    };
    for (const auto& [text, spacing, letters] : cases) {
        SCOPED_TRACE(text);
        BlockFont::Load(font, spacing);
        DevClear(ClearTarget, 0);
        // 10.4 and 20.9 pixels are cut to 10 and 20; rounding to the nearest would put the text on
        // row 21.
        font.DrawText(10.4f / 64, 20.9f / 64, white, text);
        EXPECT_TRUE(Shown() == Letters(letters));
    }
}

TEST_F(Fonts, LongTextsAndBatchesAreDrawnWhole) {
    std::string text;
    std::vector<POINT> letters;
    // The steps of the loops also build the text: 15 lines of 16 letters, 240 in all, with a line
    // break after each line.
    for (LONG y = 0; y < 60; y += 4, text += '\n')
        for (LONG x = 0; x < 64; x += 4, text += 'x')
            letters.push_back({x, y});
    font.DrawText(0, 0, white, text);
    EXPECT_TRUE(Shown() == Letters(letters));

    DevClear(ClearTarget, 0);
    font.BeginBatch();
    font.DrawText(0, 0, white, "a");
    font.DrawText(0.5f, 0.5f, white, "b");
    // Texts of a batch wait for the flush, so the screen is still empty.
    EXPECT_TRUE(Shown() == Letters({}));
    font.FlushBatch();
    EXPECT_TRUE(Shown() == Letters({{0, 0}, {32, 32}}));
    font.FlushBatch(); // has nothing left
    // The flush has ended the batch, so this text is drawn at once.
    font.DrawText(0, 0.5f, white, "c");
    EXPECT_TRUE(Shown() == Letters({{0, 0}, {32, 32}, {0, 32}}));
}

TEST_F(Fonts, MeasureInPartsOfTheScreen) {
    // The longest line counts, here three letters of 4 pixels.
    EXPECT_FLOAT_EQ(font.GetTextWidth("ab\nabc\na"), 12.0f / 64);
    EXPECT_FLOAT_EQ(font.GetHeight(), 4.0f / 64);
    EXPECT_FLOAT_EQ(font.GetCharWidthScaled('a', 0.25f), 0.25f);
    N5fSetFontScale(2, 4); // as for a target of half the width and a quarter of the height
    EXPECT_FLOAT_EQ(font.GetCharWidth('a'), 4.0f / 128);
    EXPECT_FLOAT_EQ(font.GetHeight(), 4.0f / 256);
    // A letter is now 4/128 wide and 4/256 high, twice as wide as high in parts of the screen, so
    // a height of 0.25 gives a width of 0.5.
    EXPECT_FLOAT_EQ(font.GetCharWidthScaled('a', 0.25f), 0.5f);
    font.Unload();
    EXPECT_EQ(font.GetTextWidth("a") + font.GetHeight() + font.GetCharWidthScaled('a', 1), 0);
    font.DrawText(0, 0, white, "a");
    EXPECT_TRUE(Shown() == Letters({}));
}

TEST_F(Fonts, ShadowsLieOnePixelToTheRightAndBelow) {
    N5fDropShadowFont shadowed;
    ASSERT_EQ(BlockFont::Load(shadowed), S_OK);
    // The shadow must show although its colour has alpha 0: the expected blue comes from the
    // letter's alpha alone.
    shadowed.SetShadowColor(DevMakeColor(0, 0, 255, 0));
    const auto red = [](int x, int y) { return D3DCOLOR(BlockFont::Alpha(x, y) * 17 << 16); };
    shadowed.DrawText(10.0f / 64, 20.0f / 64, DevMakeColor(255, 0, 0, 255), "a");
    const Picture picture = Read();
    // The shadow takes the place asked for, (10, 20), and the letter stands one pixel up and to
    // the left of it. The letter thus ends at column 12 and column 13 shows the shadow alone.
    EXPECT_EQ(picture.At(9, 19), red(0, 0));
    EXPECT_EQ(picture.At(12, 19), red(3, 0));
    EXPECT_EQ(picture.At(13, 20), D3DCOLOR(BlockFont::Alpha(3, 0) * 17)); // the shadow's right column
    EXPECT_EQ(picture.At(14, 20), 0u);
    EXPECT_EQ(picture.At(10, 23), D3DCOLOR(BlockFont::Alpha(0, 3) * 17));
    shadowed.SurroundWithShadow();
    shadowed.DrawText(30.0f / 64, 20.0f / 64, DevMakeColor(255, 0, 0, 255), "a");
    // The letter stands at (29, 19), and its surroundings begin one pixel further up and to the
    // left.
    EXPECT_EQ(Read().At(28, 18), D3DCOLOR(BlockFont::Alpha(0, 0) * 17));
    DevClear(ClearTarget, 0);
    shadowed.DrawText(0.5f, 0, white, "a"); // would be cut off above
    EXPECT_TRUE(Shown() == Letters({}));
}

TEST_F(Fonts, SurroundingsAreLikeFourCopies) {
    const std::string_view text = "ab\nc";
    const DWORD black = DevMakeColor(0, 0, 0, 255);
    // On grey, both the black surroundings and the white letters can be seen. As the colours are
    // all greys, comparing the lowest byte below is enough.
    DevClear(ClearTarget, 0x808080);
    for (const auto& [right, down] : {std::pair{-1, -1}, {1, -1}, {-1, 1}, {1, 1}})
        font.DrawText(float(30 + right) / 64, float(20 + down) / 64, black, text);
    font.DrawText(30.0f / 64, 20.0f / 64, white, text);
    const Picture copies = Read();

    N5fDropShadowFont surrounded;
    ASSERT_EQ(BlockFont::Load(surrounded), S_OK);
    surrounded.SetShadowColor(black);
    surrounded.SurroundWithShadow();
    DevClear(ClearTarget, 0x808080);
    surrounded.DrawText(31.0f / 64, 21.0f / 64, white, text); // half a pixel before that, cut to a whole one
    const Picture once = Read();
    for (UINT y = 0; y < Height; ++y)
        for (UINT x = 0; x < Width; ++x)
            ASSERT_NEAR(once.At(x, y) & 255, copies.At(x, y) & 255, 3) << x << ", " << y;
}

// Damaged files may say anything of where a letter lies.
TEST_F(Fonts, LettersThatEndBeforeTheyBeginHaveNoSurroundings) {
    std::string file = BlockFont::File();
    // A letter's record has 16 bytes, the first of them 8 bytes after the tag, and its last 8 are
    // overwritten; for letter 1 they start 8 + 16 + 8 = 32 bytes after the tag. The loop stops at
    // 254, so letter 255 stays whole and can be drawn below.
    for (std::size_t letter = 0; letter < 255; ++letter) // from the right side of the atlas to its left one
        file.replace(file.find("FONT") + 8 + letter * 16 + 8, 8, {0, 0, char(0x80), 0x3F, 0, 0, 0, 0});
    WriteWholeFile("turned.fnt", file);
    N5fDropShadowFont surrounded;
    ASSERT_EQ(surrounded.Load({"turned.fnt", "rb"}), S_OK);
    surrounded.SetShadowColor(DevMakeColor(0, 0, 255, 0));
    surrounded.SurroundWithShadow();
    surrounded.DrawText(30.0f / 64, 20.0f / 64, DevMakeColor(255, 0, 0, 255), "\xFF");
    EXPECT_EQ(Read().At(28, 18), D3DCOLOR(BlockFont::Alpha(0, 0) * 17));
}

TEST_F(Fonts, DamagedFilesDoNoHarm) {
    const std::string valid = BlockFont::File(1);
    EXPECT_EQ(font.Load({"missing.fnt", "rb"}), E_FAIL);
    // A single wrong character at one of these places is enough to make Load fail, though the rest
    // of the file is valid.
    for (const std::size_t tag : {0u, 8u, 44u, 52u + 4096}) {
        std::string other = valid;
        other[tag] = 'x';
        WriteWholeFile("other.fnt", other);
        EXPECT_EQ(font.Load({"other.fnt", "rb"}), E_FAIL) << tag;
    }
    MangleFile(
        "block.fnt",
        [&](const std::string& path) {
            // The result isn't looked at, since a mangled file may load or not; drawing has to get
            // through either way.
            font.Load({path, "rb"});
            font.DrawText(0, 0, white, "a\nb");
            font.DrawTextScaled(0, 0, 0.1f, white, "a\nb");
        },
        300);
}

} // namespace
