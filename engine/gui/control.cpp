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
    if (!IsDisabled())
        N5wSetFocus(this);
}

void N5wControl::OnMouseMove(float x, float y) {
    N5wgWindow::OnMouseMove(x, y);
    if (!IsDisabled() && !(state & Focused) && !heir) // the keys took it away
        N5wSetFocus(this);
}

// What the mouse has lit stays so for the keys. Where these go elsewhere, it would only look chosen.
void N5wControl::OnMouseLeave(float x, float y) {
    N5wgWindow::OnMouseLeave(x, y);
    if (const N5wSystem* const system = N5wGetActiveSystem(); heir || (system && !system->TakesKeys()))
        GiveFocusAway();
}

void N5wControl::OnHide() {
    N5wgWindow::OnHide();
    GiveFocusAway(); // nobody presses what he doesn't see
}

void N5wControl::GiveFocusAway() {
    if (N5wWindow* const next = heir ? heir.Get() : GetParent(); next && N5wGetFocus() == this)
        N5wSetFocus(next);
}

void N5wControl::ChangeState(DWORD newState) {
    const DWORD oldState = state;
    state = newState;
    PlayStateSounds(oldState, newState);
}

void N5wControl::Send(std::intptr_t value) { N5wSendCommand(*this, target, value); }
void N5wControl::SendToRoot(std::intptr_t value) { N5wSendCommand(*this, nullptr, value); }

void N5wSendCommand(N5wWindow& control, const WeakReference<N5wWindow>& target, std::intptr_t command) {
    if (!target.IsLost()) // the number means something else to the root
        N5wSendMessage(target ? target.Get() : control.GetRoot(), N5wCommand, 0, command);
}

bool N5wIsEnterKey(int scanCode) { return scanCode == 28 || scanCode == 156; }
