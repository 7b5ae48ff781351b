#pragma once

#include "ai/ai_ship_task.h"

// "AutoLanding": puts the ship down where it is, lets it hover, or brings it down to where it can.
class AutoLanding final : public AIShipTask {
public:
    enum Action : int { Undecided = 0, Land = 1, Hover = 2, Descend = 3 };

    using AIShipTask::AIShipTask;
    ~AutoLanding() override;

    const char* GetTypeName() const override { return "AutoLanding"; }
    bool Step() override;

    Action GetAction() const { return action; }
    void ToggleAction(); // from landing to hovering and back

private:
    void Describe(TaskRecord& record) override;
    Action Decide() const;
    void Sink();

    Action action = Undecided;
    float blockedFor = 0, leavesFor = 0; // seconds
    double blockedAt = 0;                // metres from the location's centre
    bool leavesToLeft = true;            // the last time; it begins to the right
};
