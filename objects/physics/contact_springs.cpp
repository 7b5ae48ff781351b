/*
 * Turns touches of an object's collision points into springs, and the springs into movement.
 * CollidePoints tests the points against one collidable and adds, renews or drops their springs,
 * each of which stores the velocity it was made with. UpdateSprings tests them again with that
 * velocity, lets go of those that are released and adds up the rest into one shift and one turn.
 * Springs hold plain pointers, so ForgetContacts has to run before a collidable goes away.
 */
#include "objects/live_object.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"

#include <algorithm>

// Springs push an object out of what its collision points have sunk into.

namespace {

// A collision point and the segment that tests its contact, in the location.
struct Probe {
    TVector<double> anchor, start, end;
    float depth; // from the anchor to the segment's end

    Probe(const LiveObject& object, int point, const N5mVector& velocity) {
        const N5mQuaternion& orientation = object.GetOrientation();
        N5mVector bodyAnchor, bodyStart, bodyEnd;
        // The object gives its points in its own frame, so the velocity goes in turned to that
        // frame and the results come back out through place.
        object.GetCollisionPoint(point, ToBody(orientation, velocity), bodyAnchor, bodyStart, bodyEnd);
        const auto place = [&](const N5mVector& inBody) {
            TVector<double> offset;
            offset.SetFromFloat(ToWorld(orientation, inBody));
            return object.GetPosition() + offset;
        };
        anchor = place(bodyAnchor);
        start = place(bodyStart);
        end = place(bodyEnd);
        depth = (bodyAnchor - bodyEnd).Length();
    }

    bool Touches(Collidable& collidable, TVector<double>& where) const {
        RayHit hit;
        // On a miss the caller's point keeps its old value, which UpdateSprings relies on.
        if (!collidable.TestSegment(start, end, hit, AllCollisionKinds))
            return false;
        where = hit.point;
        return true;
    }
};

// How far a spring moves its object in a step.
N5mVector Pull(const LiveObject::Spring& spring) {
    // A gap of 2 gives a pull of 0.22, or 0.66 when it points along the velocity. The cap comes
    // before the tripling, so a gap of 100 gives 10 or 30.
    N5mVector pull = (spring.hit - spring.anchor).ToFloat() * 0.11f;
    if (pull.Length() > 10)
        pull = WithLength(pull, 10);
    if (pull.DotWith(spring.velocity) <= 0)
        return pull;
    pull *= 3;
    // The pull can't be zero here, since its product with the velocity was positive; it has a
    // direction to stretch.
    return pull.Length() < 0.001f ? WithLength(pull, 0.001f) : pull;
}

} // namespace

int LiveObject::CollidePoints(Collidable& collidable, const N5mVector& velocity) {
    for (int point = 0; point < GetCollisionPointCount(); ++point) {
        const auto isOfPoint = [&](const Spring& spring) { return spring.point == point; };
        // Looked up afresh for each point, because adding or removing a spring can move the
        // others.
        Spring* const found = std::find_if(springs.Data(), springs.Data() + springs.Count(), isOfPoint);
        const bool exists = found != springs.Data() + springs.Count();
        const bool isSame = exists && found->collidable == &collidable;

        const Probe probe(*this, point, velocity);
        Spring contact{velocity, probe.anchor, {}, &collidable, point};
        if (!probe.Touches(collidable, contact.hit)) {
            if (isSame)
                springs.RemoveAt(static_cast<std::uint32_t>(found - springs.Data()));
            continue;
        }
        TVector<double> outward;
        outward.SetFromFloat(velocity * 0.01f);
        // The spring aims past the surface by a hundredth of the velocity: 0.5 for a speed of 50.
        contact.hit += outward;
        // The collidable that a spring belongs to renews it even when the new hit is further off.
        if (!exists) {
            springs.Add(contact);
        } else if (isSame || (contact.hit - contact.anchor).LengthSquared() <
                                 (found->hit - found->anchor).LengthSquared()) {
            contact.collidable = found->collidable;
            *found = contact;
        }
    }
    // The number of points tested, whether they touched or not.
    return GetCollisionPointCount();
}

void LiveObject::UpdateSprings(float) {
    for (std::uint32_t i = 0; i < springs.Count(); ++i) {
        Spring& spring = springs[i];
        const Probe probe(*this, spring.point, spring.velocity);
        spring.anchor = probe.anchor;
        if (probe.Touches(*spring.collidable, spring.hit))
            continue;
        const auto* other = dynamic_cast<LiveObject*>(spring.collidable);
        // While the other object has springs of its own, this one is kept even without a touch.
        const bool pressed = other && !other->springs.IsEmpty();
        // Without a touch the spring still pulls to its last hit, until the anchor is within 0.01
        // of it or the probe is short.
        const bool free = probe.depth <= 0.1f || (spring.hit - spring.anchor).Length() < 0.01;
        if (free && !pressed)
            springs.RemoveAt(i); // the next one has its turn in the next step
    }
    if (springs.IsEmpty())
        return;

    // Position and orientation change only after the loop, so each spring is measured from the
    // same pose.
    N5mVector movement, turn;
    for (const Spring& spring : springs) {
        N5mVector pull = Pull(spring);
        const N5mVector arm = ToBody(orientation, (spring.anchor - position).ToFloat());
        // A point at the object's position has no lever: it shifts the object but can't turn it.
        if (arm.Length() > 0.00001f) {
            const N5mVector bodyPull = ToBody(orientation, pull);
            N5mVector along;
            // In the body's axes and as half angles, as TurnBy takes them: a pull of 0.5 across an
            // arm of 2 adds 0.01, a turn of about 0.02 radians.
            turn += Cross(arm, bodyPull) * 0.01f;
            pull += ToWorld(orientation, N5mVector::ProjectOnto(along, arm, bodyPull));
        }
        movement += pull;
    }
    TVector<double> step;
    step.SetFromFloat(movement);
    position += step;
    SetOrientation(TurnBy(orientation, turn));
}

void LiveObject::ForgetContacts(const Collidable& collidable) {
    // Backwards, so that a removal doesn't make the loop miss the entry that moves up.
    for (std::uint32_t i = springs.Count(); i-- > 0;)
        if (springs[i].collidable == &collidable)
            springs.RemoveAt(i);
}
