#pragma once

#include "engine/core/input_events.h"
#include "platform/input.h"

#include <array>
#include <bitset>
#include <memory>
#include <optional>
#include <vector>

// The mouse, the keyboard and the first game controller, whenever it is plugged in. All of it belongs to the
// main thread.
class N5InputSystem : public InputEventSource {
public:
    explicit N5InputSystem(Window& window);

    void SetMouseSensitivity(float sensitivity);

    // The devices report while the game window is active.
    void Acquire();
    void Unacquire();

    // The system's pointer goes on beside the window, next to the place (per cent of the screen).
    void LetMouseOut(float x, float y);

    // Gives everything that was done since the last time to the handler. Without a handler it stays where it
    // is and the result is a failure. Alt and F4 together destroy the window.
    HRESULT ReadEvents();

    struct Held {
        std::bitset<256> keys; // by scan codes
        std::bitset<8> mouseButtons;
        std::bitset<32> controllerButtons;
        std::array<std::int32_t, 4> hats{-1, -1, -1, -1}; // as read: hundredths of a degree, or centred
        std::array<std::optional<float>, 8> axes;         // from -1 to 1, once they have been moved
    };
    const Held& GetHeld() const { return held; } // as far as events were read

    bool HasController() const { return controller != nullptr; }

    // Effect 0 is a single pulse; effect 1 shakes while it is asked for in each frame. The gain: 0 to 1.
    void PlayForceFeedback(int effect, bool on, float gain);

private:
    std::vector<InputRecord> Read(InputDevice* device);
    void ForgetButtons();
    void ReadMouse();
    bool ReadKeyboard(); // false when it closed the window
    void ReadController();
    void FindController();
    void StepShake();
    void Deliver(std::uint32_t type, std::int32_t index, float value);

    Window& window;
    std::unique_ptr<InputDevice> mouse, keyboard, controller;
    std::unique_ptr<ForceEffect> pulse, shake; // of the controller; they go before it
    float mouseDivisor = 3;
    Held held;

    bool shaking = false;
    bool shakePhase = false;
    int shakeX = 1, shakeY = 0;
    std::uint32_t lastShake = 0; // milliseconds
};
