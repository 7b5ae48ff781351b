#pragma once

#include "objects/physics/collidable.h"

class ArtificialObject;
class dmLocationObject;

// The body of a placed object: ships and shots meet the volumes of its model. The object derives from it and
// hands itself over.
class SolidBody : public Collidable {
public:
    bool GetBounds(TVector<double>& centre, double& radius) const override;
    bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                     CollisionKinds kinds) override;
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override;
    CollisionKinds GetCollisionKind() const override;

protected:
    explicit SolidBody(ArtificialObject& object)
        : object(object) {}

    bool IsThere() const; // with its model, and for some time to come
    // Whether a hit is one on this body; if so, the damage that it does.
    bool IsHitBy(const WeaponHit& hit) const { return hit.struck == this && hit.weapon && IsThere(); }
    static float GetDamage(const WeaponHit& hit);

private:
    ArtificialObject& object;
};

// Scripts hear "ObjectDestroyed". Whoever did it may be null.
void PostObjectDestroyed(dmLocationObject& record, const StaticObject* destroyer);

// It has been destroyed: it leaves its location for good, and scripts hear of it.
void EndObject(ArtificialObject& object, const StaticObject* destroyer);
