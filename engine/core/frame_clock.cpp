/*
 * Turns clock readings into frame times: BeginTick takes the reading, and EndTick measures from
 * the previous one, limits the result and adds it to the game time.
 */
#include "engine/core/frame_clock.h"

#include "platform/clock.h"

#include <utility>

double N5aClockSeconds() { return ClockSeconds(); }

void FrameClock::BeginTick(double now) {
    if (std::exchange(standsStill, false))
        previous = now - static_cast<double>(frameTime); // as long as the last one before
    if (ticks++ == 0)
        previous = now;
    current = now;
}

void FrameClock::EndTick() {
    frameTime = static_cast<float>(current - previous);
    // A fixed step skips the limits. Otherwise a first tick measures 0 and counts as 0.001, and a
    // 2 second hitch counts as 0.3.
    if (fixedStepMode)
        frameTime = fixedStep;
    else if (frameTime > 0.3f)
        frameTime = 0.3f;
    else if (frameTime == 0)
        frameTime = 0.001f;
    previous = current;
    gameTime += frameTime;
    CountFrame();
}

void FrameClock::CountFrame() {
    ++countedFrames;
    countedTime += frameTime;
    if (frameTime >= 1)
        framesPerSecond = 0;
    else if (countedTime > 0.5f)
        framesPerSecond = static_cast<float>(countedFrames) / countedTime;
    else
        return;
    countedFrames = 0;
    countedTime = 0;
}
