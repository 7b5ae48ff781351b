/*
 * Turns mouse and key events into state bits and commands. In the plain button a press sets
 * Pressed, and a release sends the command only if that bit is still set and IsMeant agrees. Radio
 * buttons keep the bit as their selection and clear it in their siblings; N5wButtonFC sends on
 * both press and release and follows the mouse by its capture. Commands and changes of focus run
 * foreign code that may delete the button, so sending comes last, or a weak reference is tested
 * before going on.
 */
#include "engine/gui/button.h"

#include "engine/gui/text_place.h"

#include <algorithm>
#include <utility>

// ---- N5wButton

bool N5wButton::IsMeant(bool isClick) {
    if (!question.place)
        return true;
    const std::string text = question.find();
    // The exchange stores the new question and compares it with the one shown before. If find
    // gives "Quit?", the first click shows it and returns false; the second finds the same text,
    // clears it and returns true. A question that has changed in between is shown and needs a
    // click of its own. An empty text is meant at once.
    if (text == std::exchange(asked, text) && isClick)
        asked.clear();
    question.place->SetText(asked);
    return asked.empty();
}

void N5wButton::Click() {
    const WeakReference<N5wButton> self = this;
    OnLeftButtonDown(0, 0);
    if (self)
        OnLeftButtonUp(0, 0);
}

void N5wButton::OnFocusLost() {
    N5wControl::OnFocusLost();
    // The exchange empties asked before the place is touched. Only IsMeant fills asked, after its
    // test of question.place, so a button without a question never gets to SetText.
    if (!std::exchange(asked, "").empty())
        question.place->SetText("");
}

void N5wButton::OnMouseLeave(float x, float y) {
    state &= ~DWORD(Pressed); // without the sound of a release
    N5wControl::OnMouseLeave(x, y);
}

void N5wButton::OnLeftButtonDown(float, float) {
    if (IsDisabled())
        return;
    ChangeState(state | Focused | Pressed);
    if (N5wGetFocus() != this)           // the keys have chosen it
        N5wSetFocus(FindKeyOwner(this)); // which has it, unless a page opened under the resting mouse
}

void N5wButton::OnLeftDoubleClick(float, float) {
    // Without Pressed, the release that follows returns early in OnLeftButtonUp and can't answer a
    // question that the first click has just put.
    if (IsAsking())
        state &= ~DWORD(Pressed);
}

void N5wButton::OnLeftButtonUp(float, float) {
    if (!IsPressed() || IsDisabled())
        return;
    ChangeState(state & ~DWORD(Pressed));
    if (IsMeant(true))
        Send(command);
}

int N5wButton::OnKeyUp(int scanCode, int) {
    if (IsAsking() && scanCode == question.key) {
        // Goes the way of the mouse, so IsMeant sees a click and takes it as the answer. Enter
        // passes false below: it can put the question but never answer it.
        Click();
        return 1;
    }
    if (!N5wIsEnterKey(scanCode))
        return 0;
    PlayStateSounds(0, Pressed);
    if (IsMeant(false))
        SendToRoot(command);
    return 1;
}

// ---- N5wButtonWithText

N5wButtonWithText::N5wButtonWithText(int identifier, const char* name, const N5wRectangle& place,
                                     const N5wRectangle& textureRectangle, std::intptr_t command,
                                     N5wWindow* target, const N5wStateTextures& stateTextures, N5fFont* font,
                                     const N5wStateColours& textColours, const N5wPoint& textOffset)
    : N5wButton(identifier, name, place, textureRectangle, command, target, stateTextures)
    , font(font)
    , textColours(textColours)
    , textOffset(textOffset)
    , text(name) {}

// A line that is wider than the button has smaller letters.
void N5wButtonWithText::DrawNarrowed(std::string_view line, float x, float y, DWORD colour) const {
    constexpr float share = 0.96f; // of the button's width
    const float lineHeight = font->GetHeight(), width = GetRectangle().Width() * 0.01f;
    const float size = lineHeight * share * width / font->GetTextWidthScaled(line, lineHeight);
    const N5wPoint scale = N5wGetTextScale();
    font->DrawTextScaled(x + scale.x * (width - font->GetTextWidthScaled(line, size)) / 2,
                         y + scale.y * (lineHeight - size) / 2, size, colour, line);
}

void N5wButtonWithText::OnDraw() {
    N5wButton::OnDraw();
    if (!font)
        return;
    const float lineHeight = font->GetHeight();
    const N5wPoint place = N5wToTextPlace(GetScreenPosition()), scale = N5wGetTextScale();
    const auto lineCount = 1 + std::count(text.begin(), text.end(), '\n');
    const float block = lineHeight * static_cast<float>(lineCount);
    // The state bits together are the index; a combination beyond the table takes the colour of
    // state 0.
    const DWORD colour = textColours[state < textColours.size() ? state : 0];

    DevApplyStagePreset(0);
    // Centres the whole block: a height of 10 is 0.10 of the screen, so three lines of 0.02 start
    // 0.02 below the top, before scaling.
    float y = place.y + scale.y * (GetRectangle().Height() * 0.01f - block) / 2;
    for (std::string_view rest = text;;) {
        const std::string_view line = rest.substr(0, rest.find('\n'));
        const float width = GetRectangle().Width() * 0.01f,
                    room = width - font->GetTextWidthScaled(line, lineHeight);
        // A line that would start above the screen is not drawn, but y still moves on for the next
        // one.
        if (y >= 0 && room >= 0)
            font->DrawText(place.x + scale.x * room / 2 + textOffset.x, y + textOffset.y, colour, line);
        else if (y >= 0)
            DrawNarrowed(line, place.x + textOffset.x, y + textOffset.y, colour);
        // Only the last line is as long as the rest. A text that ends in a newline has one more,
        // empty line, which lineCount includes too.
        if (line.size() == rest.size())
            break;
        rest.remove_prefix(line.size() + 1);
        y += scale.y * lineHeight;
    }
}

// ---- N5wRadioButton

void N5wRadioButton::Select() {
    // The others lose their bit directly, without ChangeState or a command; only the chosen button
    // reports.
    if (N5wWindow* parent = GetParent())
        for (N5wWindow* child = parent->GetFirstChild(); child; child = child->GetNext())
            if (auto* other = dynamic_cast<N5wRadioButton*>(child); other && other != this)
                other->state &= ~DWORD(Pressed);
    ChangeState(state | Pressed);
    Send(command);
}

void N5wRadioButton::OnLeftButtonDown(float, float) {
    if (!IsDisabled())
        Select();
}

int N5wRadioButton::OnKeyUp(int scanCode, int) {
    if (!N5wIsEnterKey(scanCode))
        return 0;
    const WeakReference<N5wRadioButton> self = this;
    SendToRoot(command);
    if (self)
        Select();
    return 1;
}

// ---- N5wButtonFC

N5wButtonFC::N5wButtonFC(int identifier, const char* name, const N5wRectangle& place,
                         const N5wRectangle& textureRectangle, std::intptr_t pressCommand,
                         std::intptr_t releaseCommand, N5wWindow* target,
                         const N5wStateTextures& stateTextures)
    : N5wControl(identifier, name, place, textureRectangle, pressCommand, target, stateTextures)
    , releaseCommand(releaseCommand) {}

void N5wButtonFC::Press() {
    ChangeState(state | Focused | Pressed);
    Send(command);
}

void N5wButtonFC::Release() {
    // Leaving and letting go both end here; the test keeps one press from sending releaseCommand
    // twice.
    if (!IsPressed())
        return;
    ChangeState(state & ~DWORD(Pressed));
    Send(releaseCommand);
}

void N5wButtonFC::OnDraw() {
    if (!IsHeld()) // another system may have taken the mouse
        state &= ~DWORD(Pressed);
    N5wControl::OnDraw();
}

// Whoever hears of the focus may delete the button.
void N5wButtonFC::OnMouseEnter(float x, float y) {
    const WeakReference<N5wButtonFC> self = this;
    N5wControl::OnMouseEnter(x, y);
    // Release leaves the capture alone, so a button that is still held is pressed again on return.
    if (self && IsHeld())
        Press();
}

void N5wButtonFC::OnMouseLeave(float x, float y) {
    N5wControl::OnMouseLeave(x, y);
    Release();
}

void N5wButtonFC::OnLeftButtonDown(float, float) {
    if (IsDisabled())
        return;
    const WeakReference<N5wButtonFC> self = this;
    // The capture is taken before the focus moves. Whoever hears of the focus may delete the
    // button or take the capture, so both are tested before Press.
    N5wSetCapture(this);
    N5wSetFocus(FindKeyOwner(this));
    if (self && IsHeld())
        Press();
}

void N5wButtonFC::OnLeftButtonUp(float, float) {
    if (IsHeld())
        N5wReleaseCapture();
    Release();
}

// ---- N5wTextButton

N5wTextButton::N5wTextButton(int identifier, const char* name, const N5wRectangle& place,
                             std::intptr_t command, N5wWindow* target, N5fFont* font, DWORD textColour,
                             DWORD focusedTextColour, N5wAlign alignment, const N5wStateColours& colours)
    : N5wButton(identifier, name, place, command, target, colours)
    , font(font)
    , textColour(textColour)
    , focusedTextColour(focusedTextColour)
    , alignment(alignment) {}

void N5wTextButton::OnDraw() {
    constexpr float margin = 0.01f, pressedShift = 0.003f;
    N5wButton::OnDraw();
    const N5wPoint corner = GetScreenPosition();
    const float size = textSize > 0 ? textSize : GetRectangle().Height() * 0.01f - 2 * margin;
    const float room = GetRectangle().Width() * 0.01f - font->GetTextWidthScaled(GetName(), size);
    // With a width of 20 and a name 0.12 wide, room is 0.08: the indent is 0 at the start, 0.04 in
    // the centre and 0.08 at the end.
    const float indent = alignment == N5wAlign::Start ? 0 : alignment == N5wAlign::Centre ? room / 2 : room;
    const float shift = IsPressed() ? pressedShift : 0;

    DevApplyStagePreset(0);
    font->DrawTextScaled(corner.x * 0.01f + indent + shift, corner.y * 0.01f + margin + shift, size,
                         state & Focused ? focusedTextColour : textColour, GetName());
}
