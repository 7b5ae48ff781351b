#pragma once

#include "engine/gui/font.h"
#include "engine/gui/texture_window.h"

#include <bitset>

// A line of text to type into. It takes the keys while the mouse is over it and shows the part of the text
// around the caret.
class N5wEditBox : public N5wTextureWindow {
public:
    static constexpr std::size_t LongestText = 126;

    // The text's place is relative to the box.
    N5wEditBox(int identifier, const char* name, const N5wRectangle& place, const N5wRectangle& textPlace,
               N5fFont* font, DWORD textColour, const N5wRectangle& textureRectangle,
               IDirect3DTexture9* texture);

    const std::string& GetText() const { return text; }
    void SetText(std::string_view newText); // with the caret at its end

    void OnDraw() override;
    void OnMouseEnter(float x, float y) override;
    void OnMouseLeave(float x, float y) override;
    void OnMouseMove(float x, float y) override;
    void OnLeftButtonDown(float x, float y) override;
    void OnLeftButtonUp(float x, float y) override;
    int OnKeyDown(int scanCode, int extra) override;
    int OnKeyUp(int scanCode, int extra) override;
    void OnFocusGained() override { state |= Focused; }
    void OnFocusLost() override {
        state &= ~DWORD(Focused);
        heldShifts.reset();
    }

private:
    struct Press {
        int scanCode;
        bool isShifted;
    };
    bool Edit(const Press& press); // false when it means nothing here
    bool Type(const Press& press); // false when that isn't a letter
    static bool IsShift(int scanCode) { return scanCode == 42 || scanCode == 54; }
    void ScrollToCaret();
    std::string_view GetVisibleText() const;
    float GetTextSize() const { return textPlace.Height() * 0.01f; } // a part of the screen
    float GetWidth(std::string_view letters) const;
    float GetWidth(char letter) const { return GetWidth(std::string_view(&letter, 1)); }
    void DrawCaret();

    N5wRectangle textPlace;
    N5fFont* font; // belongs to who made it
    DWORD textColour;
    std::string text;
    std::size_t caret = 0;
    std::size_t firstVisible = 0, visibleCount = 0;
    bool inserting = true; // or overwriting
    // A key works when it is released, after those that were pressed before it. Quick fingers have pressed the
    // next one by then, or let go of Shift: what counts is how they were pressed, and in which order. Who held
    // a key before the box was there, to fly by it, say, types nothing.
    std::bitset<256> heldShifts;
    std::vector<Press> presses; // that haven't worked yet
    EffectHolder caretEffect;
    D3DMATERIAL9 caretMaterial;
    N5wStrip caretQuad;
};
