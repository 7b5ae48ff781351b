#pragma once

#include "platform/types.h"

#include <cstdint>
#include <memory>
#include <optional>
#include <vector>

class Window;

// The mouse, the keyboard and the first game controller, as buffered records in order of time.
//
// A record says which part of the device changed (offset) and to what (data):
//   mouse       0, 4, 8 movement in X, Y and wheel (signed, a notch is 120); 12-19 buttons;
//               20, 24 where in X and Y it came back after it was let out (thousandths of the window)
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

constexpr HRESULT DI_OK = S_OK;
constexpr HRESULT DIERR_INPUTLOST = HRESULT(0x8007001E); // the window went inactive: acquire again
constexpr HRESULT DIERR_NOTACQUIRED = HRESULT(0x8007000C);
constexpr HRESULT DIERR_OTHERAPPHASPRIO = HRESULT(0x80070005); // the window is not active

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

    // An acquired device collects records until its window goes inactive; it begins with the axes and hats
    // that were moved before. An acquired mouse is held in the window, moves without limits and shows no
    // pointer.
    virtual HRESULT Acquire() = 0;
    virtual void Unacquire() = 0;

    // Gives an acquired mouse in a window on the desktop back to the system: its pointer appears beside the
    // window, next to the place (per cent of the window). The device is silent until that comes back, or
    // until it is acquired again.
    virtual void LetOut(float x, float y) = 0;

    // Moves the oldest records, up to 512, into the list in place of what it held.
    virtual HRESULT Read(std::vector<InputRecord>& records) = 0;

    // Whether it is still plugged in. One that isn't has told that everything on it was let go.
    virtual bool IsThere() const { return true; }

    // A force along (x, y), any length; null when the device has none.
    virtual std::unique_ptr<ForceEffect> CreateRampForce(int x, int y, std::uint32_t microseconds) = 0;
};

// Null when there is no such device. All of it belongs to the main thread.
std::unique_ptr<InputDevice> OpenInputDevice(InputKind kind, Window& window);

// What stands on a key of the player's own keyboard: a capital letter, a digit, another sign of ASCII or 0.
char GetKeySign(int scanCode);

// What a key typed as it went down the last time, by the player's own keyboard and with all that he held: one
// of the game's letters, without an accent that those lack, or 0. Nothing for keys that InjectInput pressed.
std::optional<char> GetTypedLetter(int scanCode);

// For tests. Injected records reach the acquired devices as if the player had made them, from any thread.
void InjectInput(InputKind kind, std::uint32_t offset, std::uint32_t data);

// A controller without hardware, there as long as it lives; it notes the forces that are played.
class TestController {
public:
    TestController();
    ~TestController();

    struct Force {
        int x, y, gain;
    };
    std::vector<Force> forces;
};
