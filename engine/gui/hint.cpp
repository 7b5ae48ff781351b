/*
 * Builds a tooltip from nine texture pieces and a text window, all children of the hint. The
 * constructor cuts the texture into thirds and sets the text, but leaves each rectangle empty.
 * LayOut then works out the places from the text's size and the parent's position, so it has to
 * run again after either of them changes.
 */
#include "engine/gui/hint.h"

#include <algorithm>

N5wgHint::N5wgHint(const N5wRectangle& textureRectangle, float borderWidth, float borderHeight,
                   IDirect3DTexture9* texture, N5fFont* font, std::string_view text)
    : N5wWindow(0, "Hint", {0, 0, 0, 0})
    , halfBorderWidth(borderWidth / 2)
    , halfBorderHeight(borderHeight / 2) {
    // The column and row of each piece in the texture.
    static constexpr struct {
        const char* name;
        // In the order of the Piece enumeration, because the same index picks the cell here and
        // the window in pieces.
        int column, row;
    } cells[PieceCount] = {{"BG", 1, 1}, {"LU", 0, 0}, {"RU", 2, 0}, {"LD", 0, 2}, {"RD", 2, 2},
                           {"U", 1, 0},  {"D", 1, 2},  {"L", 0, 1},  {"R", 2, 1}};
    const float width = textureRectangle.Width() / 3, height = textureRectangle.Height() / 3;
    for (std::size_t i = 0; i < pieces.size(); ++i) {
        const float left = textureRectangle.left + width * static_cast<float>(cells[i].column),
                    top = textureRectangle.top + height * static_cast<float>(cells[i].row);
        pieces[i] = new N5wTextureText(0, cells[i].name, {0, 0, 0, 0},
                                       {left, left + width, top, top + height}, texture);
        pieces[i]->SetSkin("N5wHintBG");
        AddChild(pieces[i]);
    }
    textWindow = new N5wText(0, "", {0, 0, 0, 0}, font, DevMakeColor(255, 255, 255, 255), N5wAlign::Centre,
                             N5wAlign::Centre, true);
    AddChild(textWindow);
    SetText(text);
}

void N5wgHint::SetText(std::string_view text) {
    std::string lines(text);
    // Each pass makes the string one character shorter, so the search from the start comes to an
    // end.
    for (std::size_t at; (at = lines.find("\\n")) != std::string::npos;)
        lines.replace(at, 2, "\n");
    textWindow->SetText(lines);
    textWindow->SetName(lines.c_str());
}

void N5wgHint::LayOut() {
    const N5wWindow* owner = GetParent();
    if (!owner || !textWindow->font)
        return;
    // Half of the text and half of the frame, whose pieces stand across the text's edges.
    const std::string& text = GetText();
    const auto lineCount = 1 + std::count(text.begin(), text.end(), '\n');
    // Font sizes are parts of the screen, window places are hundredths of it, hence the factor
    // 100. Both values are half sizes, measured from the centre.
    const float g = textWindow->font->GetTextWidth(text) * 100 / 2,
                w = textWindow->font->GetHeight() * static_cast<float>(lineCount) * 100 / 2;
    const float h = halfBorderWidth, d = halfBorderHeight;

    // With this centre the frame's lower edge, cy + w + d, is 0: the upper edge of the parent.
    float cx = owner->GetRectangle().Width() / 2, cy = -w - d;
    const float middle = owner->GetScreenPosition().x + cx;
    if (owner->GetScreenPosition().y + cy - w - d < 0) // no room above
        cy = owner->GetRectangle().Height() + w + d;
    // Shifts the centre by as much as the frame sticks out. With the middle at 5 and a half width
    // of 11, the left edge is at -6 and the hint moves 6 to the right.
    if (middle - g - h < 0)
        cx -= middle - g - h;
    if (middle + g + h > 100)
        cx -= middle + g + h - 100;

    // The background fills the whole frame. Corners are centred on the text's corners: with g = 10
    // and h = 1 the left ones reach from cx - 11 to cx - 9, and the edge pieces fill the gaps
    // between them.
    pieces[Background]->SetRectangle({cx - g - h, cx + g + h, cy - w - d, cy + w + d});
    pieces[LeftUp]->SetRectangle({cx - g - h, cx - g + h, cy - w - d, cy - w + d});
    pieces[RightUp]->SetRectangle({cx + g - h, cx + g + h, cy - w - d, cy - w + d});
    pieces[LeftDown]->SetRectangle({cx - g - h, cx - g + h, cy + w - d, cy + w + d});
    pieces[RightDown]->SetRectangle({cx + g - h, cx + g + h, cy + w - d, cy + w + d});
    pieces[Up]->SetRectangle({cx - g + h, cx + g - h, cy - w - d, cy - w + d});
    pieces[Down]->SetRectangle({cx - g + h, cx + g - h, cy + w - d, cy + w + d});
    pieces[Left]->SetRectangle({cx - g - h, cx - g + h, cy - w + d, cy + w - d});
    pieces[Right]->SetRectangle({cx + g - h, cx + g + h, cy - w + d, cy + w - d});
    textWindow->SetRectangle({cx - g, cx + g, cy - w, cy + w});
}
