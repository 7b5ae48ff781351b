#include "platform/input/device.h"

#include "platform/window.h"

#include <algorithm>

#include <SDL.h>

namespace {

constexpr std::uint32_t FirstHat = 32, FirstButton = 48;

// Sticks with three or four axes have a twist and a throttle after X and Y, pads list theirs in the usual
// order.
std::uint32_t AxisOffset(int axis, int count) {
    constexpr std::uint32_t stick[] = {0, 4, 20, 24};
    return count <= 4 ? stick[axis] : static_cast<std::uint32_t>(axis) * 4;
}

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

// A device that can push in a direction.
class RampForce : public ForceEffect {
public:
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

    void SetGain(int gain) override { strength = static_cast<Uint16>(gain * 65535 / 10000); }
    void SetDirection(int, int) override {}
    void Start() override { SDL_JoystickRumble(joystick, strength, strength, milliseconds); }

private:
    SDL_Joystick* joystick;
    std::uint32_t milliseconds;
    Uint16 strength = 65535;
};

class Controller : public BufferedDevice {
public:
    Controller(Window& window, SDL_Joystick* joystick)
        : BufferedDevice(InputKind::Controller, window)
        , joystick(joystick)
        , haptic(SDL_HapticOpenFromJoystick(joystick)) {}
    ~Controller() override {
        if (haptic)
            SDL_HapticClose(haptic);
        SDL_JoystickClose(joystick);
    }

    bool IsThere() const override { return SDL_JoystickGetAttached(joystick); }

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
    SDL_Haptic* haptic;
};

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
    if (testController)
        return std::make_unique<TestDevice>(window);
    static const bool canOpen = [] {
        // Whether the window is active is the device's own business.
        SDL_SetHint(SDL_HINT_JOYSTICK_ALLOW_BACKGROUND_EVENTS, "1");
        const bool hasJoysticks = SDL_InitSubSystem(SDL_INIT_JOYSTICK) == 0;
        if (hasJoysticks)
            SDL_InitSubSystem(SDL_INIT_HAPTIC);
        return hasJoysticks;
    }();
    if (!canOpen)
        return nullptr;
    for (int i = 0; i < SDL_NumJoysticks(); i++) {
        if (SDL_Joystick* joystick = SDL_JoystickOpen(i))
            return std::make_unique<Controller>(window, joystick);
    }
    return nullptr;
}

void HandleControllerEvent(const SDL_Event& event) {
    // Only the opened controller sends events.
    switch (event.type) {
    case SDL_JOYAXISMOTION: {
        int count = SDL_JoystickNumAxes(SDL_JoystickFromInstanceID(event.jaxis.which));
        if (event.jaxis.axis < std::min(count, 8))
            InjectInput(InputKind::Controller, AxisOffset(event.jaxis.axis, count),
                        static_cast<std::uint32_t>(event.jaxis.value + 32768));
        break;
    }
    case SDL_JOYHATMOTION:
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
