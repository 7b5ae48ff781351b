#pragma once

#include "objects/model_animations.h"
#include "stations/deposit.h"
#include "stations/solid_body.h"

// A rig that drills for metal on a deposit. It unfolds its supports and its mast, works, and folds again.
class GeoBur : public DepositObject, public SolidBody, private ModelAnimations::Callbacks {
public:
    explicit GeoBur(GameScene& game);
    ~GeoBur() override {
        LeaveList();
        Unload();
    }

    void SetState(State newState) override; // ignored until it is loaded
    void Update() override;
    void Render(DWORD flags, DrawExtra extra) override;
    void LeaveSolver() override { LeaveCollisions(); }

private:
    bool HoldsWhatIsInside() const override { return false; } // a ship on which it unfolds
    N5tNode& FindSolidPart(N5tNode& model, const RayHit& hit) const override {
        return FindColumn(model, hit);
    }
    void OnAnimationFinished(ModelAnimations::Animation& animation) override;
    float StopAt(const char* name);

    ModelAnimations animations;
};
