#pragma once

#include <cstdint>
#include <utility>

// What players do, as events (type, index, value) for one handler at a time.
//
//   type                   index                                      value
//   button (0-7)           time of the release in milliseconds        0
//   button + 8             time of the press in milliseconds          0
//   MouseX, MouseY, Wheel  0                                          movement, signed
//   KeyDown, KeyUp         scan code (set 1, extended keys + 128)     0
//   axis * AxisEvent       0                                          -1..1; axes 1-8 are X, Y, Z, RX, RY,
//                                                                     RZ and two sliders
//   hat * AxisEvent        hundredths of a degree clockwise from      0; hats are 9-12
//                          up, -1 when centred
//   button * ControllerButtonEvent, + 8 for a press                   0; buttons are 1-32
enum InputEventType : std::uint32_t {
    MousePressed = 8,
    MouseX = 16,
    MouseY = 17,
    MouseWheel = 18,
    KeyDown = 19,
    KeyUp = 20,
    AxisEvent = 0x10000,
    ControllerButtonEvent = 0x1000000,
};

// The result is for whoever passes events on to another handler.
using InputEventCallback = int (*)(std::uint32_t type, std::int32_t index, float value, void* context);

struct InputEventHandler {
    InputEventCallback callback = nullptr;
    void* context = nullptr;
};

class InputEventSource {
public:
    // Returns the previous handler: whoever takes the events for a while puts it back.
    InputEventHandler SetEventCallback(InputEventHandler next) { return std::exchange(handler, next); }
    const InputEventHandler& GetEventCallback() const { return handler; }

protected:
    ~InputEventSource() = default;
    InputEventHandler handler;
};
