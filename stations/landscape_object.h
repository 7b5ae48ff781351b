#pragma once

#include "interiors/room_picking.h"
#include "objects/artificial_object.h"
#include "stations/solid_body.h"

// A building or a wreck on the ground. Shots can't hurt it, and pilots don't look out for it.
class LandscapeObject : public ArtificialObject, public SolidBody {
public:
    explicit LandscapeObject(GameScene& game)
        : ArtificialObject(game)
        , SolidBody(static_cast<ArtificialObject&>(*this)) {}
    ~LandscapeObject() override { LeaveList(); }

    void LeaveSolver() override { LeaveCollisions(); }
    bool SkipInSweeps() const override { return true; }
    bool TestSphere(const Sweep&, SweepHit&) override { return false; }

protected:
    bool HoldsWhatIsInside() const override { return false; }
    void AddToScene(Prototype* prototype) override {
        const RoomTextures textures; // it is seen from near by, too
        ArtificialObject::AddToScene(prototype);
    }
};
