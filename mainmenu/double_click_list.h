#pragma once

#include "engine/gui/list_box.h"

#include <utility>

// A list box that also sends a command for a double click on a row: not when the second press fell on another
// row than the first.
class DoubleClickListBox : public N5wListBox {
public:
    DoubleClickListBox(int identifier, const char* name, const N5wRectangle& place, std::intptr_t command,
                       N5wWindow* target, const N5wListBoxLook& look, std::intptr_t doubleClickCommand)
        : N5wListBox(identifier, name, place, command, target, look)
        , doubleClickCommand(doubleClickCommand) {}

    void OnLeftButtonDown(float x, float y) override {
        const WeakReference<DoubleClickListBox> self = this;
        const int before = GetSelection();
        N5wListBox::OnLeftButtonDown(x, y);
        if (self) // whoever heard of it may have deleted it
            selectionChanged = GetSelection() != before;
    }
    void OnLeftDoubleClick(float, float) override {
        if (!std::exchange(selectionChanged, false))
            N5wSendCommand(*this, target, doubleClickCommand);
    }

private:
    const std::intptr_t doubleClickCommand;
    bool selectionChanged = false;
};
