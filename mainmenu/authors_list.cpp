/*
 * Shows a text file as a column of child windows, one for each line, that shift upward under two
 * clip planes. ReadLines makes the lines and adds up contentHeight; Restart begins the roll.
 * OnDraw turns a position from 0 to 1, taken from the roll or from the scroll bar, into a shift,
 * moves the lines by it and then draws. The roll takes its time from scrollBar->speed, so the
 * owner has to set that before the list is drawn.
 */
#include "mainmenu/authors_list.h"

#include "platform/files.h"

#include <algorithm>

namespace {

constexpr float Margin = 1; // on all sides of the text

// Nothing is drawn above and below this band of the screen, which is given in pixels: letters are drawn so.
class ClipBand {
public:
    ClipBand(float top, float bottom) {
        // A plane keeps the points where its sum isn't negative: y - top for the first, bottom - y
        // for the second.
        const float planes[2][4] = {{0, 1, 0, -top}, {0, -1, 0, bottom}};
        DevGetDevice()->SetClipPlane(0, planes[0]);
        DevGetDevice()->SetClipPlane(1, planes[1]);
        // Bits 0 and 1, for the two planes set above.
        DevGetDevice()->SetRenderState(D3DRS_CLIPPLANEENABLE, 3);
    }
    // Clears the whole mask instead of bringing back an earlier one, so bands can't be nested.
    ~ClipBand() { DevGetDevice()->SetRenderState(D3DRS_CLIPPLANEENABLE, 0); }
    ClipBand(const ClipBand&) = delete;
    ClipBand& operator=(const ClipBand&) = delete;
};

} // namespace

class AuthorsListBox::AuthorText final : public N5wText {
public:
    AuthorText(const N5wRectangle& place, N5fFont* font, std::string_view text)
        : N5wText(0, "Button", place, font, 0xFFFFFFFF, N5wAlign::Start, N5wAlign::Start, true)
        , top(place.top) {
        SetText(text);
    }

    // Counts from the first place, not the present one, so a call in each frame doesn't add up.
    void MoveUp(float way) {
        const N5wRectangle& place = GetRectangle();
        SetRectangle({place.left, place.right, top - way, top - way + place.Height()});
    }

    void OnDraw() override {
        const N5wWindow& list = *GetParent();
        const float listTop = list.GetScreenPosition().y, listHeight = list.GetRectangle().Height();
        if (GetRectangle().bottom < 0 || GetRectangle().top > listHeight)
            return;
        UINT width = 0, height = 0;
        DevGetBackBufferSize(width, height);
        // Rectangles are in hundredths of the screen height: at 1080 pixels one unit is 10.8
        // pixels.
        const float pixels = static_cast<float>(height) * 0.01f;
        const ClipBand band((listTop + Margin) * pixels, (listTop + listHeight - Margin) * pixels);
        N5wText::OnDraw();
    }

private:
    const float top; // before anything moved
};

AuthorsListBox::AuthorsListBox(const N5wRectangle& place, const N5wListBoxLook& look, const std::string& file)
    : N5wTextureText(0, "ListBox", place, look.textureRectangle, look.texture)
    , scrollBar(N5wMakeListScrollBar(place, look))
    , lineHeight(look.font->GetHeight() * 100) {
    AddChild(scrollBar);
    ReadLines(file, look.font, place.Width() - look.scrollBarWidth);
}

// What follows the last line end is no line.
void AuthorsListBox::ReadLines(const std::string& file, N5fFont* font, float width) {
    // A file that can't be read gives no lines, and contentHeight is then just the margin, so the
    // divisions in OnDraw never meet a zero.
    const std::string text = ReadWholeFile(file).value_or("");
    contentHeight = Margin;
    for (std::size_t start = 0, end; (end = text.find('\n', start)) != text.npos; start = end + 1) {
        const N5wRectangle place = {Margin, width - Margin, contentHeight, contentHeight + lineHeight};
        lines.push_back(new AuthorText(place, font, std::string_view(text).substr(start, end - start)));
        AddChild(lines.back());
        contentHeight = place.bottom;
    }
}

void AuthorsListBox::Restart() {
    scrolling = true;
    rolledTo = 0;
}

int AuthorsListBox::OnMouseWheel(int delta) {
    scrollBar->TurnWheel(delta, static_cast<int>(lines.size()));
    return 1;
}

void AuthorsListBox::OnDraw() {
    const float height = GetRectangle().Height(), step = 0.3f * lineHeight / contentHeight;
    if (scrolling) { // three lines a second
        rolledTo = std::min(rolledTo + step * scrollBar->speed * 10, 1.0f);
        scrolling = rolledTo < 1;
        scrollBar->position = rolledTo;
    }
    scrollBar->speedFactor = step;
    scrollBar->SetThumbSize(height / contentHeight);
    // With contentHeight 201 and height 50 this is 152, so at position 1 the last line ends at 49,
    // one margin above the edge. Text that fits gives 0 and stays still.
    const float hidden = std::max(contentHeight + Margin - height, 0.0f);
    for (AuthorText* line : lines)
        line->MoveUp(hidden * scrollBar->position);
    N5wTextureText::OnDraw();
}
