#pragma once

#include "engine/gui/window.h"

// The root window of one GUI. It knows where the mouse cursor is, which window lies under it and which one
// has the focus.
class N5wSystem : public N5wWindow {
public:
    N5wSystem(float left, float right, float top, float bottom);
    ~N5wSystem() override;

    N5wPoint GetCursorPosition() const { return cursor; }
    N5wPoint SetCursorPosition(float x, float y); // gives the one before

    // The deepest visible window under the active system's cursor, or null. When it is another one than
    // before, the old one and the new one are told that the mouse left and entered.
    N5wWindow* HitTest(N5wWindow* window, float originX, float originY);

    // Without telling anybody. N5wSetFocus tells them.
    N5wWindow* GetFocusWindow() const { return focus.Get(); }
    N5wWindow* SetFocusWindow(N5wWindow* window); // gives the one before

    N5wWindow* GetHoverWindow() const { return hover.Get(); }

private:
    WeakReference<N5wWindow> hover, focus;
    N5wPoint cursor;
};
