#pragma once

#include "engine/gui/control.h"
#include "engine/gui/text_window.h"

#include <functional>

// Buttons. Commands that are used by the Enter key go to the root, whatever the target is, and are sent even
// by a disabled button that has the focus.

// Sends its command when it is released, unless the mouse has left it before.
class N5wButton : public N5wControl {
public:
    N5wButton(int identifier, const char* name, const N5wRectangle& place,
              const N5wRectangle& textureRectangle, std::intptr_t command, N5wWindow* target,
              const N5wStateTextures& stateTextures)
        : N5wControl(identifier, name, place, textureRectangle, command, target, stateTextures) {}

    // Before something is lost the button asks. The answer is one more click, or a key of the question's own:
    // neither Enter nor the second half of a double click. Whatever else is lit or chosen takes it back.
    struct {
        N5wText* place = nullptr;
        std::function<std::string()> find; // gives an empty text when nothing is lost
        int key = 0;                       // scan code; 0: a click only
    } question;
    bool IsAsking() const { return !asked.empty(); }

    void Click(); // for whoever has another way to say the same as the button

    void OnFocusLost() override;
    void OnMouseLeave(float x, float y) override;
    void OnLeftButtonDown(float x, float y) override;
    void OnLeftDoubleClick(float x, float y) override;
    void OnLeftButtonUp(float x, float y) override;
    int OnKeyUp(int scanCode, int extra) override;

protected:
    using N5wControl::N5wControl;

private:
    bool IsMeant(bool isClick);

    std::string asked;
};

// With a text in the middle, its name at first.
class N5wButtonWithText : public N5wButton {
public:
    N5wButtonWithText(int identifier, const char* name, const N5wRectangle& place,
                      const N5wRectangle& textureRectangle, std::intptr_t command, N5wWindow* target,
                      const N5wStateTextures& stateTextures, N5fFont* font,
                      const N5wStateColours& textColours, const N5wPoint& textOffset = {0, 0});

    void SetText(std::string_view newText) { text = newText; }
    const std::string& GetText() const { return text; }
    void SetColor(unsigned stateValue, DWORD colour) { textColours[stateValue] = colour; }
    void OnDraw() override;

    N5fFont* font; // belongs to who made it; null: no text
    N5wStateColours textColours;
    N5wPoint textOffset; // in parts of the screen

private:
    void DrawNarrowed(std::string_view line, float x, float y, DWORD colour) const;

    std::string text;
};

// One of the radio buttons of the same parent is selected: its state is Pressed. It sends its command when it
// is pressed, and by the Enter key twice: to the root first.
class N5wRadioButton : public N5wButtonWithText {
public:
    using N5wButtonWithText::N5wButtonWithText;

    void Select(); // sends the command

    int CanFocus() override { return 0; } // the arrow keys pass it by
    void OnMouseLeave(float x, float y) override { N5wControl::OnMouseLeave(x, y); }
    void OnLeftButtonDown(float x, float y) override;
    void OnLeftButtonUp(float, float) override {}
    int OnKeyUp(int scanCode, int extra) override;
};

// Sends one command when it is pressed and another when it is released, wherever the mouse is then. While it
// is held, the mouse that leaves it releases it, and presses it again when it comes back.
class N5wButtonFC : public N5wControl {
public:
    N5wButtonFC(int identifier, const char* name, const N5wRectangle& place,
                const N5wRectangle& textureRectangle, std::intptr_t pressCommand,
                std::intptr_t releaseCommand, N5wWindow* target, const N5wStateTextures& stateTextures);

    std::intptr_t releaseCommand;

    bool IsHeld() const { return N5wGetCapture() == this; }

    void OnDraw() override;
    int CanFocus() override { return 0; }
    void OnMouseEnter(float x, float y) override;
    void OnMouseLeave(float x, float y) override;
    void OnLeftButtonDown(float x, float y) override;
    void OnLeftButtonUp(float x, float y) override;

private:
    void Press();
    void Release();
};

// Its name on a plain colour.
class N5wTextButton : public N5wButton {
public:
    N5wTextButton(int identifier, const char* name, const N5wRectangle& place, std::intptr_t command,
                  N5wWindow* target, N5fFont* font, DWORD textColour, DWORD focusedTextColour,
                  N5wAlign alignment, const N5wStateColours& colours);

    int CanFocus() override { return 0; }
    void OnDraw() override;

    N5fFont* font; // belongs to who made it
    DWORD textColour, focusedTextColour;
    N5wAlign alignment;
    float textSize = 0; // in parts of the screen; 0: as high as the button lets it
};
