#include "engine/gui/system.h"

#include <utility>

namespace {

N5wWindow* FindWindow(N5wWindow* window, const N5wPoint& origin, const N5wPoint& cursor) {
    const N5wRectangle& place = window->GetRectangle();
    const float left = origin.x + place.left, top = origin.y + place.top;
    // All four edges belong to a window.
    const bool inside = cursor.x >= left && cursor.x <= origin.x + place.right && cursor.y >= top &&
                        cursor.y <= origin.y + place.bottom;
    if (!window->IsVisible() || !inside)
        return nullptr;
    if (N5wWindow* popup = window->GetPopup())
        return FindWindow(popup, {0, 0}, cursor);
    for (N5wWindow* child = window->GetLastChild(); child; child = child->GetPrevious())
        if (N5wWindow* found = FindWindow(child, {left, top}, cursor))
            return found;
    return window;
}

} // namespace

N5wSystem::N5wSystem(float left, float right, float top, float bottom)
    : N5wWindow(0, "_SYSTEM_", left, right, top, bottom)
    , hover(this)
    , cursor{(right - left) / 2, (bottom - top) / 2} {}

// Windows that are deleted with the system must not find it any more: half of it is gone by then.
N5wSystem::~N5wSystem() { ForgetReferences(); }

N5wPoint N5wSystem::SetCursorPosition(float x, float y) { return std::exchange(cursor, {x, y}); }

N5wWindow* N5wSystem::SetFocusWindow(N5wWindow* window) { return std::exchange(focus, window).Get(); }

N5wWindow* N5wSystem::HitTest(N5wWindow* window, float originX, float originY) {
    const N5wSystem* active = N5wGetActiveSystem();
    if (!active)
        return nullptr;
    const N5wPoint position = active->cursor;
    const WeakReference<N5wWindow> found = FindWindow(window, {originX, originY}, position);
    if (!found || found == hover)
        return found.Get();
    const WeakReference<N5wWindow> self = this;
    N5wSendMessage(hover.Get(), N5wMouseLeave, position);
    if (self)
        hover = found;
    N5wSendMessage(found.Get(), N5wMouseEnter, position);
    return found.Get();
}
