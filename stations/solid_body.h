#pragma once

#include "objects/physics/collidable.h"

#include <vector>

class ArtificialObject;
class N5String;
class N5tNode;
class dmLocationObject;

// The body of a placed object: ships and shots meet the volumes of its model. While it has none, they meet
// the spheres that its description may have. The object derives from it and hands itself over.
//
//   [Collision]
//   Sphere1X=0              the list begins with 1
//   Sphere1Y=0
//   Sphere1Z=10
//   Sphere1Radius=110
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

    virtual bool HoldsWhatIsInside() const { return true; } // false: it gets out
    virtual N5tNode& FindSolidPart(N5tNode& model, const RayHit& /*hit*/) const { return model; }
    static N5tNode& FindColumn(N5tNode& model, const RayHit& hit);

    void ReadSpheres(const N5String& file); // on the loader thread
    virtual bool IsThere() const;           // and for some time to come
    // Whether a hit is one on this body; if so, the damage that it does.
    bool IsHitBy(const WeaponHit& hit) const { return hit.weapon && IsThere(); }
    static float GetDamage(const WeaponHit& hit);

private:
    struct Sphere {
        N5mVector centre;
        float radius = 0;
    };
    N5tNode* GetModel() const; // null as long as it is being made
    bool HasSpheres() const;
    TVector<double> PlaceOf(const Sphere& sphere) const;
    bool TestSpheres(const TVector<double>& start, const TVector<double>& end, RayHit& hit) const;

    ArtificialObject& object;
    std::vector<Sphere> spheres;
};

// Scripts hear "ObjectDestroyed". Whoever did it may be null.
void PostObjectDestroyed(dmLocationObject& record, const LiveObject* destroyer);

// It has been destroyed: it leaves its location for good, and scripts hear of it.
void EndObject(ArtificialObject& object, const LiveObject* destroyer);
