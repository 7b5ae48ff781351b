/*
 * Reads mouse, keyboard and controller, keeps what is held down and where axes and hats stand, and
 * passes each change on to one handler. ReadEvents drives it: the mouse comes first, then the
 * keyboard, then the controller, unless the keyboard asked to close the window. State in held is
 * written before the handler hears of a change, so a handler that looks there finds the new state.
 * Force feedback is stepped along with the controller, so it too depends on regular calls of
 * ReadEvents.
 */
#include "game/input/input_system.h"

#include "engine/core/random.h"
#include "engine/gui/system.h"
#include "engine/render/device.h"
#include "platform/clock.h"
#include "platform/window.h"

#include <algorithm>

namespace {

constexpr std::uint32_t ForceDuration = 200000; // microseconds
constexpr std::uint32_t ShakeStep = 20;         // milliseconds
constexpr std::uint32_t LeftAlt = 56, RightAlt = 184, F4 = 62;

// Adds the press to the number of a button, so one event type tells both: mouse button 2 is 2 when
// let go and 10 when pressed.
std::uint32_t PressBit(const InputRecord& record) { return record.data & InputPressed ? 8 : 0; }

// The picture stands in the middle of a window that may have another shape.
struct PictureInWindow {
    explicit PictureInWindow(const Window& window) {
        UINT columns = 0, rows = 0;
        DevGetBackBufferSize(columns, rows);
        // A size of zero would be divided by below. The picture then counts as filling the window,
        // as the parts stay 1.
        if (columns == 0 || rows == 0 || window.Width() == 0 || window.Height() == 0)
            return;
        shape = static_cast<float>(rows) / static_cast<float>(columns);
        // A picture of 800 by 600 in a window of 1600 by 900 has shape 0.75 and ratio 1.33, so it
        // takes 0.75 of the width and the full height. A place at 20 per cent of that window is at
        // 10 per cent of the picture, and ToWindow leads back to 20.
        const float ratio = shape * static_cast<float>(window.Width()) / static_cast<float>(window.Height());
        width = std::min(1 / ratio, 1.0f);
        height = std::min(ratio, 1.0f);
    }
    static float FromWindow(float place, float part) { return 50 + (place - 50) / part; } // per cent
    static float ToWindow(float place, float part) {
        return place <= 0 || place >= 100 ? place : 50 + (place - 50) * part; // at its edge he leaves
    }

    float width = 1, height = 1; // parts of the window's
    float shape = 1;             // height by width
};

int RandomForce() { return RandomNumber() % 201 - 100; }

} // namespace

N5InputSystem::N5InputSystem(Window& window)
    : window(window)
    , mouse(OpenInputDevice(InputKind::Mouse, window))
    , keyboard(OpenInputDevice(InputKind::Keyboard, window)) {
    FindController();
}

void N5InputSystem::FindController() {
    controller = OpenInputDevice(InputKind::Controller, window);
    if (!controller)
        return;
    // Both effects belong to this controller and are made anew with the next one. Either may be
    // empty, so it is checked before use.
    pulse = controller->CreateRampForce(0, -1, ForceDuration);
    shake = controller->CreateRampForce(1, 0, ForceDuration);
}

void N5InputSystem::SetMouseSensitivity(float sensitivity) {
    // A greater sensitivity makes a smaller divisor: 3 gives 1, and 6 gives 0.5, which doubles the
    // way. Zero or less is ignored and the old value stays.
    if (sensitivity > 0)
        mouseDivisor = 3 / sensitivity;
}

void N5InputSystem::Acquire() {
    for (InputDevice* device : {controller.get(), keyboard.get(), mouse.get()}) {
        if (device)
            device->Acquire();
    }
}

void N5InputSystem::Unacquire() {
    for (InputDevice* device : {controller.get(), keyboard.get(), mouse.get()}) {
        if (device)
            device->Unacquire();
    }
    ForgetButtons();
}

// Nobody hears of a release while the window is inactive. Where axes and hats are then is told afterwards.
void N5InputSystem::ForgetButtons() {
    held.keys.reset();
    held.mouseButtons.reset();
    held.controllerButtons.reset();
}

void N5InputSystem::LetMouseOut(float x, float y) {
    const PictureInWindow picture(window);
    if (mouse)
        mouse->LetOut(picture.ToWindow(x, picture.width), picture.ToWindow(y, picture.height));
}

HRESULT N5InputSystem::ReadEvents() {
    // Without a handler the devices are not read at all, and the caller gets a failure code.
    if (!handler.callback)
        return HRESULT(0x80000000);
    ReadMouse();
    if (ReadKeyboard())
        ReadController();
    return S_OK;
}

void N5InputSystem::Deliver(std::uint32_t type, std::int32_t index, float value) {
    if (handler.callback) // the last event may have taken it away
        handler.callback(type, index, value, handler.context);
}

// A device that was lost is back with the next reading.
std::vector<InputRecord> N5InputSystem::Read(InputDevice* device) {
    std::vector<InputRecord> records;
    if (device && device->Read(records) == DIERR_INPUTLOST) {
        // Releases may have been missed on the lost device. The buttons of the other devices are
        // forgotten with it.
        ForgetButtons();
        device->Acquire();
    }
    return records;
}

void N5InputSystem::ReadMouse() {
    for (const InputRecord& record : Read(mouse.get())) {
        const float data = static_cast<float>(std::int32_t(record.data));
        // The wheel has to be asked for before the test for offsets below 12, which would take 8
        // for an axis.
        if (record.offset == 8) // a quick turn tells of several notches at once, and each is a step
            for (float left = data, notch; left != 0; left -= notch) {
                // A turn of 300 is delivered as 120, 120 and 60, and one of -240 as two steps of
                // -120.
                notch = std::clamp(left, -120.0f, 120.0f);
                Deliver(MouseWheel, 0, notch / mouseDivisor);
            }
        else if (record.offset < 12)
            Deliver(MouseX + record.offset / 4, 0, data / mouseDivisor);
        else if (record.offset < 20) {
            held.mouseButtons[record.offset - 12] = PressBit(record);
            // The index carries the time of the click here, as the type already names the button.
            Deliver(record.offset - 12 + PressBit(record), static_cast<std::int32_t>(record.time), 0);
        } else { // ways up and down are told in per cent of the width, as a hand's way sideways is
            // These records tell a place in tenths of a per cent of the window, not a way. With a
            // picture 0.75 wide, 200 is 20 per cent of the window and 10 of the picture; from a
            // cursor at 4 that is a way of 6. The sensitivity has no part in it.
            const PictureInWindow picture(window);
            const N5wPoint cursor = N5wGetCursorPos();
            if (record.offset == 20)
                Deliver(MouseX, 0, picture.FromWindow(data / 10, picture.width) - cursor.x);
            else
                Deliver(MouseY, 0,
                        (picture.FromWindow(data / 10, picture.height) - cursor.y) * picture.shape);
        }
    }
}

bool N5InputSystem::ReadKeyboard() {
    for (const InputRecord& record : Read(keyboard.get())) {
        const bool pressed = record.data & InputPressed;
        held.keys[record.offset & 255] = pressed;
        Deliver(pressed ? KeyDown : KeyUp, static_cast<std::int32_t>(record.offset), 0);
        if (held.keys[F4] && (held.keys[LeftAlt] || held.keys[RightAlt])) {
            // If the keys stayed held, the next key record would post the close message again. The
            // rest of the records from this reading are dropped.
            ForgetButtons();
            PostMessage(window, WM_CLOSE, 1);
            return false;
        }
    }
    return true;
}

void N5InputSystem::ReadController() {
    if (!controller) {
        FindController();
        if (!controller)
            return;
        // Acquire has passed over a controller that was not there yet, so one found here is
        // acquired at once.
        controller->Acquire();
    }
    StepShake();
    for (const InputRecord& record : Read(controller.get())) {
        // Offset 20 is control 6, the RZ axis, and offset 32 is control 9, the first hat.
        const std::uint32_t control = record.offset / 4 + 1; // axes are 1-8, hats 9-12
        if (record.offset < 32) {
            // Brings 0 to 65535 to the range from -1 to 1, with the middle near 0.
            const float place = static_cast<float>(record.data) * (2 / 65535.0f) - 1;
            held.axes[control - 1] = place;
            Deliver(control * AxisEvent, 0, place);
        } else if (record.offset < 48) {
            // A centred hat sends all bits set, which is -1 as a signed number, the same value
            // that an absent hat gets below.
            held.hats[control - 9] = static_cast<std::int32_t>(record.data);
            Deliver(control * AxisEvent, held.hats[control - 9], 0);
        } else if (record.offset < 80) {
            held.controllerButtons[record.offset - 48] = PressBit(record);
            Deliver((record.offset - 47) * ControllerButtonEvent + PressBit(record), 0, 0);
        }
    }
    // Asked after the records are delivered, so its last events still arrive. The handler hears of
    // no releases for what is cleared here; that shows in held alone.
    if (!controller->IsThere()) { // it has been pulled out, and everything on it let go
        pulse.reset();
        shake.reset();
        controller.reset();
        held.axes = {};
        held.hats.fill(-1);
        held.controllerButtons.reset();
    }
}

// Each step turns back one half of the last direction, so that the shaking stays where it is.
void N5InputSystem::StepShake() {
    const std::uint32_t now = TickCount();
    // The unsigned difference stays right when the tick count wraps round to 0.
    if (now - lastShake <= ShakeStep)
        return;
    lastShake = now;
    const int x = RandomForce(), y = RandomForce();
    // The axes take turns: in one step x is new and y turns back, in the next x turns back and y
    // is new. An x of 40 is thus followed by -40 before another is drawn.
    shakeX = shakePhase ? -shakeX : x;
    shakeY = shakePhase ? y : -shakeY;
    shakePhase = !shakePhase;
    // A request lasts for one step, so whoever wants the shaking to go on must keep asking. It is
    // used up even when there is no effect to play.
    if (!std::exchange(shaking, false) || !shake)
        return;
    shake->SetDirection(shakeX, shakeY);
    shake->Start();
}

void N5InputSystem::PlayForceFeedback(int effect, bool on, float gain) {
    // The gain is held between 0 and 1 and becomes 0 to 10000, so 0.25 is 2500.
    const int strength = static_cast<int>(std::clamp(gain, 0.0f, 1.0f) * 10000);
    if (effect == 0 && on && pulse) {
        pulse->SetGain(strength);
        pulse->Start();
    } else if (effect == 1) {
        if (shake)
            shake->SetGain(strength);
        // Just noted here; StepShake starts the effect when its next step is due. The pulse above
        // starts at once and takes no notice of being turned off.
        shaking = on;
    }
}
