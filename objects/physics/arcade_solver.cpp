#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "objects/physics/physics_solver.h"

#include <algorithm>

void ArcadeSolver::Step(float time) {
    const Stepping stepping(*this);
    const auto isReady = [&](std::uint32_t i) {
        return objects[i].object && !objects[i].object->IsLoading();
    };
    const std::uint32_t count = objects.Count();
    for (std::uint32_t i = 0; i < count; ++i)
        if (isReady(i))
            Accelerate(*objects[i].object, time);
    if (time <= 0)
        return; // the game stands still
    PlanWays(time);
    constexpr int mostRounds = 8; // one that is pushed may get in the way of those who have found theirs
    for (int round = 0; round < mostRounds; ++round)
        for (std::uint32_t i = 0; i < count; ++i)
            if (isReady(i) && !objects[i].object->travel.isClear)
                FindWay(*objects[i].object, time);
    for (std::uint32_t i = 0; i < count; ++i)
        if (isReady(i))
            Go(*objects[i].object, time);
}

// ---- Forces

void ArcadeSolver::Accelerate(PhysicalObject& object, float time) {
    constexpr float shortest = 0.0001f;
    if (!object.IsPhysicsEnabled()) {
        object.SetForce({});
        object.SetTorque({});
        return;
    }
    const bool divides = object.UpdateControls(time);
    for (float left = time; left >= shortest;) {
        const float step = divides ? std::min(left, 0.05f) : left;
        left -= step;
        object.UpdateSprings(step);
        object.SetVelocity(object.GetVelocity() + object.GetForce() * (1 / object.GetMass()) * step);
        const N5mVector& spin = object.GetAngularVelocity();
        N5mVector momentum, acceleration;
        spin.TransformPoint(momentum, object.GetInertia());
        (object.GetTorque() - Cross(spin, momentum)).TransformPoint(acceleration, object.GetInverseInertia());
        object.SetAngularVelocity(spin + acceleration * step);
        object.SetForce({});
        object.SetTorque({});
    }
    object.ResetControls(time);
}
