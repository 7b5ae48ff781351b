#pragma once

#include "ai/discrete_attack.h"

// Shoots down the rockets of somebody, until he is gone.
//
//   "Emmitor"  his name
class RocketAttack final : public DiscreteAttack {
public:
    using DiscreteAttack::DiscreteAttack;

    const char* GetTypeName() const override { return "RocketAttack"; }
    bool Step() override;
    std::string GetDebugText() const override;

private:
    void Describe(TaskRecord& record) override;
    LiveObject* SelectTarget(bool& decided) override;
    bool ChoosesItself() const override { return true; }
    void PostCompletionEvent() override {} // there may be more rockets

    ObjectRefEx emitter;
};
