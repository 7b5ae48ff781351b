/*
 * Turns a message number and its untyped parameter into a call of the matching window method.
 * Messages with a mouse position are looked up first and share one way of calling; the rest go
 * through a switch that unpacks the parameter as each needs it. The call is made at once, with no
 * queue, so the handler has finished when N5wSendMessage returns.
 */
#include "engine/gui/window.h"

namespace {

using MouseOperation = void (N5wWindow::*)(float x, float y);

// Null means that the message carries no position and its parameter must not be read as a pointer.
// A new message with a position has to be added here, or it falls through to the switch.
MouseOperation FindMouseOperation(int message) {
    switch (message) {
    case N5wMouseMove:
        return &N5wWindow::OnMouseMove;
    case N5wMouseEnter:
        return &N5wWindow::OnMouseEnter;
    case N5wMouseLeave:
        return &N5wWindow::OnMouseLeave;
    case N5wLeftClick:
        return &N5wWindow::OnLeftClick;
    case N5wLeftButtonDown:
        return &N5wWindow::OnLeftButtonDown;
    case N5wLeftButtonUp:
        return &N5wWindow::OnLeftButtonUp;
    case N5wRightClick:
        return &N5wWindow::OnRightClick;
    case N5wRightButtonDown:
        return &N5wWindow::OnRightButtonDown;
    case N5wRightButtonUp:
        return &N5wWindow::OnRightButtonUp;
    case N5wMiddleClick:
        return &N5wWindow::OnMiddleClick;
    case N5wMiddleButtonDown:
        return &N5wWindow::OnMiddleButtonDown;
    case N5wMiddleButtonUp:
        return &N5wWindow::OnMiddleButtonUp;
    case N5wLeftDoubleClick:
        return &N5wWindow::OnLeftDoubleClick;
    case N5wRightDoubleClick:
        return &N5wWindow::OnRightDoubleClick;
    case N5wMiddleDoubleClick:
        return &N5wWindow::OnMiddleDoubleClick;
    default:
        return nullptr;
    }
}

} // namespace

int N5wSendMessage(N5wWindow* window, int message, int extra, std::intptr_t parameter) {
    // Callers may pass no window; the answer is then 0, the same as for messages without a result.
    if (!window)
        return 0;
    if (const MouseOperation operation = FindMouseOperation(message)) {
        // For these messages the parameter is the address of a point, which must be valid until
        // the handler returns.
        const auto* position = reinterpret_cast<const N5wPoint*>(parameter);
        (window->*operation)(position->x, position->y);
        return 0;
    }
    // Enough for wheel, key and activation messages. Commands and message 80 pass on the parameter
    // itself, because this cast can lose its upper half on a 64-bit platform.
    const int number = static_cast<int>(parameter);
    // Only the wheel, key and activation handlers give an answer to the sender. The other cases,
    // and numbers that are not listed, end in the 0 below.
    switch (message) {
    case N5wMouseWheel:
        return window->OnMouseWheel(number);
    case N5wKeyUp:
        return window->OnKeyUp(number, extra);
    case N5wKeyUpFocused:
        return window->OnKeyUpFocused(number, extra);
    case N5wKeyDown:
        return window->OnKeyDown(number, extra);
    case N5wActivate:
        return window->OnActivate(number);
    case N5wDraw:
        window->OnDraw();
        break;
    case N5wShow:
        window->OnShow();
        break;
    case N5wHide:
        window->OnHide();
        break;
    case N5wFocusGained:
        window->OnFocusGained();
        break;
    case N5wFocusLost:
        window->OnFocusLost();
        break;
    case 64:
        window->OnMessage64();
        break;
    case 65:
        window->OnMessage65();
        break;
    case 80:
        window->OnMessage80(parameter);
        break;
    case N5wCommand:
        window->OnCommand(parameter);
        break;
    case 256:
        window->OnMessage256();
        break;
    case 257:
        window->OnMessage257();
        break;
    }
    return 0;
}

int N5wSendMessage(N5wWindow* window, int message, const N5wPoint& position) {
    // Passing the address of a temporary is fine, since the call is over before the temporary is
    // gone.
    return N5wSendMessage(window, message, 0, reinterpret_cast<std::intptr_t>(&position));
}
