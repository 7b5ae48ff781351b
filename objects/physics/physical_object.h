#pragma once

#include "engine/core/matrix.h"
#include "objects/live_object.h"
#include "objects/physics/collision_kinds.h"
#include "objects/physics/ray_hit.h"

class Collidable;
class PhysicsSolver;

// An object that moves under the physics solver. Velocity and force are given in the location, everything
// about turning in the object's own frame: X right, Y up, Z forward.
class PhysicalObject : public LiveObject {
public:
    static constexpr int NoGroup = 0;

    PhysicalObject(GameScene& game, const char* taskName, std::uint32_t priority);
    ~PhysicalObject() override;

    // ---- Motion

    const N5mVector& GetVelocity() const { return velocity; } // metres per second
    void SetVelocity(const N5mVector& newVelocity);           // one beyond a million stops the object
    float GetSpeed() const { return speed; }
    const N5mVector& GetAngularVelocity() const { return angularVelocity; } // radians per second
    void SetAngularVelocity(const N5mVector& newVelocity);
    virtual void ApplyImpulse(const N5mVector& velocityChange, const N5mVector& angularVelocityChange);
    virtual bool IsMoving() const;
    virtual bool IsAlmostStill() const;
    virtual bool IsOnTop() const { return false; } // of something too narrow for its points
    virtual N5mVector GetUpVector() const { return {0, 0, 1}; }
    // It has hung on something for long: the solver backs it out for a second, whatever is in its way.
    virtual bool WantsOut(N5mVector& /*velocity*/) { return false; }
    // How fast others meet it. One that is held in place stands still, whatever it did before.
    N5mVector GetMotion() const;

    // Seconds that the solver's step still lasts when the object is pushed in it.
    float GetRestOfStep() const { return travel.rest; }

    // Added by the solver to the motion of a step: a velocity, and what does not depend on the step's length.
    virtual N5mVector GetExtraVelocity() const { return {}; }
    virtual N5mVector GetExtraRotation() const { return {}; }
    virtual TVector<double> GetExtraDisplacement() const { return {}; }

    // ---- Mass

    virtual float GetMass() const { return mass; }
    void SetMass(float newMass) { mass = newMass; }
    const N5mMatrix& GetInertia() const { return inertia; }
    const N5mMatrix& GetInverseInertia() const { return inverseInertia; }
    void SetInertia(const N5mMatrix& newInertia, const N5mMatrix& newInverse);
    void SetSphereInertia(float sphereRadius); // of a solid sphere of its mass

    // ---- Forces, collected until the solver's next sub-step

    const N5mVector& GetForce() const { return force; }
    void SetForce(const N5mVector& newForce) { force = newForce; }
    const N5mVector& GetTorque() const { return torque; }
    void SetTorque(const N5mVector& newTorque) { torque = newTorque; }
    void AddTorque(const N5mVector& more) { torque += more; }
    void AddBodyForceAtPoint(const N5mVector& bodyForce, const N5mVector& bodyPoint);
    void AddWorldForceAtPoint(const N5mVector& worldForce, const N5mVector& bodyPoint);
    void AddWorldTorque(const N5mVector& worldTorque);

    // ---- The solver's step: before its sub-steps, after them

    virtual bool UpdateControls(float /*time*/) { return false; } // true asks for sub-steps of 0.05 s at most
    virtual void ResetControls(float /*time*/) {}

    bool IsPhysicsEnabled() const { return physicsEnabled; }
    void SetPhysicsEnabled(bool on) { physicsEnabled = on; }
    PhysicsSolver* GetSolver() const { return solver; }
    void LeavePhysics(); // ends its registration with the solver, if there is one
    void LeaveSolver() override { LeavePhysics(); }

    // ---- Collisions

    // The members of a group don't collide with each other.
    int GetPhysicalGroup() const { return physicalGroup; }
    virtual void SetPhysicalGroup(int group) { physicalGroup = group; }
    virtual CollisionKinds GetCollisionMask() const { return AllCollisionKinds; } // what its points can meet

    TArray<N5mVector>& GetCollisionPoints() { return collisionPoints; }
    int GetCollisionPointCount() const override { return static_cast<int>(collisionPoints.Count()); }
    void GetCollisionPoint(int index, const N5mVector& offset, N5mVector& anchor, N5mVector& start,
                           N5mVector& end) const override;

    // Before the solver answers a contact, which both objects are told of. False: neither is pushed, and
    // whose turn it is stays where it is for this step. Neither may be deleted here.
    virtual bool OnCollision(const N5mVector& /*impactVelocity*/, const RayHit& /*hit*/) { return true; }

    // ---- What it rests on

    Collidable* GetCollidable() const { return collidable; }
    bool HasCollidable() const { return collidable != nullptr; }
    void SetCollidable(Collidable* newCollidable);
    virtual void OnCollidableChanged() {} // before the two others
    virtual void OnAttached() {}
    virtual void OnDetached() {}

private:
    friend class PhysicsSolver;
    friend class ArcadeSolver;

    // What the solver knows of its way.
    struct Travel {
        // Of its collision points in this step. The next way begins where they have got to, to the last
        // digit: else rounding would put some of them behind what they have met.
        TArray<TVector<double>> starts, ends;
        TVector<double> position; // that the ends belong to
        N5mQuaternion orientation;
        float rest = 0;              // seconds of the step after its last contact
        TVector<double> way;         // of its middle in this step, as far as it is known
        bool isClear = true;         // nothing is in that
        bool done = true;            // it has gone there, or is held
        float standsFor = 1;         // seconds since the one that holds it has moved it
        bool isNearRest = false;     // enough points are next to what they met
        Collidable* below = nullptr; // what that is
    } travel;

    N5mVector velocity;
    N5mVector angularVelocity;
    N5mVector force;
    N5mVector torque;
    N5mMatrix inertia;
    N5mMatrix inverseInertia;
    float mass = 1;
    float speed = 0;
    Collidable* collidable = nullptr;
    bool physicsEnabled = true;
    int physicalGroup = NoGroup;
    TArray<N5mVector> collisionPoints;
    PhysicsSolver* solver = nullptr;
};
