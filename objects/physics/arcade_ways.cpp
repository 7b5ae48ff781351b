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

// Where everything gets to in this step unless something stops it, and which collidables are near that.
void ArcadeSolver::PlanWays(float time) {
    for (const auto& entry : objects) {
        if (!entry.object)
            continue;
        PhysicalObject& object = *entry.object;
        const bool goes = object.IsPhysicsEnabled() && !object.IsLoading() &&
                          (!object.HasCollidable() || object.IsMoving());
        object.travel.done = false;
        object.travel.way = {};
        if (!goes)
            continue;
        const Pose goal(object, time);
        const TVector<double> middle = GetMiddle(object);
        const N5mVector offset = (middle - object.GetPosition()).ToFloat();
        TVector<double> turned;
        turned.SetFromFloat(ToWorld(goal.orientation, ToBody(object.GetOrientation(), offset)));
        object.travel.way = goal.position + turned - middle;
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

    TVector<double> centre;
    double radius = 0;
    if (auto* const own = dynamic_cast<Collidable*>(&object); own && own->GetBounds(centre, radius))
        for (std::uint32_t i = 0; i < collidables.Count(); ++i)
            if (collidables[i].object == own)
                nearby.Move(i, NearbyCollidables::Box::Around(centre, radius));
}

void ArcadeSolver::Go(PhysicalObject& object, float time, Rest& rest) {
    // An object that turns beside a wall is pushed back and forth. It gets on by giving way a little.
    constexpr int mostPushes = 14, mostContacts = 21;
    PhysicalObject::Travel& travel = object.travel;
    const TArray<N5mVector>& points = object.GetCollisionPoints();
    if (travel.places.Count() == points.Count() && travel.position == object.GetPosition() &&
        travel.orientation == object.GetOrientation())
        starts = travel.places;
    else
        PlacePoints(points, object.GetPosition(), object.GetOrientation(), starts);

    Contact contact;
    TVector<double> aside;
    for (int contacts = 0; contacts < mostContacts; ++contacts) {
        Pose goal(object, time);
        goal.position += aside;
        PlacePoints(points, goal.position, goal.orientation, ends);
        if (!FindContact(object, contact, rest)) {
            object.SetPosition(goal.position);
            object.SetOrientation(goal.orientation);
            travel.places.SetCount(points.Count());
            for (std::uint32_t i = 0; i < points.Count(); ++i)
                travel.places[i] = ends[i];
            travel.position = object.GetPosition();
            travel.orientation = object.GetOrientation();
            return;
        }
        const auto answer = contacts < mostPushes
                                ? AnswerContact(object, contact.hit, contact.arm, contact.path * (1 / time))
                                : ContactAnswer::GivesWay;
        if (answer == ContactAnswer::Waits) {
            rest = {};
            return;
        }
        if (answer == ContactAnswer::GivesWay)
            aside += contact.out;
    }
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
    NearbyCollidables::Box way{starts[0], starts[0]};
    for (std::uint32_t i = 0; i < points; ++i)
        for (const TVector<double>& place : {starts[i], ends[i]})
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

// What moves itself is met where it is at the same moment: the points go their ways as it sees them.
void ArcadeSolver::TestPoints(PhysicalObject& object, Collidable& collidable, Collidable* own,
                              Contact& contact) {
    const CollisionKinds kinds = object.GetCollisionMask();
    const auto* const other = dynamic_cast<PhysicalObject*>(&collidable);
    const TVector<double> otherWay = other ? other->travel.way : TVector<double>{};
    const bool hasGone = other && other->travel.done;
    double first = 0;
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
        if (contact.hits == 0 || share < first) {
            contact.hit = hit;
            contact.path = (ends[point] - starts[point]).ToFloat();
            contact.arm = (starts[point] - object.GetPosition()).ToFloat();
            contact.out = GetWayOut(start, end, hit);
            first = share;
        }
        ++contact.hits;
        contact.distances += distance;
    }
}
