#pragma once

#include "engine/core/input_events.h"
#include "game/input/actions.h"

#include <array>
#include <bitset>
#include <cstdint>
#include <optional>
#include <string>
#include <vector>

class N5InputSystem;

// What an action hears with each call, beside TakesPress and TakesRelease.
enum ActionEventFlags : std::uint32_t {
    ActionPressed = 2,
    ActionReleased = 4,
    ActionMouseMoved = 8,
    ActionAxisMoved = 16,
    ActionModifier = 64,        // the first modifier key is held
    ActionNegative = 128,       // the movement was negative; the value is its size
    ActionSecondModifier = 256, // the second modifier key is held
    ActionAgain = 512,          // with ActionPressed: it was held already, see PressAgain
};

// extra is the direction of a hat (0-7, clockwise from up), else 0.
using ActionCallback = void (*)(int action, std::uint32_t flags, float value, int extra, void* context);

// What was pressed last while the player chooses a new input. -1: nothing of this kind.
struct CaptureRecord {
    int scanCode = -1;
    int mouseEvent = -1;
    int joystickEvent = -1;
    int negative = 0;
    int joystickType = 0;
};

// Turns input events into the game's numbered actions, by bindings that the player can change.
//
//   keys             0-255  scan codes
//   mouse events     0-7    buttons; 8, 9 movement in X and Y; 10 the wheel
//   joystick events  1-8    axes X, Y, Z, RX, RY, RZ and two sliders
//                    12-47  four hats with nine events each: eight directions clockwise from up, one unused
//                    49-80  buttons
//
// An axis has two directions with an action each (type 0), or is one lever from end to end, which rises from
// the negative (type 1) or from the positive end (type 2).
class ActionBindings {
public:
    ActionBindings();

    void SetActionCallback(ActionCallback callback, void* context);
    void SetInputSystem(N5InputSystem* system); // for the capture

    void SetDefaults();
    void Load(); // "./Keys.ini" over the defaults
    void Save() const;

    // An input event callback whose context is the bindings.
    static int Dispatch(std::uint32_t type, std::int32_t index, float value, void* bindings);
    InputEventCallback GetDispatchFunction() const { return Dispatch; }

    // Whoever else got the events: after them the devices are asked what the player holds now. Once a frame.
    void LetGo();                  // what nothing holds any more
    void PressAgain();             // what is held and wasn't heeded; sticks and levers stand where they are
    void ReleaseAll();             // no held action stays on, until it is pressed again
    void PressLater(int action);   // it wasn't heeded
    void OnShipGivenBack();        // what is held counts again, but a lever only once it is moved
    bool IsHeld(int action) const; // by a key, a button, a hat or a stick

    std::uint32_t GetActionFlags(int action) const;

    // What the press of a key or of a controller's button means; None for all other events.
    int FindPressedAction(std::uint32_t type, std::int32_t index) const;

    // The first input of the action, or -1.
    int FindKeyForAction(int action, int* negative = nullptr) const;
    int FindMouseEventForAction(int action, int* negative = nullptr) const;
    int FindJoystickEventForAction(int action, int* negative = nullptr, int* type = nullptr) const;

    // The digits, from 1 to 9 and 0, that do nothing in flight.
    std::vector<int> FindFreeDigits() const;

    // Names for the player; null without one. The next call may overwrite the text.
    const char* GetKeyName(int scanCode) const;
    const char* GetMouseEventName(int event, int negative) const;
    const char* GetJoystickEventName(int event, int negative, int type) const;
    const char* GetInputName(int action) const;             // of what an action has, see namesController
    std::string GetShortInputName(int action) const;        // "Left mouse"; empty without one
    std::string GetShortKeyName(int action) const;          // the same of a key or a mouse button
    std::string GetControllerName(int action) const;        // "Joy button 0"; empty without one
    std::string NameInputs(std::string text) const;         // "[SelectEnemy] finds him" becomes "F finds him"
    std::string NameInputsOnButton(std::string text) const; // "Enemy ([SelectEnemy])" becomes "Enemy (F)"
    bool namesController = false; // he steers by it: texts name what it has for an action, then the keys
    const char* GetActionTitle(int action) const;
    int GetGroupCount() const;
    int GetGroupFirstAction(int group) const;
    const char* GetGroupTitle(int group) const;

    // False when the action can't have this input, or the input belongs to an action that can't be changed.
    // The action loses the input of the same kind that it had: keys and mouse are one kind.
    bool BindKey(int scanCode, int action);
    bool BindMouseEvent(int event, int action, int negative);
    bool BindJoystickEvent(int event, int action, int negative, int type);

    // The player chooses a new input: begin once, then poll each frame until it returns true.
    void BeginAxisCapture();
    bool PollCapture(CaptureRecord& record);

private:
    static constexpr int AxisCount = 8, MouseWheelEvent = 10, FirstButtonEvent = 49;
    static int HatEvent(int hat, int direction) { return 12 + 9 * hat + direction; }

    struct Slot {
        int positive = Action::None, negative = Action::None;
        int& operator[](int isNegative) { return isNegative ? negative : positive; }
        int operator[](int isNegative) const { return isNegative ? negative : positive; }
    };
    struct Slots {
        std::array<Slot, 256> keys;
        std::array<Slot, 12> mouse;
        std::array<Slot, 128> joystick;
        std::array<int, 128> joystickTypes{};
    };
    static Slots DefaultSlots();

    void OnEvent(std::uint32_t type, std::int32_t index, float value);
    std::vector<int> FindHeldActions() const; // one may be there twice
    const char* GetKeyOrMouseName(int action) const;
    void OnInput(int action, bool pressed, float value, std::uint32_t flags = 0, int extra = 0);
    void OnButton(int action, bool pressed, float value, std::uint32_t flags = 0, int extra = 0);
    void OnMouseMove(std::uint32_t axis, float value);
    void OnAxis(int event, float value, std::uint32_t flags = 0);
    void TellStrength(int event, int negative, float place, std::uint32_t flags);
    float GetStrength(int event, int negative, float place) const;
    void OnHat(int hat, std::int32_t reading);
    void Call(int action, std::uint32_t flags, float value, int extra = 0);

    bool IsFixed(int action) const;
    bool LeaveKeyAndMouse(int action);
    bool LeaveJoystick(int action);

    struct AxisTravel {
        // Of the distance from the centre, on the positive and on the negative side.
        float minimum[2] = {100, 100}, maximum[2] = {-100, -100};
        int seenDirection = 0; // of the last new maximum: 1 positive, 2 negative
        std::optional<float> start;
        float last = 0;
    };
    void OnCaptureEvent(std::uint32_t type, std::int32_t index, float value);
    void TrackAxis(AxisTravel& axis, float value);
    bool FindMovedAxis(CaptureRecord& record);

    Slots slots;
    std::array<std::uint32_t, Action::Count> actionFlags{};
    ActionCallback callback = nullptr;
    void* context = nullptr;
    bool modifierHeld = false, secondModifierHeld = false;
    std::bitset<Action::Count> waiting; // to be pressed again
    std::bitset<Action::Count> told;    // that a device holds them
    std::array<int, 4> lastHatDirection{-1, -1, -1, -1};
    std::array<std::optional<float>, AxisCount + 1> heeded; // where the game takes each axis to be
    std::array<float[2], AxisCount + 1> strengths{};        // that it was told, for both sides

    N5InputSystem* inputSystem = nullptr;
    CaptureRecord* capture = nullptr; // while it is polled
    std::array<AxisTravel, 9> travel; // by joystick event
    float quietTime = 0;              // seconds since an axis went further than before
    std::uint32_t lastTime = 0;       // milliseconds
    mutable std::string joystickEventName;
};
