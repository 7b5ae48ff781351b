#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/contact_response.h"
#include "objects/physics/physical_object.h"
#include "objects/physics/physics_solver.h"

#include <algorithm>

namespace {

// Where an object gets to in a step when nothing stops it.
struct Pose {
    TVector<double> position;
    N5mQuaternion orientation;

    Pose(const PhysicalObject& object, float time) {
        TVector<double> way;
        way.SetFromFloat((object.GetExtraVelocity() + object.GetVelocity()) * time);
        position = object.GetPosition() + way + object.GetExtraDisplacement();
        const N5mVector turn = object.GetAngularVelocity() * time + object.GetExtraRotation();
        orientation = TurnBy(object.GetOrientation(), turn * 0.5f);
    }
};

void PlacePoints(const TArray<N5mVector>& points, const TVector<double>& position,
                 const N5mQuaternion& orientation, TArray<TVector<double>>& places) {
    N5mMatrix rotation;
    orientation.ToMatrix(rotation);
    if (places.Count() < points.Count())
        places.SetCount(points.Count());
    for (std::uint32_t i = 0; i < points.Count(); ++i) {
        TVector<double> offset;
        offset.SetFromFloat(points[i]);
        places[i] = position + offset.TransformPoint(offset, rotation);
    }
}

bool CanMeet(PhysicalObject& object, Collidable& collidable) {
    if (!collidable.IsEnabled() || &collidable == object.GetCollidable())
        return false;
    const int group = object.GetPhysicalGroup();
    if (group != PhysicalObject::NoGroup)
        if (auto* other = dynamic_cast<PhysicalObject*>(&collidable);
            other && other->GetPhysicalGroup() == group)
            return false;
    return collidable.CollidesWith(object);
}

} // namespace

// How the points of an object meet one collidable.
struct ArcadeSolver::Contact {
    std::uint32_t hits = 0;
    double distances = 0;        // of all hits from where their points are
    RayHit hit;                  // the one that comes first on its point's path
    N5mVector path;              // of that point
    Collidable* below = nullptr; // known from the second hit on: one point alone rests on nothing
};

// Set when enough points are next to what they met.
struct ArcadeSolver::Rest {
    bool isNear = false;
    Collidable* below = nullptr;
};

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
    for (std::uint32_t i = 0; i < count; ++i)
        if (isReady(i) && !Move(*objects[i].object, time))
            return;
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

// ---- Ways

bool ArcadeSolver::Move(PhysicalObject& object, float time) {
    if (!object.IsPhysicsEnabled())
        return true;
    if (object.HasCollidable() && object.IsMoving())
        object.SetCollidable(nullptr);
    if (object.HasCollidable())
        return true;

    constexpr int mostContacts = 21;
    Rest rest;
    Contact contact;
    PlacePoints(object.GetCollisionPoints(), object.GetPosition(), object.GetOrientation(), starts);
    for (int contacts = 0; contacts < mostContacts; ++contacts) {
        const Pose goal(object, time);
        PlacePoints(object.GetCollisionPoints(), goal.position, goal.orientation, ends);
        if (!FindContact(object, contact, rest)) {
            object.SetPosition(goal.position);
            object.SetOrientation(goal.orientation);
            break;
        }
        if (!AnswerContact(object, contact.hit, contact.path * (1 / time)))
            return true;
    }
    if (!rest.isNear)
        return true;
    if (!object.IsAlmostStill()) {
        if (object.GetCollidable() == rest.below)
            object.SetCollidable(nullptr);
        return true;
    }
    object.SetCollidable(rest.below);
    object.SetVelocity({});
    object.SetAngularVelocity({});
    return false;
}

// The contact with the first collidable in the list that any point meets.
bool ArcadeSolver::FindContact(PhysicalObject& object, Contact& contact, Rest& rest) {
    const std::uint32_t points = object.GetCollisionPoints().Count();
    const std::uint32_t enough = std::min(points, 3u);
    Collidable* const own = dynamic_cast<Collidable*>(&object);
    for (std::uint32_t i = 0; points > 0 && i < collidables.Count(); ++i) {
        Collidable* const collidable = collidables[i].object;
        if (!collidable || collidable == own || !CanMeet(object, *collidable))
            continue;
        TestPoints(object, *collidable, own, contact);
        if (contact.hits >= enough && contact.distances < 2.0 * contact.hits)
            rest = {true, contact.below};
        else if (contact.hits < enough && contact.below == object.GetCollidable())
            object.SetCollidable(nullptr);
        if (contact.hits > 0)
            return true;
    }
    return false;
}

void ArcadeSolver::TestPoints(PhysicalObject& object, Collidable& collidable, Collidable* own,
                              Contact& contact) {
    const CollisionKinds kinds = object.GetCollisionMask();
    double first = 0;
    contact = {};
    for (std::uint32_t point = 0; point < object.GetCollisionPoints().Count(); ++point) {
        RayHit hit;
        hit.collidable = own;
        hit.queryKind = RayHit::SolverQuery;
        if (!collidable.TestSegment(starts[point], ends[point], hit, kinds))
            continue;
        const TVector<double> path = ends[point] - starts[point];
        const double distance = (hit.point - starts[point]).Length();
        const double length = path.Length();
        const double share = length > 0 ? distance / length : 0;
        if (contact.hits > 0)
            contact.below = contact.hit.collidable;
        if (contact.hits == 0 || share < first) {
            contact.hit = hit;
            contact.path = path.ToFloat();
            first = share;
        }
        ++contact.hits;
        contact.distances += distance;
    }
}
