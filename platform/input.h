#pragma once

#include <cstdint>
#include <memory>
#include <vector>

class Window;

// The mouse, the keyboard and the first game controller, as buffered records in order of time.
//
// A record says which part of the device changed (offset) and to what (data):
//   mouse       0, 4, 8 movement in X, Y and wheel (signed, a notch is 120); 12-19 buttons
//   keyboard    the key's scan code: set 1, extended keys + 128; a held key reports once
//   controller  0-28 in steps of 4 the axes X, Y, Z, RX, RY, RZ and two sliders (0..65535);
//               32, 36, 40, 44 hats (hundredths of a degree clockwise from up, all bits set when centred);
//               48-79 buttons
// A button or key has bit 128 of its data set when it went down.
struct InputRecord {
    std::uint32_t offset = 0;
    std::uint32_t data = 0;
    std::uint32_t time = 0; // TickCount
};
constexpr std::uint32_t InputPressed = 128;
constexpr std::uint32_t HatCentred = 0xFFFFFFFF;

enum class InputKind { Mouse, Keyboard, Controller };

enum InputResult : std::uint32_t {
    DI_OK = 0,
    DIERR_INPUTLOST = 0x8007001E, // the window lost the focus: acquire again
    DIERR_NOTACQUIRED = 0x8007000C,
};

// A force along a direction that runs from full strength to full strength backwards within its duration.
class ForceEffect {
public:
    virtual ~ForceEffect() = default;
    virtual void SetGain(int gain) = 0;          // 0..10000
    virtual void SetDirection(int x, int y) = 0; // any length
    virtual void Start() = 0;                    // from its beginning, also when it still runs
};

class InputDevice {
public:
    virtual ~InputDevice() = default;

    // A device that is acquired collects records while the window is active. The acquired mouse is relative:
    // it is kept in the window and its pointer is hidden.
    virtual InputResult Acquire() = 0; // DIERR_INPUTLOST while the window is not active
    virtual void Unacquire() = 0;

    // Moves up to 512 records into the list, which is emptied first. Records that nobody fetched are dropped
    // at 512.
    virtual InputResult Read(std::vector<InputRecord>& records) = 0;

    // Only controllers have effects; null when this one can't.
    virtual std::unique_ptr<ForceEffect> CreateRampForce(int x, int y, std::uint32_t microseconds) = 0;
};

// Null when there is no such device.
std::unique_ptr<InputDevice> OpenInputDevice(InputKind kind, Window& window);

// Puts a record into the device's buffer as if the player had done it. Injected input reaches an acquired
// device whether the window is active or not. Injecting for a controller makes one appear where there is
// none.
void InjectInput(InputKind kind, std::uint32_t offset, std::uint32_t data);
