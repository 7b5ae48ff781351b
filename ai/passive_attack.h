#pragma once

#include "ai/ai_ship_task.h"
#include "objects/object_reference.h"

// Stays where it is, turns to one target and fires.
//
//   "Target"     its name
//   "MissAngle"  how far it aims beside it at most, degrees
class PassiveAttack final : public AIShipTask {
public:
    using AIShipTask::AIShipTask;
    ~PassiveAttack() override;

    const char* GetTypeName() const override { return "PassiveAttack"; }
    bool Step() override;

private:
    void Describe(TaskRecord& record) override;
    void Complete(const char* reason);
    void Shoot(const LiveObject& target, const N5mVector& way);

    ObjectRefEx target;
    float missAngle = 5;
    float sinceWeapons = 0; // seconds
};
