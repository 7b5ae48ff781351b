#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/contact_response.h"
#include "objects/physics/physical_object.h"
#include "objects/physics/physics_solver.h"

#include <algorithm>

// How objects get from one place to the next, and what is in their way.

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

// From the end of a point's path back to the surface, and a millimetre further.
TVector<double> GetWayOut(const TVector<double>& start, const TVector<double>& end, const RayHit& hit) {
    constexpr double further = 0.001;
    TVector<double> normal;
    normal.SetFromFloat(hit.normal);
    const double behind = (hit.point - end).DotWith(normal);
    const bool fromFront = (end - start).DotWith(normal) < 0;
    return normal * (fromFront ? behind + further : behind - further);
}

} // namespace

// How the points of an object meet one collidable.
struct ArcadeSolver::Contact {
    std::uint32_t hits = 0;
    double distances = 0;        // of all hits from where their points are
    double share = 0;            // of the way of the point that hits first
    RayHit hit;                  // the one that comes first on its point's path
    N5mVector path;              // of that point
    N5mVector arm;               // from the object's position to it
    TVector<double> out;         // the shortest way for it to end outside
    Collidable* below = nullptr; // known from the second hit on: one point alone rests on nothing
};

// Set when enough points are next to what they met.
struct ArcadeSolver::Rest {
    bool isNear = false;
    Collidable* below = nullptr;
};

void ArcadeSolver::PlanWay(PhysicalObject& object, float time) {
    object.travel.way = {};
    if (!IsFree(object))
        return;
    const Pose goal(object, time);
    const TVector<double> middle = GetMiddle(object);
    const N5mVector offset = (middle - object.GetPosition()).ToFloat();
    TVector<double> turned;
    turned.SetFromFloat(ToWorld(goal.orientation, ToBody(object.GetOrientation(), offset)));
    object.travel.way = goal.position + turned - middle;
}

// Where everything gets to in this step unless something stops it, and which collidables are near that.
void ArcadeSolver::PlanWays(float time) {
    for (const auto& entry : objects)
        if (entry.object) {
            entry.object->travel.done = false;
            PlanWay(*entry.object, time);
        }
    nearby.Clear();
    for (std::uint32_t i = 0; i < collidables.Count(); ++i) {
        TVector<double> centre;
        double radius = 0;
        if (!collidables[i].object)
            continue;
        if (!collidables[i].object->GetBounds(centre, radius)) {
            nearby.AddEverywhere(i);
            continue;
        }
        auto place = NearbyCollidables::Box::Around(centre, radius);
        if (const auto* moving = dynamic_cast<PhysicalObject*>(collidables[i].object))
            place.Include(NearbyCollidables::Box::Around(centre + moving->travel.way, radius));
        nearby.Add(i, place);
    }
    nearby.Sort();
}

void ArcadeSolver::Move(PhysicalObject& object, float time) {
    if (!object.IsPhysicsEnabled())
        return;
    if (object.HasCollidable() && object.IsMoving())
        object.SetCollidable(nullptr);
    if (object.HasCollidable())
        return;

    const TVector<double> before = GetMiddle(object);
    Rest rest;
    Go(object, time, rest);
    if (rest.isNear)
        ComeToRest(object, rest);
    object.travel.way = GetMiddle(object) - before;
    object.travel.done = true;
    MoveNearby(object, {});
}

// Others look for the object where it is, or gets to by this way.
void ArcadeSolver::MoveNearby(PhysicalObject& object, const TVector<double>& way) {
    TVector<double> centre;
    double radius = 0;
    if (auto* const own = dynamic_cast<Collidable*>(&object); own && own->GetBounds(centre, radius))
        for (std::uint32_t i = 0; i < collidables.Count(); ++i)
            if (collidables[i].object == own)
                nearby.Move(i, NearbyCollidables::Box::Around(centre + way, radius));
}

void ArcadeSolver::Go(PhysicalObject& object, float time, Rest& rest) {
    // An object that turns beside a wall is pushed back and forth. It gets on by giving way a little.
    constexpr int mostPushes = 14, mostContacts = 21;
    PhysicalObject::Travel& travel = object.travel;
    const TArray<N5mVector>& points = object.GetCollisionPoints();
    if (travel.places.Count() == points.Count() && travel.position == object.GetPosition() &&
        travel.orientation == object.GetOrientation())
        paths.starts = travel.places;
    else
        PlacePoints(points, object.GetPosition(), object.GetOrientation(), paths.starts);

    Contact contact;
    TVector<double> aside;
    for (int contacts = 0; contacts < mostContacts; ++contacts) {
        Pose goal(object, time);
        goal.position += aside;
        PlacePoints(points, goal.position, goal.orientation, paths.ends);
        if (!FindContact(object, contact, rest)) {
            object.SetPosition(goal.position);
            object.SetOrientation(goal.orientation);
            travel.places.SetCount(points.Count());
            for (std::uint32_t i = 0; i < points.Count(); ++i)
                travel.places[i] = paths.ends[i];
            travel.position = object.GetPosition();
            travel.orientation = object.GetOrientation();
            return;
        }
        if (contacts == 0 && IsStruckFirst(object, contact, time))
            continue;
        const auto answer = contacts < mostPushes
                                ? AnswerContact(object, contact.hit, contact.arm, contact.path * (1 / time))
                                : ContactAnswer::GivesWay;
        if (answer == ContactAnswer::Waits) {
            rest = {};
            return;
        }
        if (answer == ContactAnswer::GivesWay)
            aside += contact.out;
        else if (auto* const other = dynamic_cast<PhysicalObject*>(contact.hit.collidable))
            ChangeWay(*other, time);
    }
}

// Two may run into each other in one step. The one whose point touches first strikes the other, whoever's
// turn it is: else it would depend on the length of the steps.
bool ArcadeSolver::IsStruckFirst(PhysicalObject& object, const Contact& contact, float time) {
    auto* const other = dynamic_cast<PhysicalObject*>(contact.hit.collidable);
    auto* const own = dynamic_cast<Collidable*>(&object);
    if (!own || !other || other->travel.done || !IsFree(*other) || !CanMeet(*other, *own))
        return false;
    const Pose goal(*other, time);
    PlacePoints(other->GetCollisionPoints(), other->GetPosition(), other->GetOrientation(),
                otherPaths.starts);
    PlacePoints(other->GetCollisionPoints(), goal.position, goal.orientation, otherPaths.ends);
    Contact strike;
    TestPoints(*other, *own, otherPaths, strike);
    if (strike.hits == 0 || strike.share >= contact.share)
        return false;
    const auto answer = AnswerContact(*other, strike.hit, strike.arm, strike.path * (1 / time));
    if (answer == ContactAnswer::GivesWay)
        return false;
    ChangeWay(*other, answer == ContactAnswer::Pushed ? time : 0);
    return true;
}

// One that was pushed and has yet to go will get to another place.
void ArcadeSolver::ChangeWay(PhysicalObject& object, float time) {
    if (object.travel.done)
        return;
    PlanWay(object, time);
    MoveNearby(object, object.travel.way);
}

void ArcadeSolver::ComeToRest(PhysicalObject& object, const Rest& rest) {
    if (!object.IsAlmostStill()) {
        if (object.GetCollidable() == rest.below)
            object.SetCollidable(nullptr);
        return;
    }
    object.SetCollidable(rest.below);
    object.SetVelocity({});
    object.SetAngularVelocity({});
}

// ---- Contacts

void ArcadeSolver::FindNearby(std::uint32_t points) {
    NearbyCollidables::Box way{paths.starts[0], paths.starts[0]};
    for (std::uint32_t i = 0; i < points; ++i)
        for (const TVector<double>& place : {paths.starts[i], paths.ends[i]})
            way.Include({place, place});
    candidates = nearby.Find(way);
}

// The contact with the first collidable in the list that any point meets.
bool ArcadeSolver::FindContact(PhysicalObject& object, Contact& contact, Rest& rest) {
    const std::uint32_t points = object.GetCollisionPoints().Count();
    if (points == 0)
        return false;
    const std::uint32_t enough = std::min(points, 3u);
    Collidable* const own = dynamic_cast<Collidable*>(&object);
    FindNearby(points);
    for (const std::uint32_t i : candidates) {
        Collidable* const collidable = collidables[i].object;
        if (!collidable || collidable == own || !CanMeet(object, *collidable))
            continue;
        TestPoints(object, *collidable, paths, contact);
        if (contact.hits >= enough && contact.distances < 2.0 * contact.hits)
            rest = {true, contact.below};
        else if (contact.hits < enough && contact.below == object.GetCollidable())
            object.SetCollidable(nullptr);
        if (contact.hits > 0)
            return true;
    }
    return false;
}

// What moves itself is met where it is at the same moment: the points go their ways as it sees them.
void ArcadeSolver::TestPoints(PhysicalObject& object, Collidable& collidable, const Paths& along,
                              Contact& contact) {
    const auto& [starts, ends] = along;
    auto* const own = dynamic_cast<Collidable*>(&object);
    const CollisionKinds kinds = object.GetCollisionMask();
    const auto* const other = dynamic_cast<PhysicalObject*>(&collidable);
    const TVector<double> otherWay = other ? other->travel.way : TVector<double>{};
    const bool hasGone = other && other->travel.done;
    contact = {};
    for (std::uint32_t point = 0; point < object.GetCollisionPoints().Count(); ++point) {
        const TVector<double> start = hasGone ? starts[point] + otherWay : starts[point];
        const TVector<double> end = hasGone ? ends[point] : ends[point] - otherWay;
        RayHit hit;
        hit.collidable = own;
        hit.queryKind = RayHit::SolverQuery;
        if (!collidable.TestSegment(start, end, hit, kinds))
            continue;
        const double distance = (hit.point - start).Length(), length = (end - start).Length();
        const double share = length > 0 ? distance / length : 0;
        if (contact.hits > 0)
            contact.below = contact.hit.collidable;
        if (contact.hits == 0 || share < contact.share) {
            contact.hit = hit;
            contact.path = (ends[point] - starts[point]).ToFloat();
            contact.arm = (starts[point] - object.GetPosition()).ToFloat();
            contact.out = GetWayOut(start, end, hit);
            contact.share = share;
        }
        ++contact.hits;
        contact.distances += distance;
    }
}
