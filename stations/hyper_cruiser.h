#pragma once

#include "effects/jump_flash.h"
#include "stations/cruiser.h"

#include <optional>

// A cruiser that can jump into another location. Light spreads round it and it is gone; out of another flash
// it comes where it wanted to go. Meanwhile nobody can see, hit or aim at it. A saved game finishes its jump.
class HyperCruiser final : public Cruiser {
public:
    using Cruiser::Cruiser;

    struct Goal {
        N5String location;
        TVector<double> position; // metres from its centre
        bool onGround = false;
        double altitude = 0;   // metres, for one on the ground
        bool withFlash = true; // that is seen there, too
    };
    // At once when nobody would see the flash, and out of the middle of another jump.
    void Jump(const Goal& newGoal);
    void AbortFlash(); // it is there, or leaves now

    // Where the mission shall take it now. Once.
    std::optional<Goal> TakeGoal();
    void Arrive(); // the new object comes out of a flash as soon as it has its model

    bool IsPresent() const { return present; }

    void Update() override;
    void SaveToDescription() override;
    void Render(DWORD flags, DrawExtra extra) override;
    void RenderEffects() override;
    int GetTargetCount() const override { return present ? Cruiser::GetTargetCount() : 0; }
    int GetTargetGroupByName(std::string_view name) const override {
        return present ? Cruiser::GetTargetGroupByName(name) : int{None};
    }

private:
    bool IsThere() const override { return present && Cruiser::IsThere(); }
    bool HasModel() const { return GetModelNode() && !IsInstantiating(); }
    void Begin(JumpFlash::Kind kind);
    void ResumeSavedJump();
    void MoveFlashOn();

    std::optional<Goal> goal;
    std::optional<JumpFlash> flash;
    double flashTime = 0; // seconds since it began
    bool present = true;
    bool arrives = false; // and waits for its model
    bool leaves = false;  // with the next frame
};
