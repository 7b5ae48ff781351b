/*
 * Keeps an object's motion, mass and collected forces, and its ties to a solver and to the
 * collidable it rests on. Impulses pass through the two velocity setters, which turn away unusable
 * numbers. Forces only add up here, turned into the frame that each sum is kept in. Solver and
 * collidable know the object too, so both ties are undone before it goes.
 */
#include "objects/physics/physical_object.h"

#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physics_solver.h"

PhysicalObject::PhysicalObject(GameScene& game, const char* taskName, std::uint32_t priority)
    : LiveObject(game, taskName, priority) {}

PhysicalObject::~PhysicalObject() {
    LeavePhysics();
    if (collidable)
        collidable->RemoveAttached(*this);
}

void PhysicalObject::LeavePhysics() {
    // Each call takes out one entry and the solver pointer is cleared with the last, so an object
    // registered twice goes round twice.
    while (solver)
        solver->RemovePhysicalObject(this);
}

// ---- Motion

void PhysicalObject::SetVelocity(const N5mVector& newVelocity) {
    constexpr float fastest = 1'000'000;
    // The speed is stored beside the velocity and must change with it, as IsMoving and
    // IsAlmostStill go by it.
    speed = newVelocity.Length();
    const bool sane = speed <= fastest; // false for what is no number, too
    velocity = sane ? newVelocity : N5mVector{};
    if (!sane)
        speed = 0;
}

void PhysicalObject::SetAngularVelocity(const N5mVector& newVelocity) {
    const auto finite = [](float component) { return std::isfinite(component) ? component : 0; };
    angularVelocity = {finite(newVelocity.x), finite(newVelocity.y), finite(newVelocity.z)};
}

void PhysicalObject::ApplyImpulse(const N5mVector& velocityChange, const N5mVector& angularVelocityChange) {
    SetVelocity(velocity + velocityChange);
    SetAngularVelocity(angularVelocity + angularVelocityChange);
}

bool PhysicalObject::IsMoving() const { return speed > 0.0001f || angularVelocity.Length() > 1e-9f; }

bool PhysicalObject::IsAlmostStill() const { return speed < 5.1f && angularVelocity.Length() < 0.5f; }

N5mVector PhysicalObject::GetMotion() const {
    if (physicsEnabled)
        return GetExtraVelocity() + velocity;
    constexpr float pause = 0.5f; // news of other machines' ships don't come in every frame
    return travel.standsFor < pause ? velocity : N5mVector{};
}

// ---- Mass

void PhysicalObject::SetInertia(const N5mMatrix& newInertia, const N5mMatrix& newInverse) {
    inertia = newInertia;
    inverseInertia = newInverse;
}

void PhysicalObject::SetSphereInertia(float sphereRadius) {
    // Two fifths of mass times radius squared: mass 10 and radius 2 give 16. A later change of
    // mass doesn't reach the inertia until this is called again.
    const float moment = 0.4f * GetMass() * sphereRadius * sphereRadius;
    inertia.Scaling(moment, moment, moment);
    N5mMatrix::Inverse(inverseInertia, inertia);
}

// ---- Forces

void PhysicalObject::AddBodyForceAtPoint(const N5mVector& bodyForce, const N5mVector& bodyPoint) {
    force += ToWorld(GetOrientation(), bodyForce);
    torque += Cross(bodyPoint, bodyForce);
}

void PhysicalObject::AddWorldForceAtPoint(const N5mVector& worldForce, const N5mVector& bodyPoint) {
    force += worldForce;
    // The point is in the object's frame already, so only the force has to be turned.
    torque += Cross(bodyPoint, ToBody(GetOrientation(), worldForce));
}

void PhysicalObject::AddWorldTorque(const N5mVector& worldTorque) {
    torque += ToBody(GetOrientation(), worldTorque);
}

// ---- Collisions

void PhysicalObject::GetCollisionPoint(int index, const N5mVector& offset, N5mVector& anchor,
                                       N5mVector& start, N5mVector& end) const {
    anchor = collisionPoints[static_cast<std::uint32_t>(index)];
    start = anchor + offset;
    // While it rests on something, the segment goes as far beyond the anchor as it began before
    // it: an offset of length 2 makes it 4 long, not 2.
    end = collidable ? anchor - offset : anchor;
}

void PhysicalObject::SetCollidable(Collidable* newCollidable) {
    if (newCollidable == collidable || (newCollidable && newCollidable == dynamic_cast<Collidable*>(this)))
        return;
    Collidable* const before = collidable;
    if (before)
        before->RemoveAttached(*this);
    collidable = newCollidable;
    if (collidable)
        collidable->AddAttached(*this);
    // The old and the new collidable have been told by now, so the hooks see the finished change.
    // Going straight from one to another calls only this one.
    OnCollidableChanged();
    if (before && !collidable)
        OnDetached();
    else if (!before && collidable)
        OnAttached();
}
