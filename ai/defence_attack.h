#pragma once

#include "ai/discrete_attack.h"

// Flies beside somebody and fights whoever attacks him, or the escort itself, as long as that doesn't lead
// too far away.
//
//   "Protected"     the name of what it escorts
//   "Displacement"  its place there, from 1 up; without it the next free one
class DefenceAttack : public DiscreteAttack {
public:
    using DiscreteAttack::DiscreteAttack;

    const char* GetTypeName() const override { return "Defend"; }
    bool Step() override;
    std::string GetDebugText() const override;

private:
    void Describe(TaskRecord& record) override;
    LiveObject* SelectTarget(bool& decided) override;
    bool ChoosesItself() const override { return true; }
    void PostCompletionEvent() override {} // there may be more attackers

    void FindPlace();
    TVector<double> GetPlace() const;
    void Escort();

    ObjectRefEx escorted;
    int place = 0; // 0: it has none yet
    float sinceCheck = 0;
    float sinceLook = 0;
};
