#include "objects/physics/contact_response.h"

#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physical_object.h"

namespace {

N5mVector Unit(const N5mVector& vector) {
    N5mVector unit;
    return N5mVector::Normalize(unit, vector);
}

// The normal on the side from which the point comes. One that stands almost upright on the motion may point
// to either side by rounding alone: it only loses what is next to nothing.
N5mVector FaceMotion(const N5mVector& normal, const N5mVector& motion) {
    constexpr float nothing = 0.001f;
    if (motion.DotWith(normal) < 0)
        return normal;
    if (std::abs(normal.DotWith(Unit(motion))) >= nothing)
        return -normal;
    const auto clean = [](float component) { return std::abs(component) < nothing ? 0 : component; };
    return Unit({clean(normal.x), clean(normal.y), clean(normal.z)});
}

N5mVector Velocity(const PhysicalObject& object) {
    return object.IsPhysicsEnabled() ? object.GetExtraVelocity() + object.GetVelocity() : N5mVector{};
}

// What a moment, given in the location's frame, makes of a body's turning: in the same frame.
N5mVector TurnedBy(const PhysicalObject& body, const N5mVector& moment) {
    N5mVector turn = ToBody(body.GetOrientation(), moment);
    return ToWorld(body.GetOrientation(), turn.TransformPointSelf(body.GetInverseInertia()));
}

// What a body's turning takes of a push along the normal, beside its mass.
float TurningShare(const PhysicalObject& body, const N5mVector& arm, const N5mVector& normal) {
    return normal.DotWith(Cross(TurnedBy(body, Cross(arm, normal)), arm));
}

void Push(PhysicalObject& body, const N5mVector& arm, const N5mVector& push) {
    body.ApplyImpulse(push * (1 / body.GetMass()),
                      ToBody(body.GetOrientation(), TurnedBy(body, Cross(arm, push))));
}

} // namespace

ContactAnswer AnswerContact(PhysicalObject& object, const RayHit& hit, const N5mVector& arm,
                            const N5mVector& pointVelocity) {
    const N5mVector normal = FaceMotion(hit.normal, pointVelocity);
    auto* const other = dynamic_cast<PhysicalObject*>(hit.collidable);
    const N5mVector otherVelocity = other ? Velocity(*other) : N5mVector{};
    const N5mVector motion = pointVelocity - otherVelocity;
    if (other && motion.DotWith(normal) >= 0)
        return ContactAnswer::GivesWay;

    N5mVector impact;
    N5mVector::ProjectOnto(impact, normal, Velocity(object) - otherVelocity);
    if (!object.OnCollision(impact, hit))
        return ContactAnswer::Waits;

    const N5mVector otherArm = other ? (hit.point - other->GetPosition()).ToFloat() : N5mVector{};
    float resistance = 1 / object.GetMass() + TurningShare(object, arm, normal);
    if (other)
        resistance += 1 / other->GetMass() + TurningShare(*other, otherArm, normal);
    const float strength = -(1 + hit.restitution) * motion.DotWith(normal) / resistance;

    const N5mVector againstSliding = Unit(Cross(normal, Cross(normal, motion)));
    const bool slides = std::abs(againstSliding.DotWith(motion)) > 0.0001f;
    const N5mVector push = (slides ? normal + againstSliding * hit.friction : normal) * strength;
    Push(object, arm, push);
    if (other)
        Push(*other, otherArm, -push);
    return ContactAnswer::Pushed;
}
