#pragma once

#include "engine/core/arrays.h"
#include "engine/core/vector.h"
#include "objects/physics/collision_kinds.h"
#include "objects/physics/ray_hit.h"

class LiveObject;
class PhysicalObject;
class PhysicsSolver;
class Weapon;
struct dmWeaponInfo;

// Takes part in collisions: what shots, rays, sweeps and moving objects can meet. Main thread only.
class Collidable {
public:
    struct WeaponHit {
        LiveObject* attacker = nullptr;
        Weapon* weapon = nullptr;
        TVector<double> point;
        float damage = 0;
        N5mVector normal = {};              // of unit length, out of what was struck
        const dmWeaponInfo* type = nullptr; // of the weapon
    };

    // What a swept sphere met, as a sphere to fly around.
    struct SweepHit {
        TVector<double> point{};
        TVector<double> centre;
        float radius = 0;
        N5mVector normal{};
        Collidable* collidable = nullptr;
    };

    struct Sweep {
        TVector<double> start;
        TVector<double> end;
        LiveObject* steered = nullptr;
        float radius = 0;
        const TArray<TVector<double>>* keepClear = nullptr; // points that must stay reachable
    };

    // True for a collidable that a sweep passes by.
    class SphereCollisionFilter {
    public:
        virtual bool Skips(Collidable& collidable) = 0;

    protected:
        ~SphereCollisionFilter() = default;
    };

    static TArray<Collidable*> CollidableArray; // all of them, in the order in which they were made

    Collidable();
    virtual ~Collidable(); // whatever rests on it is detached
    Collidable(const Collidable&) = delete;
    Collidable& operator=(const Collidable&) = delete;

    // A sphere that holds all of it: the solver asks it only about what comes near. False: it may be met
    // anywhere.
    virtual bool GetBounds(TVector<double>& /*centre*/, double& /*radius*/) const { return false; }
    virtual bool CollidesWith(PhysicalObject& /*object*/) { return true; }
    virtual bool TestSegment(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                             CollisionKinds kinds) = 0;
    virtual bool TestSphere(const Sweep& /*sweep*/, SweepHit& /*hit*/) { return false; }
    virtual CollisionKinds GetCollisionKind() const { return AllCollisionKinds; }
    virtual void OnHit(const WeaponHit& /*hit*/) {} // it was struck
    virtual void OnShotLanded() {}                  // its own weapon has hit something
    virtual bool SkipInSweeps() const { return false; }
    // Of ground that tilts what stands on it.
    virtual const N5mMatrix* GetGroundMatrix() const { return nullptr; }

    bool IsEnabled() const { return enabled; } // the solver passes by others, as do shots by ships
    void SetEnabled(bool on) { enabled = on; }

    // What rests on it. PhysicalObject::SetCollidable keeps the list.
    const TArray<PhysicalObject*>& GetAttached() const { return attached; }
    void AddAttached(PhysicalObject& object);
    void RemoveAttached(PhysicalObject& object);

    bool IsInCollisions() const { return solver; } // registered with one
    void LeaveCollisions();                        // ends its registration with the solver, if there is one

    // The nearest hit among all but one. A miss leaves the record alone.
    static bool RayCastAll(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                           Collidable* skipped, CollisionKinds kinds);
    static bool SphereCastAll(const Sweep& sweep, SweepHit& hit, SphereCollisionFilter* filter = nullptr);

private:
    friend class PhysicsSolver;

    TArray<PhysicalObject*> attached;
    PhysicsSolver* solver = nullptr;
    bool enabled = true;
};
