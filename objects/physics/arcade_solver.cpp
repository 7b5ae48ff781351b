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
    // In a heap nobody finds a way without pushing all others. What can't be answered in time waits for a
    // step, and somebody else begins with the next one.
    const bool wasHeap = contactsLeft == 0;
    firstToGo = wasHeap && count > 0 ? (firstToGo + 1) % count : 0;
    contactsLeft = 100 + 3 * count;
    // One that is pushed may get in the way of those who have found theirs. Whoever waits stops those behind
    // him.
    constexpr std::uint32_t mostRounds = 8;
    for (std::uint32_t round = 0; round < (contactsLeft > 0 ? mostRounds : count); ++round)
        for (std::uint32_t i = 0; i < count; ++i)
            if (const std::uint32_t at = (firstToGo + i) % count;
                isReady(at) && !objects[at].object->travel.isClear)
                FindWay(*objects[at].object, time);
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
