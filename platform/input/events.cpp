/*
 * Translates SDL's mouse, keyboard and window events into records for InjectInput, and passes the
 * rest on to HandleControllerEvent. Key presses and text also go to NoteKey and NoteText, which
 * rely on their order. A lost focus or a returning pointer is told to the devices of that window.
 */
#include "platform/system/events.h"
#include "platform/input/device.h"
#include "platform/input/keys.h"
#include "platform/window.h"

#include <cmath>
#include <SDL.h>

namespace {

void MoveMouse(std::uint32_t offset, int distance) {
    if (distance != 0)
        InjectInput(InputKind::Mouse, offset, static_cast<std::uint32_t>(distance));
}

// A touchpad or a smooth wheel turns by parts of a notch: the game would choose another weapon for each.
void TurnWheel(float notches) {
    // The part of a notch left over between events. Three turns of 0.333 make 0.999; the rounding
    // lifts that over 1, so 120 is sent and about -0.001 stays.
    static float turned = 0;
    if (turned * notches < 0) // the other way
        turned = 0;
    constexpr float rounding = 0.01f;
    turned += notches;
    const float whole = std::trunc(turned + std::copysign(rounding, turned));
    turned -= whole;
    MoveMouse(8, 120 * static_cast<int>(whole));
}

// The game counts left, right, middle, then the others.
std::uint32_t MouseButton(std::uint8_t button) {
    // SDL's left 1, middle 2 and right 3 become 0, 2 and 1, and 4 becomes 3. A 0 would wrap around
    // to a huge number, which the caller's limit of 8 rejects.
    if (button == SDL_BUTTON_RIGHT)
        return 1;
    return button == SDL_BUTTON_MIDDLE ? 2 : button - 1u;
}

} // namespace

void HandleInputEvent(const SDL_Event& event) {
    switch (event.type) {
    case SDL_MOUSEMOTION:
        MoveMouse(0, event.motion.xrel);
        MoveMouse(4, event.motion.yrel);
        break;
    case SDL_MOUSEWHEEL:
        TurnWheel(event.wheel.preciseY);
        break;
    case SDL_MOUSEBUTTONDOWN:
        // Comes before the press is injected, as a mouse that is out would drop it.
        ReturnMouse(event.button.windowID);
        [[fallthrough]];
    case SDL_MOUSEBUTTONUP:
        if (std::uint32_t button = MouseButton(event.button.button); button < 8)
            InjectInput(InputKind::Mouse, 12 + button, event.button.state == SDL_PRESSED ? InputPressed : 0);
        break;
    case SDL_KEYDOWN:
    case SDL_KEYUP:
        if (std::uint32_t code = ScanCode(event.key.keysym.scancode); code != 0 && !event.key.repeat) {
            // Noted before the record goes out, so that whoever reads the press doesn't find the
            // letter of an earlier one.
            if (event.type == SDL_KEYDOWN)
                NoteKey(code);
            InjectInput(InputKind::Keyboard, code, event.key.state == SDL_PRESSED ? InputPressed : 0);
        }
        break;
    case SDL_TEXTINPUT:
        NoteText(event.text.text);
        break;
    case SDL_WINDOWEVENT:
        if (event.window.event == SDL_WINDOWEVENT_FOCUS_LOST)
            LoseInput(event.window.windowID);
        else if (event.window.event == SDL_WINDOWEVENT_ENTER)
            ReturnMouse(event.window.windowID);
        break;
    default:
        HandleControllerEvent(event);
    }
}

std::unique_ptr<InputDevice> OpenInputDevice(InputKind kind, Window& window) {
    if (kind == InputKind::Controller)
        return OpenController(window);
    return std::make_unique<BufferedDevice>(kind, window);
}
