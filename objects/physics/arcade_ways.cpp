#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/contact_response.h"
#include "objects/physics/physical_object.h"
#include "objects/physics/physics_solver.h"

#include <algorithm>

// How objects get from one place to the next, and what is in their way.

namespace {

// In metres. A point that ends on a surface may begin the next step behind it, by rounding alone.
constexpr double Gap = 0.001;

// Where an object gets to in a step when nothing stops it.
struct Pose {
    TVector<double> position;
    N5mQuaternion orientation;

    Pose(const PhysicalObject& object, float time) {
        position = object.GetPosition() + Widen(object.GetMotion() * time) + object.GetExtraDisplacement();
        const N5mVector turn = object.GetAngularVelocity() * time + object.GetExtraRotation();
        orientation = TurnBy(object.GetOrientation(), turn * 0.5f);
    }
};

// Of what others meet: turning moves it, too, where it isn't the object's position.
TVector<double> GetMiddle(const PhysicalObject& object) {
    TVector<double> middle = object.GetPosition();
    double radius = 0;
    if (const auto* const collidable = dynamic_cast<const Collidable*>(&object))
        collidable->GetBounds(middle, radius);
    return middle;
}

bool IsFree(const PhysicalObject& object) {
    return object.IsPhysicsEnabled() && !object.IsLoading() && (!object.HasCollidable() || object.IsMoving());
}

void PlacePoints(const TArray<N5mVector>& points, const TVector<double>& position,
                 const N5mQuaternion& orientation, TArray<TVector<double>>& places) {
    N5mMatrix rotation;
    orientation.ToMatrix(rotation);
    places.SetCount(points.Count());
    for (std::uint32_t i = 0; i < points.Count(); ++i) {
        TVector<double> offset = Widen(points[i]);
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

// The normal on the side from which a point comes. One that stands almost upright on the way may point to
// either side by rounding alone: it only loses what is next to nothing.
N5mVector FaceWay(const N5mVector& normal, const N5mVector& way) {
    constexpr float nothing = 0.001f;
    if (way.DotWith(normal) < 0)
        return normal;
    if (std::abs(normal.DotWith(WithLength(way, 1))) >= nothing)
        return -normal;
    const auto clean = [](float component) { return std::abs(component) < nothing ? 0 : component; };
    return WithLength({clean(normal.x), clean(normal.y), clean(normal.z)}, 1);
}

// Of a point that belongs to an object, on average over a step.
N5mVector GetPointVelocity(const PhysicalObject& object, const N5mVector& arm, float time) {
    if (!IsFree(object))
        return object.GetMotion();
    const Pose goal(object, time);
    const N5mVector turned = ToWorld(goal.orientation, ToBody(object.GetOrientation(), arm));
    return ((goal.position - object.GetPosition()).ToFloat() + turned - arm) * (1 / time);
}

} // namespace

// How the points of an object, the striker, meet one collidable.
struct ArcadeSolver::Contact {
    PhysicalObject* striker = nullptr;
    std::uint32_t hits = 0;
    double distances = 0;        // of all hits from where their points are
    double share = 0;            // of the way of the point that hits first
    RayHit hit;                  // of that point; the normal leads to where it comes from
    N5mVector arm;               // from the striker's position to it
    TVector<double> out;         // the shortest way for it to end outside
    Collidable* below = nullptr; // known from the second hit on: one point alone rests on nothing
};

// ---- Ways

// Where everything gets to in this step unless something stops it, and which collidables are near that.
void ArcadeSolver::PlanWays(float time) {
    for (const auto& entry : objects)
        if (entry.object)
            BeginWay(*entry.object, time);
    nearby.Clear();
    for (std::uint32_t i = 0; i < collidables.Count(); ++i) {
        Collidable* const collidable = collidables[i].object;
        TVector<double> centre;
        double radius = 0;
        if (!collidable)
            continue;
        if (!collidable->GetBounds(centre, radius))
            nearby.AddEverywhere(i);
        else if (const auto* moving = dynamic_cast<PhysicalObject*>(collidable))
            nearby.Add(i, GetReach(*moving));
        else
            nearby.Add(i, NearbyCollidables::Box::Around(centre, radius));
    }
    nearby.Sort();
}

void ArcadeSolver::BeginWay(PhysicalObject& object, float time) {
    PhysicalObject::Travel& travel = object.travel;
    const TArray<N5mVector>& points = object.GetCollisionPoints();
    travel.standsFor += time;
    if (object.IsPhysicsEnabled())
        travel.standsFor = 1;
    else if (travel.position != object.GetPosition())
        travel.standsFor = 0;
    if (object.IsLoading())
        travel.ends.Clear();
    else if (travel.ends.Count() != points.Count() || travel.position != object.GetPosition() ||
             travel.orientation != object.GetOrientation())
        PlacePoints(points, object.GetPosition(), object.GetOrientation(), travel.ends);
    travel.starts = travel.ends;
    travel.position = object.GetPosition();
    travel.orientation = object.GetOrientation();
    travel.way = Widen(object.GetMotion() * time);
    travel.isClear = true;
    travel.done = !object.IsPhysicsEnabled();
    travel.isNearRest = false;
    if (travel.done) // whoever holds it has moved it already
        for (TVector<double>& start : travel.starts)
            start -= travel.way;
    else if (IsFree(object))
        PlanWay(object, time);
    else
        travel.way = {};
}

void ArcadeSolver::PlanWay(PhysicalObject& object, float time) {
    PhysicalObject::Travel& travel = object.travel;
    const Pose goal(object, time);
    travel.isClear = false;
    travel.position = goal.position;
    travel.orientation = goal.orientation;
    PlacePoints(object.GetCollisionPoints(), travel.position, travel.orientation, travel.ends);
    const TVector<double> middle = GetMiddle(object);
    const N5mVector offset = (middle - object.GetPosition()).ToFloat();
    const N5mVector turned = ToWorld(travel.orientation, ToBody(object.GetOrientation(), offset));
    travel.way = travel.position + Widen(turned) - middle;
}

void ArcadeSolver::ShiftWay(PhysicalObject& object, const TVector<double>& aside) {
    PhysicalObject::Travel& travel = object.travel;
    travel.position += aside;
    travel.way += aside;
    for (TVector<double>& end : travel.ends)
        end += aside;
}

// It was pushed after this share of its way, and goes on with another velocity.
void ArcadeSolver::ChangeWay(PhysicalObject& object, double share, float time) {
    PhysicalObject::Travel& travel = object.travel;
    if (travel.done || !IsFree(object))
        return;
    const TVector<double> before = travel.position;
    PlanWay(object, time);
    ShiftWay(object, (before - travel.position) * share);
    MoveNearby(object);
}

// It stays where it is. Those who have counted on its leaving look for another way.
void ArcadeSolver::Stay(PhysicalObject& object) {
    PhysicalObject::Travel& travel = object.travel;
    travel.ends = travel.starts;
    travel.position = object.GetPosition();
    travel.orientation = object.GetOrientation();
    travel.way = {};
    travel.isClear = true;
    for (const std::uint32_t i : nearby.Find(GetReach(object)))
        if (auto* const other = dynamic_cast<PhysicalObject*>(collidables[i].object);
            other && other != &object && !other->travel.done && IsFree(*other))
            other->travel.isClear = false;
}

// Looks for a way on which the object and the others stay outside each other.
void ArcadeSolver::FindWay(PhysicalObject& object, float time) {
    // An object that turns beside a wall is pushed back and forth. It gets on by giving way a little.
    constexpr int mostPushes = 14, mostContacts = 21;
    if (!IsFree(object))
        return Stay(object);
    if (object.HasCollidable())
        object.SetCollidable(nullptr);
    for (int contacts = 0; contacts < mostContacts && contactsLeft > 0; ++contacts) {
        Contact contact;
        if (!FindContact(object, contact)) {
            object.travel.isClear = true;
            return MoveNearby(object);
        }
        --contactsLeft;
        PhysicalObject& striker = *contact.striker;
        const double side = &striker == &object ? 1 : -1;
        auto* const struck = dynamic_cast<PhysicalObject*>(contact.hit.collidable);
        const N5mVector velocity = GetPointVelocity(striker, contact.arm, time);
        const ContactAnswer answer = contacts < mostPushes
                                         ? AnswerContact(striker, contact.hit, contact.arm, velocity)
                                         : ContactAnswer::GivesWay;
        if (answer == ContactAnswer::Waits) {
            object.travel.isNearRest = false;
            return Stay(object);
        }
        if (answer == ContactAnswer::GivesWay) {
            ShiftWay(object, contact.out * side);
            continue;
        }
        ChangeWay(striker, contact.share, time);
        if (struck)
            ChangeWay(*struck, contact.share, time);
        ShiftWay(object, Widen(contact.hit.normal) * (side * Gap));
    }
    Stay(object);
}

void ArcadeSolver::Go(PhysicalObject& object, float time) {
    PhysicalObject::Travel& travel = object.travel;
    if (travel.done) {
        if (!object.IsPhysicsEnabled())
            return;
        BeginWay(object, time); // it is registered twice
    }
    if (!travel.isClear)
        FindWay(object, time);
    if (travel.position != object.GetPosition() || travel.orientation != object.GetOrientation()) {
        const TVector<double> before = GetMiddle(object);
        object.SetPosition(travel.position);
        object.SetOrientation(travel.orientation);
        travel.orientation = object.GetOrientation();
        travel.way = GetMiddle(object) - before;
    }
    travel.done = true;
    if (!travel.isNearRest || !object.IsAlmostStill())
        return;
    // Whoever was told of a contact since then may have removed it.
    const bool isStillThere = Collidable::CollidableArray.IndexOf(travel.below) >= 0;
    object.SetCollidable(isStillThere ? travel.below : nullptr);
    object.SetVelocity({});
    object.SetAngularVelocity({});
}

// ---- What is near

// All that an object passes in this step: with its points, and with what others meet.
NearbyCollidables::Box ArcadeSolver::GetReach(const PhysicalObject& object) {
    const PhysicalObject::Travel& travel = object.travel;
    TVector<double> centre = object.GetPosition();
    double radius = 0;
    if (const auto* const own = dynamic_cast<const Collidable*>(&object))
        own->GetBounds(centre, radius);
    auto reach = NearbyCollidables::Box::Around(centre, radius);
    reach.Include(NearbyCollidables::Box::Around(centre + (travel.done ? -travel.way : travel.way), radius));
    for (const auto* places : {&travel.starts, &travel.ends})
        for (const TVector<double>& place : *places)
            reach.Include({place, place});
    return reach;
}

void ArcadeSolver::MoveNearby(const PhysicalObject& object) {
    if (const auto* const own = dynamic_cast<const Collidable*>(&object))
        for (std::uint32_t i = 0; i < collidables.Count(); ++i)
            if (collidables[i].object == own)
                nearby.Move(i, GetReach(object));
}

// ---- Contacts

// The contact with the first collidable in the list that is in the way. Two objects may run into each other:
// whichever point touches first counts, whoever's turn it is. Else it would depend on the order in the list
// and on the length of the steps who strikes whom.
bool ArcadeSolver::FindContact(PhysicalObject& object, Contact& contact) {
    const std::uint32_t enough = std::min(object.travel.starts.Count(), 3u);
    auto* const own = dynamic_cast<Collidable*>(&object);
    if (enough == 0 && !own)
        return false;
    candidates = nearby.Find(GetReach(object));
    for (const std::uint32_t i : candidates) {
        Collidable* const collidable = collidables[i].object;
        if (!collidable || collidable == own || !CanMeet(object, *collidable))
            continue;
        contact = TestPoints(object, *collidable);
        if (contact.hits > 0 && contact.hits >= enough && contact.distances < 2.0 * contact.hits) {
            object.travel.isNearRest = true;
            object.travel.below = contact.below;
        }
        if (auto* const other = dynamic_cast<PhysicalObject*>(collidable);
            own && other && CanMeet(*other, *own)) {
            const Contact strike = TestPoints(*other, *own);
            if (strike.hits > 0 && (contact.hits == 0 || strike.share < contact.share))
                contact = strike;
        }
        if (contact.hits > 0)
            return true;
    }
    return false;
}

// What moves itself is met where it is at the same moment: the points go their ways as it sees them.
ArcadeSolver::Contact ArcadeSolver::TestPoints(PhysicalObject& striker, Collidable& collidable) {
    const PhysicalObject::Travel& travel = striker.travel;
    const auto* const other = dynamic_cast<const PhysicalObject*>(&collidable);
    const TVector<double> otherWay = other ? other->travel.way : TVector<double>{};
    const bool hasGone = other && other->travel.done;
    Contact contact;
    contact.striker = &striker;
    for (std::uint32_t point = 0; point < travel.starts.Count(); ++point) {
        const TVector<double> start = hasGone ? travel.starts[point] + otherWay : travel.starts[point];
        const TVector<double> end = hasGone ? travel.ends[point] : travel.ends[point] - otherWay;
        RayHit hit;
        hit.collidable = dynamic_cast<Collidable*>(&striker);
        hit.queryKind = RayHit::SolverQuery;
        if (!collidable.TestSegment(start, end, hit, striker.GetCollisionMask()))
            continue;
        const TVector<double> way = end - start, toHit = hit.point - start;
        const double length = way.Length();
        const double share = length > 0 ? std::clamp(toHit.DotWith(way) / (length * length), 0.0, 1.0) : 0;
        if (contact.hits > 0)
            contact.below = contact.hit.collidable;
        if (contact.hits == 0 || share < contact.share) {
            hit.normal = FaceWay(hit.normal, way.ToFloat());
            const TVector<double> normal = Widen(hit.normal);
            contact.hit = hit;
            contact.share = share;
            contact.arm =
                ((travel.done ? travel.ends : travel.starts)[point] - striker.GetPosition()).ToFloat();
            contact.out = normal * ((hit.point - end).DotWith(normal) + Gap);
        }
        ++contact.hits;
        contact.distances += toHit.Length();
    }
    return contact;
}
