#pragma once

#include "objects/physics/collidable.h"
#include "objects/physics/physical_object.h"

class Weapons;

// A rocket as others meet it: it can be shot, and pilots and fuses see it. Its launcher moves it, and lets it
// explode once it was hit: whoever shot it is still at work then.
class RocketProxy final : public Collidable, public PhysicalObject {
public:
    // With a record, on the side of the carrier, others know of it, too.
    RocketProxy(Weapons& launchers, bool hasRecord);
    ~RocketProxy() override;

    bool IsHit() const { return isHit; }
    bool IsOf(const Weapons& set) const { return &set == &launchers; }
    void Follow(const TVector<double>& place, const N5mVector& velocity, float radius);

    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    void OnHit(const WeaponHit& hit) override;

private:
    const Weapons& launchers; // of its carrier, whose shots pass by
    float size = 1;           // metres, its radius
    bool isHit = false;
};
