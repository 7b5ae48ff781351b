/*
 * Checks how text is broken into lines, split into pages and placed in its window. The line
 * breaker gets a made-up letter width and needs no device; the other tests load a block font, and
 * the placement test draws with it. It finds the text again as the bounds of all pixels that
 * aren't black, so anything else drawn in the window would count as text.
 */
#include "engine/gui/system.h"
#include "engine/gui/text_lines.h"
#include "engine/gui/text_place.h"
#include "engine/gui/text_window.h"
#include "tests/gui/block_font.h"
#include "tests/support/drawing.h"
#include "tests/support/effects.h"

#include <algorithm>

namespace {

TEST(TextLines, BreakBetweenWordsAtLineFeedsAndAfterTwoTabs) {
    // A word wider than the line stays whole when it comes last, but with more text behind it the
    // list ends before it. What wraps out of the tab column goes on in the first one: ">More",
    // then "words".
    const struct {
        const char* text;
        std::vector<std::string> lines; // ">" before what stands in the tab column
    } cases[] = {
        {"", {}},
        {"one two", {"one two"}},
        {"one two three", {"one two", "three"}},
        {"one two ", {"one two", ""}},
        {"one  two", {"one ", "two"}},
        {"one\r\n\ntwo", {"one", "", "two"}},
        {"one two\nthree", {"one two", "three"}},
        {"Name\t\tValue\nOther\t\t\tMore words\nEnd", {"Name", ">Value", "Other", ">More", "words", "End"}},
        {"one incomprehensible two", {"one"}},
        {"one incomprehensible", {"one", "incomprehensible"}},
    };
    for (const auto& [text, lines] : cases) {
        std::vector<std::string> found;
        for (const N5wTextLine& line : N5wBreakLines(text, 0.7f, [](char) { return 0.1f; }))
            found.push_back((line.inTabColumn ? ">" : "") + line.text);
        EXPECT_EQ(found, lines) << text;
    }
}

class Texts : public Drawing {
protected:
    void SetUp() override {
        Drawing::SetUp();
        UseGameEffects();
        ASSERT_EQ(BlockFont::Load(font), S_OK);
    }
    void TearDown() override {
        font.Unload();
        Drawing::TearDown();
    }

    // left, top, right and bottom of all that isn't black
    static std::vector<UINT> Bounds(const Picture& picture) {
        // Starts inside out, so the first lit pixel sets all four sides. Right and bottom are one
        // past the last lit pixel. A black picture gives its width, its height, 0 and 0.
        std::vector<UINT> bounds = {picture.width, picture.height, 0, 0};
        for (UINT y = 0; y < picture.height; ++y)
            for (UINT x = 0; x < picture.width; ++x)
                if (picture.At(x, y) != 0)
                    bounds = {std::min(bounds[0], x), std::min(bounds[1], y), std::max(bounds[2], x + 1),
                              std::max(bounds[3], y + 1)};
        return bounds;
    }

    N5fFont font;
};

TEST_F(Texts, ThatAreTooLongForTheirWindowComeInPages) {
    N5wgSystem system(nullptr, {0, 100, 0, 100});
    auto* text =
        new N5wText(0, "text", {0, 50, 0, 20}, &font, 0xFFFFFFFF, N5wAlign::Start, N5wAlign::Start, true);
    system.AddChild(text);
    // The height of one line in the system's units, which run from 0 to 100.
    const float height = font.GetHeight() * 100;
    // Room for two and a half lines: two whole ones fit, and the third opens the next page.
    text->SetRectangle({0, 50, 0, 2.5f * height});
    const std::vector<std::string> pages = {"aaa\nbbb", "ccc"};
    EXPECT_EQ(text->SplitIntoPages("aaa\nbbb\nccc"), pages);
    EXPECT_EQ(text->SplitIntoPages(""), std::vector<std::string>{""});
}

TEST_F(Texts, StandWhereTheWindowSaysInAnyTarget) {
    const struct {
        N5wAlign horizontal, vertical;
        bool fontHeight;
        std::vector<UINT> bounds;
    } cases[] = {
        // A window from 16, 16 to 48, 48 on 64 by 64 pixels, with two lines of two letters.
        {N5wAlign::Start, N5wAlign::Start, true, {16, 16, 24, 24}},
        {N5wAlign::Centre, N5wAlign::Centre, true, {28, 28, 36, 36}},
        {N5wAlign::End, N5wAlign::End, true, {40, 40, 48, 48}},
        {N5wAlign::Start, N5wAlign::Start, false, {16, 16, 32, 32}},
        {N5wAlign::Centre, N5wAlign::Centre, false, {24, 24, 40, 40}},
        {N5wAlign::End, N5wAlign::End, false, {32, 32, 48, 48}},
    };
    IDirect3DTexture9* small = nullptr;
    IDirect3DSurface9 *surface = nullptr, *back = nullptr;
    ASSERT_EQ(DevCreateTexture(32, 16, 1, TextureA8R8G8B8, small, TextureRenderTarget), S_OK);
    small->GetSurfaceLevel(0, &surface);
    DevGetDevice()->GetRenderTarget(0, &back);
    for (const auto& [horizontal, vertical, fontHeight, bounds] : cases) {
        N5wgSystem system(nullptr, {0, 100, 0, 100});
        // The page begins at 25, 20 and the text at 0, 5 within it, so the text window runs from
        // 25 to 75 both ways, which is 16 to 48 of 64 pixels.
        auto* page = new N5wWindow(0, "page", {25, 75, 20, 80});
        auto* text =
            new N5wText(0, "text", {0, 50, 5, 55}, &font, 0xFFFFFFFF, horizontal, vertical, fontHeight);
        // Counts where fontHeight is false: 0.125 of 64 pixels makes lines of 8, and two of them
        // fill 16. The font's own lines are 4 pixels high.
        text->textSize = 0.125f;
        text->SetText("aa\nbb");
        system.AddChild(page);
        page->AddChild(text);

        DevClear(ClearTarget, 0);
        system.Render();
        EXPECT_EQ(Bounds(Read()), bounds);

        DevGetDevice()->SetRenderTarget(0, surface);
        DevClear(ClearTarget, 0);
        // The texture has 32 by 16 pixels for the same 64 by 64 layout, so bounds of 28, 28, 36,
        // 36 shrink to 14, 7, 18, 9.
        N5wSetRenderScale(2, 4);
        N5fSetFontScale(2, 4);
        system.Render();
        // The scales aren't part of the system, so the next case would inherit them.
        N5wSetRenderScale(1, 1);
        N5fSetFontScale(1, 1);
        DevGetDevice()->SetRenderTarget(0, back);
        EXPECT_EQ(Bounds(ReadPicture(DevGetDevice(), small)),
                  (std::vector{bounds[0] / 2, bounds[1] / 4, bounds[2] / 2, bounds[3] / 4}));
    }
    // The middle of the screen is 0.5, and the offset of 0.25 is added to it.
    N5wSetTextOffset(0.25f, 0.125f);
    EXPECT_EQ(N5wToTextPlace({50, 50}).x, 0.75f);
    N5wSetTextOffset(0, 0);
    // GetRenderTarget and GetSurfaceLevel each added a reference that has to be given back.
    back->Release();
    surface->Release();
    DevReleaseTexture(small);
}

} // namespace
