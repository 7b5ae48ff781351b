/*
 * Keeps the lists of moving objects and collidables, and in step with them each thing's pointer to
 * its solver: Add sets it, and Remove clears it with the last entry. During a step a Stepping
 * guard makes Remove blank entries instead of taking them out, and clears the blanks away at its
 * end.
 */
#include "objects/physics/physics_solver.h"

#include "objects/physics/collidable.h"
#include "objects/physics/physical_object.h"

namespace {

template <class List, class T>
int Find(const List& list, const T* thing) {
    for (std::uint32_t i = 0; i < list.Count(); ++i)
        if (list[i].object == thing)
            return static_cast<int>(i);
    return -1;
}

} // namespace

template <class T>
void PhysicsSolver::Add(TArray<ObjRec<T>>& list, T* thing, bool owned) {
    list.Add({thing, owned});
    thing->solver = this;
}

template <class T>
void PhysicsSolver::Remove(TArray<ObjRec<T>>& list, T* thing) {
    const int index = thing ? Find(list, thing) : -1;
    if (index < 0)
        return;
    // Closing the gap during a step would shift the entries behind it under whoever walks the list
    // by index. Nothing is deleted here, owned or not.
    if (stepping)
        list[static_cast<std::uint32_t>(index)].object = nullptr;
    else
        list.RemoveAt(static_cast<std::uint32_t>(index));
    if (Find(list, thing) < 0)
        thing->solver = nullptr;
}

template <class T>
void PhysicsSolver::Empty(TArray<ObjRec<T>>& list) {
    while (!list.IsEmpty()) {
        // A copy, since Remove takes the entry away. This must run outside of a step, when Remove
        // really shortens the list.
        const auto [thing, owned] = list[0];
        Remove(list, thing);
        if (owned)
            delete thing; // with any other entries of its own
    }
}

PhysicsSolver::~PhysicsSolver() {
    // Objects go first: one that is deleted takes itself off the collidable it rests on, which
    // must still exist.
    Empty(objects);
    Empty(collidables);
}

void PhysicsSolver::AddPhysicalObject(PhysicalObject* object, bool owned) {
    if (!object)
        return;
    if (object->solver != this)
        object->LeavePhysics();
    Add(objects, object, owned);
}

void PhysicsSolver::AddCollidable(Collidable* collidable, bool owned) {
    if (!collidable)
        return;
    if (collidable->solver != this)
        collidable->LeaveCollisions();
    Add(collidables, collidable, owned);
}

void PhysicsSolver::RemovePhysicalObject(PhysicalObject* object) {
    Remove(objects, object);
    // While another entry is left, the object is still stepped and needs what is known of its way.
    if (object && !object->solver)
        object->travel = {};
}

void PhysicsSolver::RemoveCollidable(Collidable* collidable) { Remove(collidables, collidable); }

PhysicsSolver::Stepping::Stepping(PhysicsSolver& solver)
    : solver(solver) {
    solver.stepping = true;
}

PhysicsSolver::Stepping::~Stepping() {
    solver.stepping = false;
    const auto sweep = [](auto& list) {
        // Backwards, so that a removal doesn't shift entries still to be looked at.
        for (std::uint32_t i = list.Count(); i-- > 0;)
            if (!list[i].object)
                list.RemoveAt(i);
    };
    sweep(solver.objects);
    sweep(solver.collidables);
}
