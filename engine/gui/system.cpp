/*
 * Turns input events into messages for windows. OnInputEvent moves the cursor or picks a message;
 * mouse events go to the window that FindMouseWindow gives, wheel and keys climb from a window
 * through its parents until one answers. HitTest also keeps track of the window under the mouse
 * and sends the leave and enter messages on the way. A handler may delete windows or even the
 * system, so whatever is needed after a message is held by a WeakReference and tested again.
 * Cursor positions come from the active system, which needn't be the one that handles the event.
 */
#include "engine/gui/system.h"

#include <algorithm>
#include <cmath>
#include <utility>

// The root counts as the window under the mouse at first, so the first move onto a child tells the
// root that the mouse left.
N5wSystem::N5wSystem(N5wCursor* cursor, const N5wRectangle& place)
    : N5wWindow(0, "_SYSTEM_", place)
    , hover(this)
    , cursor(cursor)
    , cursorPosition{place.Width() / 2, place.Height() / 2}
    , cursorRectangle(place) {}

// Windows that are deleted with the system must not find it any more: half of it is gone by then.
N5wSystem::~N5wSystem() { ForgetReferences(); }

void N5wSystem::Render() {
    BeginRender();
    DrawTree();
    // After the windows, so that it lies above them. It is the active system's cursor.
    N5wDrawCursor();
    EndRender();
}

// ---- The mouse

namespace {

// Places count from the parent's corner: a window from 10 to 30 in a parent at 20 covers 30 to 50.
// A child is found only inside its parent.
N5wWindow* FindWindow(N5wWindow* window, const N5wPoint& origin, const N5wPoint& cursor) {
    const N5wRectangle& place = window->GetRectangle();
    const float left = origin.x + place.left, top = origin.y + place.top;
    // All four edges belong to a window.
    const bool inside = cursor.x >= left && cursor.x <= origin.x + place.right && cursor.y >= top &&
                        cursor.y <= origin.y + place.bottom;
    if (!window->IsVisible() || !inside)
        return nullptr;
    // A popup takes the place of the window's children and of the window itself; its rectangle
    // counts from the screen's corner.
    if (N5wWindow* popup = window->GetPopup())
        return FindWindow(popup, {0, 0}, cursor);
    // From the last child to the first, so that the later one wins where two overlap.
    for (N5wWindow* child = window->GetLastChild(); child; child = child->GetPrevious())
        if (N5wWindow* found = FindWindow(child, {left, top}, cursor))
            return found;
    return window;
}

} // namespace

N5wWindow* N5wSystem::HitTest(N5wWindow* window, float originX, float originY) {
    const N5wSystem* active = N5wGetActiveSystem();
    if (!active)
        return nullptr;
    const N5wPoint position = active->cursorPosition;
    const WeakReference<N5wWindow> found = FindWindow(window, {originX, originY}, position);
    // When nothing is found, the old hover window stays and hears nothing.
    if (!found || found == hover)
        return found.Get();
    const WeakReference<N5wWindow> self = this;
    N5wSendMessage(hover.Get(), N5wMouseLeave, position);
    // Written before the enter message, so that its handler already sees the new window as the one
    // under the mouse.
    if (self)
        hover = found;
    N5wSendMessage(found.Get(), N5wMouseEnter, position);
    return found.Get();
}

void N5wSystem::TakeMouseAway() {
    const WeakReference<N5wWindow> left = hover;
    if (left.Get() == this)
        return;
    // Before the message, so that its handler finds the root here and a second call does nothing.
    hover = this;
    N5wSendMessage(left.Get(), N5wMouseLeave, cursorPosition);
}

N5wWindow* N5wSystem::FindMouseWindow() {
    // Runs even when a captor takes the event, since it sends the leave and enter messages.
    N5wWindow* hit = HitTest(this, 0, 0);
    N5wWindow* captor = N5wGetCapture();
    return captor ? captor : hit;
}

bool N5wSystem::IsDoubleClick(Button button, N5wWindow* window, const N5wPoint& position,
                              DWORD milliseconds) const {
    const LastPress& last = presses[button];
    // The unsigned difference stays right when the millisecond counter wraps: from 0xFFFFFF00 to
    // 0x64 it is 356. A window that was deleted since gives null and matches nothing.
    return milliseconds - last.milliseconds < 500 && std::abs(position.x - last.position.x) < 5 &&
           std::abs(position.y - last.position.y) < 5 && window && last.window.Get() == window;
}

namespace {

struct ButtonMessages {
    N5wMessage down, click, doubleClick, up;
};
// In the order of Button. The input types of a released button index it too.
constexpr ButtonMessages buttonMessages[] = {
    {N5wLeftButtonDown, N5wLeftClick, N5wLeftDoubleClick, N5wLeftButtonUp},
    {N5wRightButtonDown, N5wRightClick, N5wRightDoubleClick, N5wRightButtonUp},
    {N5wMiddleButtonDown, N5wMiddleClick, N5wMiddleDoubleClick, N5wMiddleButtonUp}};

} // namespace

void N5wSystem::Press(Button button, DWORD milliseconds) {
    const ButtonMessages& messages = buttonMessages[button];
    const WeakReference<N5wSystem> self = this;
    const WeakReference<N5wWindow> window = FindMouseWindow();
    const N5wPoint position = N5wGetCursorPos();
    N5wSendMessage(window.Get(), messages.down, position);
    if (self && window) {
        // Compared before this press replaces the last one. As a double click is stored like any
        // press, a quick third press is a double click again.
        const bool second = IsDoubleClick(button, window.Get(), position, milliseconds);
        N5wSendMessage(window.Get(), second ? messages.doubleClick : messages.click, position);
    }
    if (self) // a window that is gone is never pressed twice, nor is the one pressed before it
        presses[button] = {position, milliseconds, window};
}

// ---- Messages that go up from a window through its parents until one answers

namespace {

int SendUpwards(const WeakReference<N5wWindow>& first, int message, int parameter) {
    for (WeakReference<N5wWindow> window = first, parent; window; window = parent) {
        // Fetched before the message, because the handler may delete the window and the way up
        // with it.
        parent = window->GetParent();
        if (const int answer = N5wSendMessage(window.Get(), message, 0, parameter))
            return answer;
    }
    return 0;
}

void SendKey(N5wSystem* system, int message, int scanCode) {
    const WeakReference<N5wWindow> root = system, focus = N5wGetFocus();
    if (!N5wWindow::HasNoPopup(focus ? focus.Get() : system))
        return;
    if (message == N5wKeyUp)
        N5wSendMessage(focus.Get(), N5wKeyUpFocused, 0, scanCode);
    // Without a focus the first climb gives 0 at once, and the root gets the key.
    if (SendUpwards(focus, message, scanCode) == 0)
        SendUpwards(root, message, scanCode);
}

} // namespace

int N5wSystem::OnInputEvent(std::uint32_t type, std::int32_t index, float value, void* context) {
    N5wSystem* system = static_cast<N5wSystem*>(context);
    const auto sendToMouseWindow = [&](int message) {
        N5wSendMessage(system->FindMouseWindow(), message, N5wGetCursorPos());
    };
    constexpr std::uint32_t buttons = std::size(buttonMessages);
    // Types are unsigned, so one below MousePressed wraps to a huge number and fails the second
    // test. The index is the time in milliseconds for a press and the scan code for a key.
    if (type < buttons)
        sendToMouseWindow(buttonMessages[type].up);
    else if (type - MousePressed < buttons)
        system->Press(static_cast<Button>(type - MousePressed), static_cast<DWORD>(index));
    else if (type == MouseX || type == MouseY) {
        // Each event moves one axis, so a slanting movement takes two events and sends two move
        // messages.
        system->MoveCursor(type == MouseX ? value : 0, type == MouseY ? value : 0);
        sendToMouseWindow(N5wMouseMove);
    } else if (type == MouseWheel)
        return SendUpwards(system->FindMouseWindow(), N5wMouseWheel, static_cast<int>(value));
    else if (type == KeyDown || type == KeyUp)
        SendKey(system, type == KeyDown ? N5wKeyDown : N5wKeyUp, index);
    return 0;
}

// ---- The cursor and the focus

N5wCursor* N5wSystem::SetCursor(N5wCursor* newCursor) { return std::exchange(cursor, newCursor).Get(); }

// Takes the position as it is; the limits apply at the next MoveCursor.
N5wPoint N5wSystem::SetCursorPosition(float x, float y) { return std::exchange(cursorPosition, {x, y}); }

N5wPoint N5wSystem::MoveCursor(float x, float y) {
    N5wSystem* active = N5wGetActiveSystem();
    if (!active)
        return {0, 0};
    const N5wRectangle& area = active->cursorRectangle;
    // This window is made as large as the cursor's area, so that the hit test finds the root
    // wherever the cursor can go.
    SetRectangle(area);
    const N5wPoint position = active->cursorPosition;
    active->cursorPosition = {std::max(area.left, std::min(position.x + x, area.right)),
                              std::max(area.top, std::min(position.y + y, area.bottom))};
    return active->cursorPosition;
}

N5wWindow* N5wSystem::SetFocusWindow(N5wWindow* window) { return std::exchange(focus, window).Get(); }

N5wPoint N5wGetCursorPos() {
    const N5wSystem* active = N5wGetActiveSystem();
    return active ? active->GetCursorPosition() : N5wPoint{0, 0};
}

N5wRectangle N5wGetCursorRect() {
    const N5wSystem* active = N5wGetActiveSystem();
    return active ? active->GetCursorRectangle() : N5wRectangle{0, 0, 0, 0};
}

void N5wDrawCursor() {
    if (const N5wSystem* active = N5wGetActiveSystem())
        if (N5wCursor* cursor = active->GetCursor()) {
            const N5wPoint position = active->GetCursorPosition();
            cursor->Draw(position.x, position.y);
        }
}
