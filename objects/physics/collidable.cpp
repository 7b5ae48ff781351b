/*
 * Keeps the list of all collidables and searches it for the nearest thing that a ray or a swept
 * sphere meets. Constructor and destructor maintain the list, and the destructor also cuts the
 * ties that other objects hold to this one. Both searches test each entry into a record of its own
 * and copy it to the caller's only when it is nearer, so a miss changes nothing there.
 */
#include "objects/physics/collidable.h"

#include "objects/physics/physical_object.h"
#include "objects/physics/physics_solver.h"

TArray<Collidable*> Collidable::CollidableArray;

Collidable::Collidable() { CollidableArray.Add(this); }

Collidable::~Collidable() {
    CollidableArray.RemoveAt(static_cast<std::uint32_t>(CollidableArray.IndexOf(this)));
    LeaveCollisions();
    // Springs point to their collidable and would test it again in the next step.
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        object->ForgetContacts(*this);
    // SetCollidable must take the object off this list, or the loop never ends.
    while (!attached.IsEmpty())
        attached[0]->SetCollidable(nullptr);
}

void Collidable::LeaveCollisions() {
    // Ends only when RemoveCollidable has cleared the solver pointer.
    while (solver)
        solver->RemoveCollidable(this);
}

void Collidable::AddAttached(PhysicalObject& object) {
    // Listed once at most, so a single removal is enough.
    if (attached.IndexOf(&object) < 0)
        attached.Add(&object);
}

void Collidable::RemoveAttached(PhysicalObject& object) {
    const int index = attached.IndexOf(&object);
    if (index >= 0)
        attached.RemoveAt(static_cast<std::uint32_t>(index));
}

bool Collidable::RayCastAll(const TVector<double>& start, const TVector<double>& end, RayHit& hit,
                            Collidable* skipped, CollisionKinds kinds) {
    // Read before the loop, because a hit overwrites the whole record.
    const int query = hit.queryKind;
    const float duration = hit.duration;
    double nearest = 0;
    bool any = false;
    for (std::uint32_t i = 0; i < CollidableArray.Count(); ++i) {
        Collidable* const collidable = CollidableArray[i];
        if (collidable == skipped)
            continue;
        RayHit found;
        found.collidable = skipped;
        found.queryKind = query;
        found.duration = duration;
        if (!collidable->TestSegment(start, end, found, kinds))
            continue;
        const double distance = (found.point - start).LengthSquared();
        // At equal distance the earlier entry stays.
        if (any && distance >= nearest)
            continue;
        any = true;
        nearest = distance;
        hit = found;
    }
    return any;
}

bool Collidable::SphereCastAll(const Sweep& sweep, SweepHit& hit, SphereCollisionFilter* filter) {
    // Null when nothing is steered or it is no collidable; then no entry is left out.
    const Collidable* own = dynamic_cast<Collidable*>(sweep.steered);
    double nearest = 0;
    bool any = false;
    for (std::uint32_t i = 0; i < CollidableArray.Count(); ++i) {
        Collidable* const collidable = CollidableArray[i];
        if (collidable == own)
            continue;
        SweepHit found; // most are elsewhere: all else is asked last
        if (!collidable->TestSphere(sweep, found) || collidable->SkipInSweeps() ||
            (filter && filter->Skips(*collidable)))
            continue;
        // Measured to the near side of the sphere: a point 100 away with radius 30 counts as 70
        // and beats one 80 away with radius 5, at 75. It is negative when the start lies within
        // that radius.
        const double distance = (found.point - sweep.start).Length() - found.radius;
        if (any && distance >= nearest)
            continue;
        any = true;
        nearest = distance;
        hit = found;
        hit.collidable = collidable;
    }
    return any;
}
