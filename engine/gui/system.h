#pragma once

#include "engine/core/input_events.h"
#include "engine/gui/cursor.h"
#include "engine/gui/window.h"

#include <array>

// The root window of one GUI. It moves the mouse cursor and turns what the input system reports into what
// happens to its windows. A system is made, filled with windows, made the active one while it takes the
// input, and drawn once a frame.
class N5wSystem : public N5wWindow {
public:
    N5wSystem(N5wCursor* cursor, const N5wRectangle& place);
    ~N5wSystem() override;

    // Draws all windows and the cursor.
    void Render();
    virtual void BeginRender() {}
    virtual void EndRender() {}

    int OnKeyUp(int /*scanCode*/, int /*extra*/) override { return 1; } // keys that nobody wanted end here

    // ---- Input

    // The event handler for N5InputSystem; its context is an N5wSystem. Gives 0, or what a window answered to
    // the wheel.
    static int OnInputEvent(std::uint32_t type, std::int32_t index, float value, void* system);
    virtual bool TakesKeys() const { return true; } // or they are always somebody else's
    N5wWindow* FindKeyOwner(N5wWindow* touched) override { return TakesKeys() ? touched : this; }
    // What the owner hands to the input system: the one above, or a handler that comes before it.
    InputEventCallback inputCallback = OnInputEvent;

    // The deepest visible window under the active system's cursor, or null. When it is another one than
    // before, the old one and the new one are told that the mouse left and entered.
    N5wWindow* HitTest(N5wWindow* window, float originX, float originY);
    N5wWindow* GetHoverWindow() const { return hover.Get(); }
    void TakeMouseAway(); // it moves something else: no window lies under it until it moves here again

    enum Button { LeftButton, RightButton, MiddleButton };
    // Whether a press follows the last one of this button soon, near and on the same window.
    bool IsDoubleClick(Button button, N5wWindow* window, const N5wPoint& position, DWORD milliseconds) const;

    // ---- The cursor. Its object belongs to who made it.

    N5wCursor* GetCursor() const { return cursor.Get(); }
    N5wCursor* SetCursor(N5wCursor* newCursor); // gives the one before
    N5wPoint GetCursorPosition() const { return cursorPosition; }
    N5wPoint SetCursorPosition(float x, float y);                              // gives the one before
    const N5wRectangle& GetCursorRectangle() const { return cursorRectangle; } // where it stays
    N5wPoint MoveCursor(float x, float y);                                     // the active system's

    // ---- The focus. N5wSetFocus tells the windows, this doesn't.

    N5wWindow* GetFocusWindow() const { return focus.Get(); }
    N5wWindow* SetFocusWindow(N5wWindow* window); // gives the one before

private:
    struct LastPress {
        N5wPoint position = {};
        DWORD milliseconds = 0;
        WeakReference<N5wWindow> window;
    };

    N5wWindow* FindMouseWindow();
    void Press(Button button, DWORD milliseconds);

    WeakReference<N5wWindow> hover, focus;
    WeakReference<N5wCursor> cursor;
    N5wPoint cursorPosition;
    N5wRectangle cursorRectangle;
    std::array<LastPress, 3> presses;
};

// The system of drawn windows.
class N5wgSystem : public N5wSystem {
public:
    using N5wSystem::N5wSystem;
    void BeginRender() override;
    void EndRender() override;
};

// ---- The active system's cursor. Without an active system they do nothing and give zeros.

N5wPoint N5wGetCursorPos();
N5wRectangle N5wGetCursorRect();
void N5wDrawCursor();
