#pragma once

#include "ai/task_fly_to.h"

// What all tasks that land have in common: over the place the ship stands still and sinks until it touches.
class TaskTouchDown : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;
    ~TaskTouchDown() override;

protected:
    void HoldStill(); // all engines off but the brakes
    // True when it is down, or as good as down. Scripts hear of it.
    bool Sink(bool isThrough = false);
    void StopSinking(); // the player's engines do what they were asked for until it is taken back
};
