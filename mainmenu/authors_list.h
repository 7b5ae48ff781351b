#pragma once

#include "engine/gui/list_box.h"

// The lines of a text file. They roll by once, then the scroll bar moves them.
class AuthorsListBox final : public N5wTextureText {
public:
    AuthorsListBox(const N5wRectangle& place, const N5wListBoxLook& look, const std::string& file);

    void Restart(); // from the first line
    void OnDraw() override;
    int OnMouseWheel(int delta) override;

    N5wVerticalScrollBar* const scrollBar; // its speed is what the lines roll by, too

private:
    class AuthorText;
    void ReadLines(const std::string& file, N5fFont* font, float width);

    const float lineHeight;
    float contentHeight = 0;
    std::vector<AuthorText*> lines;
    bool scrolling = false;
    float rolledTo = 0; // whatever the scroll bar says until it is through
};
