#pragma once

#include "engine/core/arrays.h"

class Collidable;
class PhysicalObject;

// Knows what moves and what can be met in the player's location. Whatever is registered leaves by itself when
// it is destroyed. Registering with another solver ends the first registration.
class PhysicsSolver {
public:
    PhysicsSolver() = default;
    virtual ~PhysicsSolver();
    PhysicsSolver(const PhysicsSolver&) = delete;
    PhysicsSolver& operator=(const PhysicsSolver&) = delete;

    virtual void AddPhysicalObject(PhysicalObject* object, bool owned = false);
    virtual void AddCollidable(Collidable* collidable, bool owned = false);
    virtual void RemovePhysicalObject(PhysicalObject* object);
    virtual void RemoveCollidable(Collidable* collidable);

    virtual void Step(float time) = 0; // seconds, at most 0.1

protected:
    template <class T>
    struct ObjRec {
        T* object;
        bool owned;
    };
    TArray<ObjRec<PhysicalObject>> objects; // stepped and tested in this order
    TArray<ObjRec<Collidable>> collidables;
};

class ArcadeSolver : public PhysicsSolver {
public:
    void Step(float time) override;
};
