/*
 * Edits one line of text in a window and draws the stretch of it that fits, with a bar for the
 * caret. Key downs are only noted, together with the state of Shift; a release sends the notes up
 * to its own key through Edit and, for letters, Type. Edit then has ScrollToCaret pick the first
 * letter shown and count how many fit, and both drawing and mouse clicks work from that stretch.
 * Places inside the box are in hundredths of the screen, while the font wants parts of it.
 */
#include "engine/gui/edit_box.h"

#include "engine/gui/keyboard.h"

#include <algorithm>

N5wEditBox::N5wEditBox(int identifier, const char* name, const N5wRectangle& place,
                       const N5wRectangle& textPlace, N5fFont* font, DWORD textColour,
                       const N5wRectangle& textureRectangle, IDirect3DTexture9* texture)
    : N5wTextureWindow(identifier, name, place, textureRectangle,
                       {.normal = texture, .focused = texture, .focusedPressed = texture})
    , textPlace(textPlace)
    , font(font)
    , textColour(textColour)
    , caretEffect(LoadEffect("N5wEditBox"))
    , caretMaterial(N5wMakeMaterial(DevMakeColor(255, 0, 0, 255))) {
    caretQuad.Fill(N5wMakeQuad(N5wUnitSquare, {}));
}

void N5wEditBox::SetText(std::string_view newText) {
    text = newText.substr(0, LongestText);
    // Keys that went down before the new text came must not type into it.
    presses.clear();
    caret = text.size();
    firstVisible = visibleCount = 0;
    ScrollToCaret();
}

// ---- What is seen

float N5wEditBox::GetWidth(std::string_view letters) const {
    return font->GetTextWidthScaled(letters, GetTextSize()) * 100;
}

std::string_view N5wEditBox::GetVisibleText() const {
    return std::string_view(text).substr(firstVisible, visibleCount);
}

void N5wEditBox::ScrollToCaret() {
    constexpr std::size_t step = 5; // letters that come into view beyond the caret
    constexpr float rounding = 0.001f;
    const float room = textPlace.Width() + rounding;

    const std::size_t end = firstVisible + visibleCount;
    if (caret == 0 || caret == firstVisible) {
        // Coming back to the first visible letter brings up to five earlier ones into view: a
        // first letter of 12 becomes 7, one of 3 becomes 0.
        firstVisible = caret == 0 || firstVisible < step ? 0 : firstVisible - step;
    } else if (caret >= end || caret == text.size()) {
        // Start is first the end of the new stretch and then walks back while letters fit. With
        // room for 20 equal letters, 0 to 19 of 40 shown and the caret at 20, it goes from 25 to
        // 5.
        std::size_t start = caret == text.size() ? caret : std::min(end + step, text.size());
        for (float width = 0; start > 0 && (width += GetWidth(text[start - 1])) <= room;)
            --start;
        // If fewer letters fit than lie beyond the caret, start stops to the right of it; the
        // smaller one keeps the caret in the stretch.
        firstVisible = std::min(start, caret);
    }
    // Counted anew even if the first letter stays, since typing and deleting change what fits.
    visibleCount = 0;
    for (float width = 0; firstVisible + visibleCount < text.size() &&
                          (width += GetWidth(text[firstVisible + visibleCount])) <= room;)
        ++visibleCount;
}

// ---- Drawing

void N5wEditBox::OnDraw() {
    N5wTextureWindow::OnDraw();
    const N5wPoint corner = GetScreenPosition();
    DevApplyStagePreset(0);
    font->DrawTextScaled((corner.x + textPlace.left) * 0.01f, (corner.y + textPlace.top) * 0.01f,
                         GetTextSize(), textColour, GetVisibleText());
    if (state & Focused)
        DrawCaret();
}

// A bar below the place where the next letter goes.
void N5wEditBox::DrawCaret() {
    if (!caretEffect)
        return;
    const float width = GetRectangle().Width(), height = GetRectangle().Height();
    const float x = textPlace.left + GetWidth(GetVisibleText().substr(0, caret - firstVisible));
    N5mMatrix place; // in the unit square
    place.Scaling(GetWidth("A") / width, textPlace.Height() / width, 1);
    place.t = {x / width, textPlace.bottom / height, 0};
    DevSetMaterial(caretMaterial);
    N5wSetMaterial(caretEffect.get(), caretMaterial);
    DevPushWorldMatrix(place, 1);
    caretQuad.DrawTriangles(caretEffect.get());
    DevPopWorldMatrix();
}

// ---- The mouse

void N5wEditBox::OnMouseEnter(float x, float y) {
    N5wTextureWindow::OnMouseEnter(x, y);
    N5wSetFocus(this);
}

void N5wEditBox::OnMouseLeave(float x, float y) {
    N5wTextureWindow::OnMouseLeave(x, y);
    state &= ~DWORD(Pressed);
}

void N5wEditBox::OnMouseMove(float x, float y) {
    N5wTextureWindow::OnMouseMove(x, y);
    if (!(state & Focused))
        N5wSetFocus(this);
}

void N5wEditBox::OnLeftButtonDown(float x, float) {
    state |= Pressed;
    float left = GetScreenPosition().x + textPlace.left;
    caret = firstVisible;
    for (const char letter : GetVisibleText()) {
        const float width = GetWidth(letter);
        // The middle of a letter decides: for one that reaches from 10 to 14, a click at 11 puts
        // the caret before it and one at 13 behind it.
        if (left + width / 2 > x)
            break;
        left += width;
        ++caret;
    }
    N5wSetFocus(this); // the keys may have taken it away
}

void N5wEditBox::OnLeftButtonUp(float, float) { state &= ~DWORD(Pressed); }

// ---- Keys

int N5wEditBox::OnKeyDown(int scanCode, int) {
    // Another down of the same key replaces the earlier one, so that one release works once.
    std::erase_if(presses, [&](const Press& press) { return press.scanCode == scanCode; });
    if (IsShift(scanCode))
        heldShifts.set(static_cast<std::size_t>(scanCode));
    else
        presses.push_back({scanCode, heldShifts.any()});
    return 0;
}

int N5wEditBox::OnKeyUp(int scanCode, int) {
    if (IsShift(scanCode))
        heldShifts.reset(static_cast<std::size_t>(scanCode));
    // Press H, press I, release I: both work, H first. The later release of H finds nothing here
    // and does nothing. Shift is never in the list, so its release ends here too.
    const auto own = std::ranges::find(presses, scanCode, &Press::scanCode);
    if (own == presses.end())
        return 0;
    const std::vector<Press> now(presses.begin(), own + 1);
    presses.erase(presses.begin(), own + 1);
    bool isTaken = false;
    // The released key is the last of these, so the answer is about that one.
    for (const Press& press : now)
        isTaken = Edit(press);
    return isTaken;
}

bool N5wEditBox::Edit(const Press& press) {
    switch (press.scanCode) {
    case 14: // Backspace
        if (caret > 0)
            text.erase(--caret, 1);
        break;
    case 199: // Home
        caret = 0;
        break;
    case 203: // Left
        // The comparison counts as 0 or 1, so the caret stops at 0 instead of wrapping round.
        caret -= caret > 0;
        break;
    case 205: // Right
        caret += caret < text.size();
        break;
    case 207: // End
        caret = text.size();
        break;
    case 210: // Insert
        inserting = !inserting;
        break;
    case 211: // Delete
        if (caret < text.size())
            text.erase(caret, 1);
        break;
    default:
        if (!Type(press))
            return false;
    }
    ScrollToCaret();
    return true;
}

bool N5wEditBox::Type(const Press& press) {
    const char letter = GetLetterOfKey(press.scanCode, press.isShifted);
    if (letter == 0)
        return false;
    // A full text drops the letter, but the key still counts as taken.
    if (text.size() >= LongestText)
        return true;
    // At the end there is no letter to overwrite, so both modes add one.
    if (inserting || caret == text.size())
        text.insert(caret, 1, letter);
    else
        text[caret] = letter;
    ++caret;
    return true;
}
