#pragma once

#include "engine/gui/texture_window.h"

// What the controls that are clicked have in common: they take the focus from the mouse, play their sounds
// when their state changes and report their use as a command.
class N5wControl : public N5wTextureWindow {
public:
    std::intptr_t command;
    WeakReference<N5wWindow> target; // who gets the command; null: the control's root

    bool IsDisabled() const { return (state & Disabled) != 0; }
    bool IsPressed() const { return (state & Pressed) != 0; }

    int CanFocus() override { return !IsDisabled(); }
    void OnMouseEnter(float x, float y) override;
    void OnMouseLeave(float x, float y) override;
    void OnMouseMove(float x, float y) override;
    void OnHide() override;
    void OnFocusGained() override { ChangeState(state | Focused); }
    void OnFocusLost() override { ChangeState(state & ~DWORD(Focused)); }

protected:
    // With a texture or a plain colour for each state.
    N5wControl(int identifier, const char* name, const N5wRectangle& place,
               const N5wRectangle& textureRectangle, std::intptr_t command, N5wWindow* target,
               const N5wStateTextures& stateTextures);
    N5wControl(int identifier, const char* name, const N5wRectangle& place, std::intptr_t command,
               N5wWindow* target, const N5wStateColours& colours);

    void ChangeState(DWORD newState); // with its sounds

    // The control may be gone afterwards.
    void Send(std::intptr_t value);
    void SendToRoot(std::intptr_t value);

    void LightUp(); // for the mouse
};

// Gives a command to the target, or to the control's root when it has none. Any window may be gone
// afterwards.
void N5wSendCommand(N5wWindow& control, const WeakReference<N5wWindow>& target, std::intptr_t command);

bool N5wIsEnterKey(int scanCode); // that of the number pad too
