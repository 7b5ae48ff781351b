#pragma once

#include "engine/core/arrays.h"

#include <memory>

class Collidable;
class PhysicalObject;

// Knows what moves and what can be met in the player's location. Whatever is registered leaves by itself when
// it is destroyed. Registering with another solver ends the first registration; registering twice makes two
// entries, and the object is stepped twice.
class PhysicsSolver {
public:
    PhysicsSolver() = default;
    virtual ~PhysicsSolver(); // deletes what it owns
    PhysicsSolver(const PhysicsSolver&) = delete;
    PhysicsSolver& operator=(const PhysicsSolver&) = delete;

    virtual void AddPhysicalObject(PhysicalObject* object, bool owned = false);
    virtual void AddCollidable(Collidable* collidable, bool owned = false);
    virtual void RemovePhysicalObject(PhysicalObject* object);
    virtual void RemoveCollidable(Collidable* collidable);

    virtual void Step(float time) = 0; // seconds, at most 0.1

protected:
    // An entry without an object left during a step and goes when the step ends.
    template <class T>
    struct ObjRec {
        T* object;
        bool owned;
    };
    TArray<ObjRec<PhysicalObject>> objects; // stepped and tested in this order
    TArray<ObjRec<Collidable>> collidables;

    // Keeps the entries in their places while there is one.
    class Stepping {
    public:
        explicit Stepping(PhysicsSolver& solver);
        ~Stepping();
        Stepping(const Stepping&) = delete;
        Stepping& operator=(const Stepping&) = delete;

    private:
        PhysicsSolver& solver;
    };

private:
    template <class T>
    void Add(TArray<ObjRec<T>>& list, T* thing, bool owned);
    template <class T>
    void Remove(TArray<ObjRec<T>>& list, T* thing);
    template <class T>
    void Empty(TArray<ObjRec<T>>& list);

    bool stepping = false;
};

// Moves ships as the game wants it: first all forces become velocities, then everybody looks for a way that
// nothing is in, and then all go.
class ArcadeSolver : public PhysicsSolver {
public:
    ArcadeSolver();
    ~ArcadeSolver() override;

    void Step(float time) override;

private:
    class Ways;

    static void Accelerate(PhysicalObject& object, float time);

    std::unique_ptr<Ways> ways;
};
