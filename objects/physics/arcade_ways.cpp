#include "objects/physics/arcade_ways.h"

#include "objects/physics/body_frame.h"
#include "objects/physics/collidable.h"
#include "objects/physics/contact_response.h"
#include "objects/physics/physical_object.h"

#include <algorithm>

// How objects get from one place to the next.

namespace {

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
    places.SetCount(points.Count());
    for (std::uint32_t i = 0; i < points.Count(); ++i) {
        TVector<double> offset = Widen(points[i]);
        places[i] = position + offset.TransformPoint(offset, rotation);
    }
}

} // namespace

void ArcadeSolver::Ways::Step(float step) {
    time = step;
    const std::uint32_t count = solver.objects.Count();
    FindTargets();
    for (Target& target : targets)
        if (target.jam.retreats > 0)
            BackOut(target);
    repeated.clear();
    for (std::uint32_t i = 0; i < count; ++i)
        if (PhysicalObject* const object = solver.objects[i].object) {
            if (!object->travel.done) { // its way has begun
                repeated.push_back(i);
                continue;
            }
            if (object->HasCollidable() && object->IsPhysicsEnabled())
                TakeAlong(*object);
            BeginWay(*object);
        }
    PlaceTargets();
    FindWays();
    for (std::uint32_t i = 0; i < count; ++i)
        if (PhysicalObject* const object = solver.objects[i].object)
            Go(*object);
    for (const std::uint32_t i : repeated)
        if (PhysicalObject* const object = solver.objects[i].object)
            GoAgain(*object);
    for (std::uint32_t i = 0; i < targets.size(); ++i)
        if (solver.collidables[i].object && targets[i].mover) // some have gone meanwhile
            WatchJam(targets[i]);
}

bool ArcadeSolver::Ways::IsFree(const PhysicalObject& object) {
    return object.IsPhysicsEnabled() && !object.IsLoading() && (!object.HasCollidable() || object.IsMoving());
}

// Where an object gets to when nothing stops it.
ArcadeSolver::Ways::Pose ArcadeSolver::Ways::PlanPose(const PhysicalObject& object) const {
    const N5mVector turn = object.GetAngularVelocity() * time + object.GetExtraRotation();
    return {object.GetPosition() + Widen(object.GetMotion() * time) + object.GetExtraDisplacement(),
            TurnBy(object.GetOrientation(), turn * 0.5f)};
}

void ArcadeSolver::Ways::BeginWay(PhysicalObject& object) const {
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
    if (travel.done) // the one that holds it has moved it already
        for (TVector<double>& start : travel.starts)
            start -= travel.way;
    else if (IsFree(object))
        PlanWay(object);
    else
        travel.way = {};
}

void ArcadeSolver::Ways::PlanWay(PhysicalObject& object) const {
    PhysicalObject::Travel& travel = object.travel;
    const Pose goal = PlanPose(object);
    travel.isClear = false;
    travel.position = goal.position;
    travel.orientation = goal.orientation;
    PlacePoints(object.GetCollisionPoints(), travel.position, travel.orientation, travel.ends);
    const TVector<double> middle = GetMiddle(object);
    const N5mVector offset = (middle - object.GetPosition()).ToFloat();
    const N5mVector turned = ToWorld(travel.orientation, ToBody(object.GetOrientation(), offset));
    travel.way = travel.position + Widen(turned) - middle;
}

void ArcadeSolver::Ways::ShiftWay(PhysicalObject& object, const TVector<double>& aside) {
    PhysicalObject::Travel& travel = object.travel;
    travel.position += aside;
    travel.way += aside;
    for (TVector<double>& end : travel.ends)
        end += aside;
}

// It was pushed after this share of its way, and goes on with another velocity.
void ArcadeSolver::Ways::ChangeWay(PhysicalObject& object, double share) {
    PhysicalObject::Travel& travel = object.travel;
    if (travel.done || !IsFree(object))
        return;
    const TVector<double> before = travel.position;
    PlanWay(object);
    ShiftWay(object, (before - travel.position) * share);
    MoveNearby(object);
}

// It stays where it is for this step, also when it is pushed. Those who have counted on its leaving look for
// another way.
void ArcadeSolver::Ways::Stay(PhysicalObject& object) {
    PhysicalObject::Travel& travel = object.travel;
    travel.ends = travel.starts;
    travel.position = object.GetPosition();
    travel.orientation = object.GetOrientation();
    travel.way = {};
    travel.isClear = true;
    travel.done = true;
    for (const std::uint32_t i : nearby.Find(GetReach(object))) {
        PhysicalObject* const other = solver.collidables[i].object ? targets[i].mover : nullptr;
        if (other && other != &object && !other->travel.done && other->travel.isClear && IsFree(*other) &&
            AreInTheWay(object, targets[i]))
            other->travel.isClear = false;
    }
}

// Until everybody has one. One that is pushed may get in the way of those who have found theirs, but only so
// many contacts are answered: in a heap nobody finds a way without pushing all others. After that, an
// object with something in its way stays, and another one begins with the next step. Contacts with the ground
// itself don't count: the pieces of a lost ship that slide down a slope would stop everybody.
void ArcadeSolver::Ways::FindWays() {
    const std::uint32_t count = solver.objects.Count();
    const bool wasHeap = contactsLeft == 0;
    firstToGo = wasHeap && count > 0 ? (firstToGo + 1) % count : 0;
    contactsLeft = 20 + count / 2;
    for (bool isSettled = false; !isSettled;) {
        isSettled = true;
        for (std::uint32_t i = 0; i < count; ++i)
            if (PhysicalObject* const object = solver.objects[(firstToGo + i) % count].object;
                object && !object->travel.isClear) {
                FindWay(*object);
                isSettled = false;
            }
    }
}

// Looks for a way on which the object and the others stay outside each other.
void ArcadeSolver::Ways::FindWay(PhysicalObject& object) {
    // An object that turns beside a wall is pushed back and forth. It gets on by giving way a little.
    constexpr int mostPushes = 14, mostContacts = 21;
    if (!IsFree(object))
        return Stay(object);
    if (object.HasCollidable())
        object.SetCollidable(nullptr);
    Target* const own = FindTarget(object);
    std::uint32_t first = 0;
    for (int contacts = 0; contacts < mostContacts; ++contacts) {
        Contact contact;
        if (!FindContact(object, first, contact)) {
            object.travel.isClear = true;
            return MoveNearby(object);
        }
        const bool isStriker = contact.striker == &object;
        if (own)
            own->away += isStriker ? contact.hit.normal : -contact.hit.normal;
        const bool counts = !isStriker || contact.target->object;
        if (counts && contactsLeft == 0)
            break;
        if (counts)
            --contactsLeft;
        if (!Answer(object, contact, contacts < mostPushes))
            return Stay(object);
        const Target* const other = isStriker ? contact.target : FindTarget(*contact.striker);
        first = static_cast<std::uint32_t>(other - targets.data());
    }
    if (own)
        own->isStuck = true;
    Stay(object);
}

// Engines that press it on would keep it there.
void ArcadeSolver::Ways::BackOut(Target& target) const {
    target.jam.retreats -= time;
    if (!target.mover || !IsFree(*target.mover))
        return;
    target.mover->travel.rest = time;
    target.mover->ApplyImpulse(target.jam.retreat - target.mover->GetMotion(), {});
}

void ArcadeSolver::Ways::WatchJam(Target& target) const {
    constexpr float patience = 0.5f, length = 1; // seconds
    constexpr float speed = 20;                  // metres per second: after that, a ship can turn
    target.jam.lasts = std::max(target.jam.lasts + (target.isStuck ? time : -time), 0.0f);
    if (target.jam.lasts >= patience)
        target.jam = {0, length, WithLength(target.away, speed)};
    if (N5mVector velocity; target.mover->WantsOut(velocity))
        target.jam = {0, length, velocity};
}

// False: the object goes no further in this step.
bool ArcadeSolver::Ways::Answer(PhysicalObject& object, const Contact& contact, bool pushes) {
    PhysicalObject& striker = *contact.striker;
    auto* const struck = dynamic_cast<PhysicalObject*>(contact.hit.collidable);
    for (PhysicalObject* const pushed : {&striker, struck})
        if (pushed)
            pushed->travel.rest = time * static_cast<float>(1 - contact.share);
    const double side = &striker == &object ? 1 : -1;
    const ContactAnswer answer =
        pushes ? AnswerContact(striker, contact.hit, contact.arm, GetPointVelocity(striker, contact.arm),
                               GetSurfaceVelocity(contact))
               : ContactAnswer::GivesWay;
    if (answer == ContactAnswer::Waits) {
        object.travel.isNearRest = false;
        return false;
    }
    if (answer == ContactAnswer::GivesWay) {
        ShiftWay(object, contact.out * side);
        return true;
    }
    ChangeWay(striker, contact.share);
    if (struck)
        ChangeWay(*struck, contact.share);
    ShiftWay(object, Widen(contact.hit.normal) * (side * Gap));
    return true;
}

void ArcadeSolver::Ways::Go(PhysicalObject& object) {
    PhysicalObject::Travel& travel = object.travel;
    travel.done = true;
    travel.rest = 0;
    if (!object.IsPhysicsEnabled() || object.IsLoading())
        return;
    if (travel.position != object.GetPosition() || travel.orientation != object.GetOrientation()) {
        object.SetPosition(travel.position);
        object.SetOrientation(travel.orientation);
        travel.orientation = object.GetOrientation();
    }
    if (travel.isNearRest && object.IsAlmostStill())
        ComeToRest(object);
}

// An object that is registered more than once takes a further step, from where all have got to.
void ArcadeSolver::Ways::GoAgain(PhysicalObject& object) {
    for (std::uint32_t i = 0; i < targets.size(); ++i) {
        Target& target = targets[i];
        if (!solver.collidables[i].object || !target.object)
            continue;
        target.now = target.start = {target.object->GetPosition(), target.object->GetOrientation()};
        if (target.mover)
            target.mover->travel.starts = target.mover->travel.ends;
    }
    BeginWay(object);
    if (!object.travel.isClear)
        FindWay(object);
    Go(object);
}

void ArcadeSolver::Ways::ComeToRest(PhysicalObject& object) {
    // A script that was told of a contact since then may have removed it.
    Collidable* const below = object.travel.below;
    object.SetCollidable(Collidable::CollidableArray.IndexOf(below) >= 0 ? below : nullptr);
    object.SetVelocity({});
    object.SetAngularVelocity({});
}
