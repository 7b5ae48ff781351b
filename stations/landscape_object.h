#pragma once

#include "effects/room_picking.h"
#include "objects/artificial_object.h"
#include "stations/solid_body.h"

#include <optional>

// A building or a wreck on the ground, or something that drifts in space. Shots can't hurt it. Pilots look
// out only for what drifts.
class LandscapeObject : public ArtificialObject, public SolidBody {
public:
    explicit LandscapeObject(GameScene& game)
        : ArtificialObject(game)
        , SolidBody(static_cast<ArtificialObject&>(*this)) {}
    ~LandscapeObject() override { LeaveList(); }

    void LeaveSolver() override { LeaveCollisions(); }
    bool SkipInSweeps() const override { return IsOnGround(); }
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override {
        return !IsOnGround() && SolidBody::TestSphere(sweep, hit);
    }

protected:
    bool HoldsWhatIsInside() const override { return false; }
    void AddToScene(Prototype* prototype) override {
        std::optional<RoomTextures> textures; // what stands on the ground is seen from near by, too
        if (IsOnGround())
            textures.emplace();
        ArtificialObject::AddToScene(prototype);
    }
};
