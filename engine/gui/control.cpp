/*
 * Keeps the look and sounds of clickable controls in step with the mouse and the focus, and sends
 * their commands. The mouse handlers call the base first and then light the control up or put it
 * out; this goes through ChangeState, which plays the sounds of the bits that changed.
 */
#include "engine/gui/control.h"

#include "engine/gui/system.h"

N5wControl::N5wControl(int identifier, const char* name, const N5wRectangle& place,
                       const N5wRectangle& textureRectangle, std::intptr_t command, N5wWindow* target,
                       const N5wStateTextures& stateTextures)
    : N5wTextureWindow(identifier, name, place, textureRectangle, stateTextures)
    , command(command)
    , target(target) {}

N5wControl::N5wControl(int identifier, const char* name, const N5wRectangle& place, std::intptr_t command,
                       N5wWindow* target, const N5wStateColours& colours)
    : N5wTextureWindow(identifier, name, place, colours)
    , command(command)
    , target(target) {}

void N5wControl::OnMouseEnter(float x, float y) {
    N5wgWindow::OnMouseEnter(x, y);
    LightUp();
}

void N5wControl::OnMouseMove(float x, float y) {
    N5wgWindow::OnMouseMove(x, y);
    if (N5wGetCapture() != this) // which hears of the mouse wherever that is
        LightUp();               // the keys may have taken it away
}

void N5wControl::OnMouseLeave(float x, float y) {
    N5wgWindow::OnMouseLeave(x, y);
    // The control that has the keys stays lit without the mouse.
    if (N5wGetFocus() != this)
        OnFocusLost();
}

void N5wControl::OnHide() {
    N5wgWindow::OnHide();
    if (N5wGetFocus() == this && GetParent())
        N5wSetFocus(GetParent()); // nobody presses what he doesn't see
}

void N5wControl::LightUp() {
    if (state & (Disabled | Focused))
        return;
    // The change of focus may bring the end of this control; then nothing of it may be touched.
    const WeakReference<N5wControl> self = this;
    N5wSetFocus(FindKeyOwner(this));
    if (self)
        OnFocusGained(); // it looks so, whoever has the keys
}

void N5wControl::ChangeState(DWORD newState) {
    const DWORD oldState = state;
    // Setting the same state again is silent, so OnFocusGained may follow a focus change that
    // already lit the control.
    state = newState;
    PlayStateSounds(oldState, newState);
}

void N5wControl::Send(std::intptr_t value) { N5wSendCommand(*this, target, value); }
void N5wControl::SendToRoot(std::intptr_t value) { N5wSendCommand(*this, nullptr, value); }

void N5wSendCommand(N5wWindow& control, const WeakReference<N5wWindow>& target, std::intptr_t command) {
    // A lost target gets nothing, while one that was never set stands for the root.
    if (!target.IsLost()) // the number means something else to the root
        N5wSendMessage(target ? target.Get() : control.GetRoot(), N5wCommand, 0, command);
}

bool N5wIsEnterKey(int scanCode) { return scanCode == 28 || scanCode == 156; }
