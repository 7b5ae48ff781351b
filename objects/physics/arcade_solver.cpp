/*
 * Turns forces and torques into velocities for every object that isn't loading, then lets the ways
 * move objects with them.
 */
#include "objects/physics/arcade_ways.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"

#include <algorithm>

ArcadeSolver::ArcadeSolver()
    : ways(std::make_unique<Ways>(*this)) {}

// Defaulted here, where Ways is complete, as its unique_ptr needs.
ArcadeSolver::~ArcadeSolver() = default;

void ArcadeSolver::Step(float time) {
    const Stepping stepping(*this);
    const std::uint32_t count = objects.Count();
    for (std::uint32_t i = 0; i < count; ++i)
        if (objects[i].object && !objects[i].object->IsLoading())
            Accelerate(*objects[i].object, time);
    if (time > 0) // else the game stands still
        ways->Step(time);
}

void ArcadeSolver::Accelerate(PhysicalObject& object, float time) {
    constexpr float shortest = 0.0001f;
    // Forces gathered meanwhile are dropped, or they would all act at once when physics returns.
    if (!object.IsPhysicsEnabled()) {
        object.SetForce({});
        object.SetTorque({});
        return;
    }
    const bool divides = object.UpdateControls(time);
    for (float left = time; left >= shortest;) {
        // With division, 0.12 seconds become 0.05, 0.05 and 0.02. A rest below 0.0001 is left out.
        const float step = divides ? std::min(left, 0.05f) : left;
        left -= step;
        object.UpdateSprings(step);
        object.SetVelocity(object.GetVelocity() + object.GetForce() * (1 / object.GetMass()) * step);
        const N5mVector& spin = object.GetAngularVelocity();
        N5mVector momentum, acceleration;
        // Cross(spin, momentum) is the gyroscopic part: a body with unequal inertia changes its
        // spin even without torque.
        spin.TransformPoint(momentum, object.GetInertia());
        (object.GetTorque() - Cross(spin, momentum)).TransformPoint(acceleration, object.GetInverseInertia());
        object.SetAngularVelocity(spin + acceleration * step);
        // Used up by this slice; the next one starts with what UpdateSprings adds.
        object.SetForce({});
        object.SetTorque({});
    }
    object.ResetControls(time);
}
