#pragma once

#include "windows/menu_builder.h"

#include <functional>

class ActionBindings;

// Everything that a key or the joystick can do, in groups. Each action has a cell for its key or mouse button
// and one for its joystick input. A click on a cell chooses what the next input is bound to.
class KeysListBox final : public N5wTextureText {
public:
    // Hears of the action whose cell was clicked.
    using ClickHandler = std::function<void(int action, bool isForJoystick)>;
    KeysListBox(MenuBuilder& build, const N5wListBoxLook& look, ActionBindings& bindings,
                ClickHandler onClick);

    void Fill(); // from the present bindings

    // To the action whose cell was clicked last, if that was one of this column. False when it wasn't, or
    // when the action can't have the input.
    bool BindKey(int scanCode);
    bool BindMouseEvent(int event, int negative);
    bool BindJoystickEvent(int event, int negative, int type);
    void ForgetClicks();
    const std::string& GetLosers() const { return losers; } // the actions that had the last new input

    void OnDraw() override;
    void OnCommand(std::intptr_t command) override;
    int OnMouseWheel(int delta) override;

    N5wVerticalScrollBar* const scrollBar;

private:
    struct Row {
        int action; // none in the row of a group's title
        N5wTextureText* background = nullptr;
        N5wText* title = nullptr;
        N5wButtonWithText *key = nullptr, *joystick = nullptr;
    };
    struct Columns;

    void AddRows(MenuBuilder& build);
    void AddTitle(Row& row, const Columns& columns, const std::string& text, DWORD colour);
    void AddAction(Row& row, const Columns& columns, MenuSounds& sounds);
    int GetVisibleCount() const;
    void PlaceRow(const Row& row, int line); // the line in the list, perhaps outside of it

    std::string DescribeKey(int action) const;
    std::string DescribeJoystick(int action) const;
    std::string AddModifiers(int action, const std::string& input) const;
    bool Refill(bool changed, int owner);

    ActionBindings& bindings;
    const ClickHandler onClick;
    std::vector<Row> rows;
    float rowHeight, rowSpace;
    int keyAction = -1, joystickAction = -1; // one of them was clicked last
    std::string losers;                      // their titles
};
