#pragma once

#include "engine/gui/button.h"

#include <string>

// What is seen of a GUI. Null when nothing that is shown passes the test.
template <class Control, class Test>
Control* FindControl(N5wWindow* window, const Test& test) {
    if (!window->IsVisible())
        return nullptr;
    if (auto* control = dynamic_cast<Control*>(window); control && test(*control))
        return control;
    for (N5wWindow* child = window->GetFirstChild(); child; child = child->GetNext())
        if (Control* found = FindControl<Control>(child, test))
            return found;
    return nullptr;
}

inline N5wButtonWithText* FindButton(N5wWindow* window, const std::string& caption) {
    return FindControl<N5wButtonWithText>(
        window, [&](N5wButtonWithText& button) { return button.GetText() == caption; });
}
