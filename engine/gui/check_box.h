#pragma once

#include "engine/gui/control.h"

// A switch. It sends its command when it goes on and the next number when it goes off. While it is on, its
// state is Pressed.
class N5wCheckBox : public N5wControl {
public:
    N5wCheckBox(int identifier, const char* name, const N5wRectangle& place,
                const N5wRectangle& textureRectangle, std::intptr_t command, N5wWindow* target,
                const N5wStateTextures& stateTextures)
        : N5wControl(identifier, name, place, textureRectangle, command, target, stateTextures) {}

    bool IsOn() const { return IsPressed(); }
    void SetOn(bool on) { SetStateBit(Pressed, on); } // sends nothing
    void Toggle();

    void OnMouseMove(float x, float y) override { N5wgWindow::OnMouseMove(x, y); }
    void OnLeftButtonDown(float x, float y) override;
    int OnKeyUp(int scanCode, int extra) override;
};
