#pragma once

#include "engine/gui/drawn_window.h"
#include "engine/gui/font.h"

#include <string>
#include <vector>

struct N5wTextLine;

enum class N5wAlign { Start, Centre, End }; // left or top, centre, right or bottom

// A text that breaks its lines by itself. What follows two tabs stands in a second column of the same line:
// "Name\t\tValue".
class N5wText : public N5wgWindow {
public:
    // With the font's height, letters have their own size; else the one set below.
    N5wText(int identifier, const char* name, const N5wRectangle& place, N5fFont* font, DWORD colour,
            N5wAlign horizontal = N5wAlign::Start, N5wAlign vertical = N5wAlign::Start,
            bool fontHeight = false);

    void SetText(std::string_view newText); // 2040 letters at most, the rest is cut off
    const std::string& GetText() const { return text; }
    std::vector<std::string> SplitIntoPages(std::string_view whole) const; // each fits into the window
    void OnDraw() override;

    // Sizes and places are parts of the screen.
    N5fFont* font; // belongs to who made it
    DWORD colour;
    N5wAlign horizontal, vertical;
    bool fontHeight;
    float textSize = 0; // 0: as high as the window lets it, less the margins
    float verticalMargin = 0.01f;
    N5wPoint textOffset = {0, 0};
    float tabColumn = 0.5f; // from the window's left edge

private:
    float GetTextSize() const;
    std::vector<N5wTextLine> BreakLines(std::string_view whole) const;

    std::string text;
};
