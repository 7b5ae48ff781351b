/*
 * Flips the switch on a mouse press or a key's release, then reports the new state: with command
 * 40, on sends 40 and off 41.
 */
#include "engine/gui/check_box.h"

void N5wCheckBox::Toggle() {
    ChangeState(state ^ Pressed);
    Send(IsOn() ? command : command + 1);
}

void N5wCheckBox::OnLeftButtonDown(float, float) {
    if (!IsDisabled())
        Toggle();
}

int N5wCheckBox::OnKeyUp(int scanCode, int) {
    constexpr int space = 57, padEnter = 156;
    if ((scanCode != space && !N5wIsEnterKey(scanCode)) || (scanCode == padEnter && IsDisabled()))
        return 0;
    Toggle();
    return 1;
}
