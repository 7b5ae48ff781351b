/*
 * Turns SDL's joystick and pad events into records of the controller layout, and plays forces on
 * the opened device. OpenController picks the test device or the first joystick that opens;
 * afterwards HandleControllerEvent translates events and gives them to InjectInput, which fills
 * the buffers of the registered devices. The device object therefore handles no events itself: it
 * owns the SDL handles and makes the forces. Forces borrow those handles, so they have to go
 * before the device does.
 */
#include "platform/input/device.h"

#include "platform/window.h"

#include <algorithm>

#include <SDL.h>

namespace {

constexpr std::uint32_t FirstHat = 32, FirstButton = 48;

// Sticks with three axes have a throttle after X and Y, those with four a twist before it.
std::uint32_t AxisOffset(int axis, int count) {
    // With three axes, axis 2 is the throttle at 24. With four, axis 2 goes to 20 and axis 3 to
    // 24. With five or more the plain order is kept, so axis 3 goes to 12.
    constexpr std::uint32_t twist = 20, throttle = 24;
    if (axis < 2 || count > 4)
        return static_cast<std::uint32_t>(axis) * 4;
    return axis == 2 && count == 4 ? twist : throttle;
}

// Of a pad: the left stick, the right one, which twists, and the triggers, which rest in the middle of
// theirs.
constexpr std::uint32_t PadAxisOffsets[] = {0, 4, 20, 16, 24, 28};
static_assert(std::size(PadAxisOffsets) == SDL_CONTROLLER_AXIS_MAX);

// In the order of SDL's four d-pad buttons, since PadHatDirection uses the distance from the first
// of them as the index.
constexpr int PadHat[] = {SDL_HAT_UP, SDL_HAT_DOWN, SDL_HAT_LEFT, SDL_HAT_RIGHT};

bool IsOnPadHat(int button) {
    return button >= SDL_CONTROLLER_BUTTON_DPAD_UP && button <= SDL_CONTROLLER_BUTTON_DPAD_RIGHT;
}

// SDL has a pad's names for the parts of some flight sticks, too.
bool IsPad(int device) {
    return SDL_IsGameController(device) &&
           SDL_JoystickGetDeviceType(device) == SDL_JOYSTICK_TYPE_GAMECONTROLLER;
}

// Combinations without a case, such as up and down held together on a pad's four buttons, count as
// centred.
std::uint32_t HatDirection(std::uint8_t hat) {
    switch (hat) {
    case SDL_HAT_UP:
        return 0;
    case SDL_HAT_RIGHTUP:
        return 4500;
    case SDL_HAT_RIGHT:
        return 9000;
    case SDL_HAT_RIGHTDOWN:
        return 13500;
    case SDL_HAT_DOWN:
        return 18000;
    case SDL_HAT_LEFTDOWN:
        return 22500;
    case SDL_HAT_LEFT:
        return 27000;
    case SDL_HAT_LEFTUP:
        return 31500;
    }
    return HatCentred;
}

// A button event tells of one direction, but the record needs the whole hat, so the four buttons
// are read anew from the pad. When right goes down while up is held, the result is 4500; once up
// is released, it is 9000.
std::uint32_t PadHatDirection(SDL_JoystickID id) {
    SDL_GameController* const pad = SDL_GameControllerFromInstanceID(id);
    int hat = SDL_HAT_CENTERED;
    for (int i = 0; i < 4; ++i)
        if (SDL_GameControllerGetButton(pad, SDL_GameControllerButton(SDL_CONTROLLER_BUTTON_DPAD_UP + i)))
            hat |= PadHat[i];
    return HatDirection(static_cast<std::uint8_t>(hat));
}

// A device that can push in a direction.
class RampForce : public ForceEffect {
public:
    // The id is negative when the device refuses the effect; CreateRampForce checks that through
    // operator bool before it hands the force out. SDL counts in milliseconds, so a fraction is
    // cut off: 1500 microseconds become 1.
    RampForce(SDL_Haptic* haptic, int x, int y, std::uint32_t microseconds)
        : haptic(haptic) {
        effect.type = SDL_HAPTIC_RAMP;
        effect.ramp.direction.type = SDL_HAPTIC_CARTESIAN;
        effect.ramp.direction.dir[0] = x;
        effect.ramp.direction.dir[1] = y;
        effect.ramp.length = microseconds / 1000;
        effect.ramp.start = 32767;
        effect.ramp.end = -32767;
        id = SDL_HapticNewEffect(haptic, &effect);
    }
    ~RampForce() override {
        if (id >= 0)
            SDL_HapticDestroyEffect(haptic, id);
    }

    explicit operator bool() const { return id >= 0; }

    // Scales to SDL's 0..32767 and mirrors the start for the end, so that the force still runs
    // from one direction to its opposite: 5000 gives 16383 and -16383. A gain above 10000 would no
    // longer fit the 16 bits.
    void SetGain(int gain) override {
        effect.ramp.start = static_cast<Sint16>(gain * 32767 / 10000);
        effect.ramp.end = static_cast<Sint16>(-effect.ramp.start);
        SDL_HapticUpdateEffect(haptic, id, &effect);
    }
    void SetDirection(int x, int y) override {
        effect.ramp.direction.dir[0] = x;
        effect.ramp.direction.dir[1] = y;
        SDL_HapticUpdateEffect(haptic, id, &effect);
    }
    void Start() override { SDL_HapticRunEffect(haptic, id, 1); }

private:
    SDL_Haptic* haptic;
    SDL_HapticEffect effect{};
    int id;
};

// A pad that can only shake.
class Rumble : public ForceEffect {
public:
    Rumble(SDL_Joystick* joystick, std::uint32_t microseconds)
        : joystick(joystick)
        , milliseconds(microseconds / 1000) {}

    // 5000 gives 32767. The strength is just remembered here: a shake under way keeps its own
    // until the next Start, while RampForce updates its effect at once.
    void SetGain(int gain) override { strength = static_cast<Uint16>(gain * 65535 / 10000); }
    void SetDirection(int, int) override {}
    // Both motors get the same strength. A new rumble replaces the one before it, so this also
    // begins afresh while one still runs.
    void Start() override { SDL_JoystickRumble(joystick, strength, strength, milliseconds); }

private:
    SDL_Joystick* joystick;
    std::uint32_t milliseconds;
    Uint16 strength = 65535;
};

class Controller : public BufferedDevice {
public:
    // The base class has put the device into the list before this body runs, so InjectInput
    // already finds it. It isn't acquired yet, but the triggers' offsets 24 and 28 count as
    // places, which Add keeps until Acquire. 32768 is what a trigger at rest reports, as its value
    // 0 is moved up by that much.
    Controller(Window& window, SDL_Joystick* joystick, SDL_GameController* pad)
        : BufferedDevice(InputKind::Controller, window)
        , joystick(joystick)
        , pad(pad)
        , haptic(SDL_HapticOpenFromJoystick(joystick)) {
        // A trigger that is a button tells nothing of its rest: its end would be taken for that.
        for (const auto trigger : {SDL_CONTROLLER_AXIS_TRIGGERLEFT, SDL_CONTROLLER_AXIS_TRIGGERRIGHT})
            if (SDL_GameControllerGetBindForAxis(pad, trigger).bindType == SDL_CONTROLLER_BINDTYPE_BUTTON)
                InjectInput(InputKind::Controller, PadAxisOffsets[trigger], 32768);
    }
    // The haptic device was opened from the joystick, so it is closed first.
    ~Controller() override {
        if (haptic)
            SDL_HapticClose(haptic);
        SDL_GameControllerClose(pad);
        SDL_JoystickClose(joystick);
    }

    bool IsThere() const override { return SDL_JoystickGetAttached(joystick); }

    // Prefers a true ramp. When the device has none, or refuses this effect, shaking takes its
    // place.
    std::unique_ptr<ForceEffect> CreateRampForce(int x, int y, std::uint32_t microseconds) override {
        if (haptic && SDL_HapticQuery(haptic) & SDL_HAPTIC_RAMP) {
            if (auto force = std::make_unique<RampForce>(haptic, x, y, microseconds); *force)
                return force;
        }
        if (SDL_JoystickHasRumble(joystick))
            return std::make_unique<Rumble>(joystick, microseconds);
        return nullptr;
    }

private:
    SDL_Joystick* joystick;
    SDL_GameController* pad; // null for sticks, and for what SDL doesn't know
    SDL_Haptic* haptic;
};

// Set by a TestController and cleared when it goes. It decides what OpenController returns and
// whether a TestDevice is still there.
TestController* testController = nullptr;

class TestForce : public ForceEffect {
public:
    TestForce(int x, int y)
        : force{x, y, 10000} {}
    void SetGain(int gain) override { force.gain = gain; }
    void SetDirection(int x, int y) override {
        force.x = x;
        force.y = y;
    }
    // Notes a copy of direction and gain as they stand now, so later changes to the force don't
    // alter what a test reads.
    void Start() override {
        if (testController)
            testController->forces.push_back(force);
    }

private:
    TestController::Force force;
};

class TestDevice : public BufferedDevice {
public:
    explicit TestDevice(Window& window)
        : BufferedDevice(InputKind::Controller, window) {}
    bool IsThere() const override { return testController != nullptr; }
    std::unique_ptr<ForceEffect> CreateRampForce(int x, int y, std::uint32_t) override {
        return std::make_unique<TestForce>(x, y);
    }
};

} // namespace

TestController::TestController() { testController = this; }
TestController::~TestController() { testController = nullptr; }

std::unique_ptr<InputDevice> OpenController(Window& window) {
    // A test controller goes before real hardware and needs nothing of SDL to be started.
    if (testController)
        return std::make_unique<TestDevice>(window);
    // Runs once in the life of the program, so a failed start isn't tried again. A failure of the
    // haptic part alone doesn't keep a controller from being opened.
    static const bool canOpen = [] {
        // Whether the window is active is the device's own business.
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        const bool hasJoysticks = SDL_InitSubSystem(SDL_INIT_GAMECONTROLLER) == 0;
        if (hasJoysticks)
            SDL_InitSubSystem(SDL_INIT_HAPTIC);
        return hasJoysticks;
    }();
    if (!canOpen)
        return nullptr;
    // Joysticks that can't be opened are passed over. The index is the place in SDL's list of
    // devices, not the instance id by which events name the device later.
    for (int i = 0; i < SDL_NumJoysticks(); i++) {
        if (SDL_Joystick* joystick = SDL_JoystickOpen(i))
            return std::make_unique<Controller>(window, joystick,
                                                IsPad(i) ? SDL_GameControllerOpen(i) : nullptr);
    }
    return nullptr;
}

void HandleControllerEvent(const SDL_Event& event) {
    // Only the opened controller sends events. A pad sends those of a stick as well.
    const bool isStick = event.type >= SDL_JOYAXISMOTION && event.type <= SDL_JOYBUTTONUP;
    // The joystick events of this range have their id at the same place, so one test serves them.
    // SDL finds a pad by that id if it was opened as one; without this, a pad's movement would
    // come twice, the second time in a stick's layout.
    if (isStick && SDL_GameControllerFromInstanceID(event.jdevice.which))
        return;
    switch (event.type) {
    case SDL_CONTROLLERAXISMOTION:
        // SDL's range of -32768..32767 is moved up to 0..65535, so the middle becomes 32768.
        if (event.caxis.axis < std::size(PadAxisOffsets))
            InjectInput(InputKind::Controller, PadAxisOffsets[event.caxis.axis],
                        static_cast<std::uint32_t>(event.caxis.value + 32768));
        break;
    case SDL_CONTROLLERBUTTONDOWN:
    case SDL_CONTROLLERBUTTONUP:
        // The d-pad moves the first hat. The other buttons keep their numbers, so the button
        // offsets of these four stay empty on a pad.
        if (IsOnPadHat(event.cbutton.button))
            InjectInput(InputKind::Controller, FirstHat, PadHatDirection(event.cbutton.which));
        else
            InjectInput(InputKind::Controller, FirstButton + event.cbutton.button,
                        event.cbutton.state == SDL_PRESSED ? InputPressed : 0);
        break;
    case SDL_JOYAXISMOTION: {
        int count = SDL_JoystickNumAxes(SDL_JoystickFromInstanceID(event.jaxis.which));
        // A ninth axis would land on offset 32, which is the first hat.
        if (event.jaxis.axis < std::min(count, 8))
            InjectInput(InputKind::Controller, AxisOffset(event.jaxis.axis, count),
                        static_cast<std::uint32_t>(event.jaxis.value + 32768));
        break;
    }
    case SDL_JOYHATMOTION:
        // A fifth hat would land on 48, the first button.
        if (event.jhat.hat < 4)
            InjectInput(InputKind::Controller, FirstHat + event.jhat.hat * 4u,
                        HatDirection(event.jhat.value));
        break;
    case SDL_JOYBUTTONDOWN:
    case SDL_JOYBUTTONUP:
        if (event.jbutton.button < 32)
            InjectInput(InputKind::Controller, FirstButton + event.jbutton.button,
                        event.jbutton.state == SDL_PRESSED ? InputPressed : 0);
        break;
    }
}
