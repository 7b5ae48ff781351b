#pragma once

#include <algorithm>

// The engine channels of a ship.
enum EngineChannel : int {
    FwdPlanetary,
    FwdOrbital,
    RevPlanetary,
    RevOrbital,
    PitchUp,
    PitchDown,
    RollLeft,
    RollRight,
    YawLeft,
    YawRight,
    EngineUp,
    EngineDown,
    EngineLeft,
    EngineRight,
    EngineChannelCount,
};

constexpr bool IsOrbitalEngineChannel(int channel) { return channel == FwdOrbital || channel == RevOrbital; }

// What a ship's type says of one channel.
struct EngineSettings {
    float maximum = 1;
    float acceleration = 1; // seconds from nothing to the maximum
    float delay = 0;        // seconds that it must be held before it starts
    float fuelUse = 1e-7f;
};

// One channel at work. What the flight model makes of its current value depends on the physics mode: a speed
// or a turning strength in the arcade mode, a force in the simulator.
struct ShipEngine {
    bool on = false;      // fires in this frame
    bool request = false; // fires in every frame until it is taken back

    // An analogue control gives a fraction of the maximum instead.
    bool followsCommanded = false;
    float commanded = 0;

    float current = 0;
    float maximum = 0;     // what damage and lack of fuel leave of the base maximum
    float baseMaximum = 0; // that of the type
    float powerFactor = 1;
    float acceleration = 1;
    float delay = 0;
    float delayTimer = 0; // seconds held so far
    float fuelUse = 0;
    bool working = true; // while it isn't, the flight model leaves the current value to others

    float GetThrustFraction() const { return maximum > 0.01f ? current / maximum : 0; }
    // Of a channel that must be held before it starts: how much of that is over, and 1 while it works.
    float GetReadiness() const {
        return GetThrustFraction() > 0.00001f ? 1
               : delay > 0                    ? std::clamp(delayTimer / delay, 0.0f, 1.0f)
                                              : 0;
    }

    // How far the current value gets in a time, when the acceleration holds for this range.
    float Change(float time, float range) const {
        return acceleration > 0 ? range * time / acceleration : range;
    }
    float Change(float time) const { return Change(time, maximum); }

    void Rise(float change, float limit) { current = std::min(current + change, limit); }
    void Fall(float change) { current = std::max(current - change, 0.0f); }
    void MoveTo(float target, float change) {
        current = std::clamp(target, current - change, current + change);
    }

    // Goes where an analogue control wants it.
    void FollowCommand(float time, float change) {
        const float target = commanded * maximum;
        if (target > 0 && current < 0.01f && delayTimer < delay)
            delayTimer += time;
        else
            MoveTo(target, change);
    }

    // True as long as a channel that was off has not been held for its delay. Counts the time.
    bool IsStarting(float time, float delayFactor = 1) {
        if (delayTimer > delay * delayFactor || current > 0.01f)
            return false;
        delayTimer += time;
        return true;
    }
    void ForgetDelay(float time) { delayTimer = std::max(delayTimer - time, 0.0f); }
};
