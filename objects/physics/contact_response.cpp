#include "objects/physics/contact_response.h"

#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/physical_object.h"

#include <algorithm>

namespace {

// What a moment, given in the location's frame, makes of a body's turning: in the same frame.
N5mVector TurnedBy(const PhysicalObject& body, const N5mVector& moment) {
    N5mVector turn = ToBody(body.GetOrientation(), moment);
    return ToWorld(body.GetOrientation(), turn.TransformPointSelf(body.GetInverseInertia()));
}

// How fast a point of a body gets by a push of 1 along the normal. What is held in place doesn't yield.
float Yields(const PhysicalObject& body, const N5mVector& arm, const N5mVector& normal) {
    if (!body.IsPhysicsEnabled())
        return 0;
    return 1 / body.GetMass() + normal.DotWith(Cross(TurnedBy(body, Cross(arm, normal)), arm));
}

void Push(PhysicalObject& body, const N5mVector& arm, const N5mVector& push) {
    if (body.IsPhysicsEnabled())
        body.ApplyImpulse(push * (1 / body.GetMass()),
                          ToBody(body.GetOrientation(), TurnedBy(body, Cross(arm, push))));
}

// Each learns how hard it was, and where it was touched itself: the two meet on the way, not where they stand
// now. Nobody feels what he can't run into. False: one of them goes no further.
bool Tell(PhysicalObject& object, PhysicalObject* other, const N5mVector& arm, const N5mVector& impact,
          const RayHit& hit) {
    auto* const own = dynamic_cast<Collidable*>(&object);
    const bool isFelt = other && (!own || own->CollidesWith(*other)); // before one of them breaks
    RayHit seenByObject = hit;
    seenByObject.point = object.GetPosition() + Widen(arm);
    const bool goesOn = object.OnCollision(impact, seenByObject);
    if (!isFelt)
        return goesOn;
    RayHit seenByOther = hit;
    seenByOther.collidable = own;
    seenByOther.normal = -hit.normal;
    seenByOther.surfaceVelocity = object.GetMotion();
    return other->OnCollision(-impact, seenByOther) && goesOn;
}

} // namespace

ContactAnswer AnswerContact(PhysicalObject& object, const RayHit& hit, const N5mVector& arm,
                            const N5mVector& pointVelocity, const N5mVector& surfaceVelocity) {
    const N5mVector& normal = hit.normal;
    auto* const other = dynamic_cast<PhysicalObject*>(hit.collidable);
    const N5mVector motion = pointVelocity - surfaceVelocity;
    if (motion.DotWith(normal) >= 0)
        return ContactAnswer::GivesWay;

    // Turning alone wrecks nobody.
    const N5mVector otherVelocity = other ? other->GetMotion() : N5mVector{};
    const float closing = std::min((object.GetMotion() - otherVelocity).DotWith(normal), 0.0f);
    if (!Tell(object, other, arm, normal * closing, hit))
        return ContactAnswer::Waits;

    const N5mVector otherArm = other ? (hit.point - other->GetPosition()).ToFloat() : N5mVector{};
    const float yielding = Yields(object, arm, normal) + (other ? Yields(*other, otherArm, normal) : 0);
    const float strength = -(1 + hit.restitution) * motion.DotWith(normal) / yielding;

    const N5mVector againstSliding = WithLength(Cross(normal, Cross(normal, motion)), 1);
    const bool slides = std::abs(againstSliding.DotWith(motion)) > 0.0001f;
    const N5mVector push = (slides ? normal + againstSliding * hit.friction : normal) * strength;
    Push(object, arm, push);
    if (other)
        Push(*other, otherArm, -push);
    return ContactAnswer::Pushed;
}
