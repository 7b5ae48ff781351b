/*
 * Finds controls on the shown page by type, caption, command or place, so that a test names what
 * stands there instead of keeping pointers. Derived classes supply the root window through
 * GetScreen, which is asked anew for each search.
 */
#pragma once

#include "engine/gui/list_box.h"
#include "tests/mainmenu/find_control.h"
#include "windows/menu_kit.h"

// What somebody sees who looks at the menu. Null when it isn't shown.
class MenuView {
public:
    virtual ~MenuView() = default;

    template <class Control, class Test>
    Control* Find(Test test) {
        // The :: is needed: inside the class the member FindControl(int) hides the free template.
        return ::FindControl<Control>(GetScreen(), test);
    }
    template <class Control>
    Control* Find() {
        return Find<Control>([](Control&) { return true; });
    }
    N5wButtonWithText* FindButton(const std::string& caption) { return ::FindButton(GetScreen(), caption); }
    N5wControl* FindControl(int command) {
        return Find<N5wControl>([&](N5wControl& control) { return control.command == command; });
    }
    N5wText* FindText(const std::string& text) {
        return Find<N5wText>([&](N5wText& line) { return line.GetText() == text; });
    }
    // What stands right of a text, in the same row.
    template <class Control>
    Control* FindBeside(const std::string& label) {
        N5wText* text = FindText(label);
        return !text ? nullptr : Find<Control>([&](Control& control) {
            const N5wPoint from = text->GetScreenPosition(), at = control.GetScreenPosition();
            // The control's middle, measured from the top of the text. With a text at y 20 and 4
            // high, a control at y 19 and 5 high gives 19 + 2.5 - 20 = 1.5, which is in the row.
            const float middle = at.y + control.GetRectangle().Height() / 2 - from.y;
            // The text would pass its own test, as its middle lies within its height, so it is
            // ruled out by address.
            return &control != static_cast<N5wWindow*>(text) && at.x >= from.x && middle > 0 &&
                   middle < text->GetRectangle().Height();
        });
    }
    bool Sees(const std::string& caption) { return FindButton(caption) != nullptr; }
    bool Reads(const std::string& text) { return FindText(text) != nullptr; }

    // On the screen. The list shows its first rows.
    static N5wPoint GetRowPlace(const N5wListBox& list, int row) {
        N5fFont font;
        LoadMenuFont(font, "MainMenu");
        const float height = font.GetHeight() * 100;
        const N5wPoint corner = list.GetScreenPosition();
        // With a font height of 3, row 2 lies 1.5 + 4.6 * 2 + 1.5 = 12.2 below the corner, in the
        // middle of its line.
        return {corner.x + list.GetRectangle().Width() * 0.3f,
                corner.y + 1.5f + (height + 1.6f) * static_cast<float>(row) + height / 2};
    }

protected:
    virtual N5wWindow* GetScreen() = 0;
};
