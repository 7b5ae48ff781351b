#pragma once

#include <cstdint>

// Seconds from the machine's finest clock, for measuring spans of time.
double N5aClockSeconds();

// The time that the game sees. A frame's length is known when its tick ends: the tasks of a tick see the time
// between the two ticks before, what runs after them sees the time since the previous tick.
class FrameClock {
public:
    float frameTime = 0.01f; // seconds, at most 0.3, never 0
    double gameTime = 0;     // the sum of all frame times
    float framesPerSecond = 0;
    std::uint32_t ticks = 0;

    bool fixedStepMode = false; // every frame lasts fixedStep, whatever the clock says
    float fixedStep = 0.05f;

    void BeginTick(double now);
    void EndTick();
    void StandStill() { standsStill = true; } // until the next tick: nothing of it counts
    bool StandsStill() const { return standsStill; }

private:
    void CountFrame();

    double current = 0;
    double previous = 0;
    bool standsStill = false;
    std::uint32_t countedFrames = 0;
    float countedTime = 0;
};
