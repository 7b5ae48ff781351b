/*
 * Lays out and draws a text in its window. BreakLines makes the lines from the window's width and
 * GetTextSize, and both OnDraw and SplitIntoPages build on it. Nothing is kept between frames, so
 * a new text, size or rectangle shows at the next OnDraw. Windows count in hundredths of the
 * screen and fonts in parts of it, hence the factors of 0.01.
 */
#include "engine/gui/text_window.h"

#include "engine/gui/text_lines.h"
#include "engine/gui/text_place.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr std::size_t LongestText = 2040;

} // namespace

N5wText::N5wText(int identifier, const char* name, const N5wRectangle& place, N5fFont* font, DWORD colour,
                 N5wAlign horizontal, N5wAlign vertical, bool fontHeight)
    : N5wgWindow(identifier, name, place)
    , font(font)
    , colour(colour)
    , horizontal(horizontal)
    , vertical(vertical)
    , fontHeight(fontHeight) {}

// Anything beyond LongestText is dropped silently.
void N5wText::SetText(std::string_view newText) { text = newText.substr(0, LongestText); }

float N5wText::GetTextSize() const {
    if (fontHeight)
        return font->GetHeight();
    // Without a size of its own the text fills the height: a window of 5 with margins of 0.005
    // gives 0.05 - 0.01 = 0.04.
    return textSize > 0 ? textSize : GetRectangle().Height() * 0.01f - 2 * verticalMargin;
}

std::vector<N5wTextLine> N5wText::BreakLines(std::string_view whole) const {
    return N5wBreakLines(whole, GetRectangle().Width() * 0.01f, [&](char letter) {
        return fontHeight ? font->GetCharWidth(letter) : font->GetCharWidthScaled(letter, GetTextSize());
    });
}

// With room for 10 rows, 25 lines make pages of 10, 10 and 5. Lines of the tab column count as
// rows of their own here. An empty text gives one empty page.
std::vector<std::string> N5wText::SplitIntoPages(std::string_view whole) const {
    const auto rows =
        static_cast<std::size_t>(std::max(std::floor(GetRectangle().Height() * 0.01f / GetTextSize()), 1.0f));
    const std::vector<N5wTextLine> lines = BreakLines(whole);
    std::vector<std::string> pages{""};
    for (std::size_t i = 0; i < lines.size(); ++i) {
        if (i > 0 && i % rows == 0)
            pages.emplace_back();
        else if (i > 0)
            pages.back() += '\n';
        pages.back() += lines[i].text;
    }
    return pages;
}

void N5wText::OnDraw() {
    N5wgWindow::OnDraw();
    const float size = GetTextSize(), width = GetRectangle().Width() * 0.01f,
                height = GetRectangle().Height() * 0.01f;
    const std::vector<N5wTextLine> lines = BreakLines(text);

    N5wPoint corner = GetScreenPosition();
    corner.x += textOffset.x * 100;
    corner.y += textOffset.y * 100;
    const N5wPoint place = N5wToTextPlace(corner), scale = N5wGetTextScale();
    const float left = corner.x * 0.01f, top = corner.y * 0.01f;
    // Lines in the tab column share the row before them and add no height.
    const auto rows =
        std::count_if(lines.begin(), lines.end(), [](const N5wTextLine& line) { return !line.inTabColumn; });
    const float block = static_cast<float>(rows) * size;
    // With a top of 0.1, a height of 0.5 and a block of 0.2, centred text starts at 0.1 + 0.15 =
    // 0.25.
    float y = vertical == N5wAlign::Start    ? place.y
              : vertical == N5wAlign::Centre ? top + (height - block) / 2
                                             : top + height - block;

    DevApplyStagePreset(0); // letters in their colour, whatever was drawn before
    for (const N5wTextLine& line : lines) {
        const float lineWidth = font->GetTextWidthScaled(line.text, size);
        float x = horizontal == N5wAlign::Start    ? place.x
                  : horizontal == N5wAlign::Centre ? (scale.x * width - lineWidth) / 2 + place.x
                                                   : left + width - lineWidth;
        if (line.inTabColumn) { // in the row before
            x = left + tabColumn;
            // Takes back the step that the line before has made.
            y -= size;
        }
        if (fontHeight)
            font->DrawText(x, y, colour, line.text);
        else
            font->DrawTextScaled(x, y, size, colour, line.text);
        y += size;
    }
    DrawLines();
}
