#pragma once

#include "engine/core/matrix.h"
#include "engine/core/quaternion.h"
#include "objects/physics/nearby_collidables.h"
#include "objects/physics/physics_solver.h"
#include "objects/physics/ray_hit.h"

#include <limits>
#include <utility>
#include <vector>

class LiveObject;
class TurningGround;

// How objects get from one place to the next, and what is in their way.
class ArcadeSolver::Ways {
public:
    explicit Ways(ArcadeSolver& solver)
        : solver(solver) {}

    void Step(float step); // seconds

private:
    // In metres. A point that ends on a surface may begin the next step behind it, by rounding alone.
    static constexpr double Gap = 0.001;

    struct Pose {
        TVector<double> position;
        N5mQuaternion orientation;

        bool operator==(const Pose&) const = default;
    };

    // Leads what goes with an object from one place of it to another.
    class Carried {
    public:
        Carried(const Pose& from, const Pose& to);
        TVector<double> operator()(const TVector<double>& point) const;
        Pose operator()(const Pose& other) const;

    private:
        const TVector<double> from, to;
        const bool turns;
        N5mQuaternion turn;
        N5mMatrix rotation;
    };

    // Of an object that is wedged between others: it finds no way and can't even turn. After a while it backs
    // out.
    struct Jam {
        float lasts = 0;    // seconds
        float retreats = 0; // seconds that it still backs out
        N5mVector retreat;  // metres per second
    };

    // Something that others can meet. It has the number of its entry in the solver's list.
    struct Target {
        Collidable* collidable = nullptr;
        LiveObject* object = nullptr;                          // null: it stands still
        PhysicalObject* mover = nullptr;                       // null: others can't push it
        TurningGround* turning = nullptr;                      // its parts turn
        Pose start;                                            // where it was when the step began
        Pose now;                                              // where it is until everybody goes
        double size = std::numeric_limits<double>::infinity(); // no part of it is further from its position
        bool isStuck = false;                                  // it has found no way in this step
        N5mVector away;                                        // from what was in its way
        Jam jam;
    };

    // Where places of an object begin and end their ways.
    struct Paths {
        TArray<TVector<double>> starts, ends;
    };

    // How the points of an object, the striker, meet one target.
    struct Contact {
        PhysicalObject* striker = nullptr;
        const Target* target = nullptr;
        std::uint32_t hits = 0;
        double distances = 0;        // of all hits from where their points are
        double share = 0;            // of the way of the point that hits first
        RayHit hit;                  // of that point; the normal leads to where it comes from
        N5mVector arm;               // from the striker's position to it
        TVector<double> out;         // the shortest way for it to end outside
        Collidable* below = nullptr; // known from the second hit on: one point alone rests on nothing
    };

    // ---- Ways

    static bool IsFree(const PhysicalObject& object); // to go somewhere
    Pose PlanPose(const PhysicalObject& object) const;
    void BeginWay(PhysicalObject& object) const;
    void PlanWay(PhysicalObject& object) const;
    static void ShiftWay(PhysicalObject& object, const TVector<double>& aside);
    void ChangeWay(PhysicalObject& object, double share);
    void Stay(PhysicalObject& object);
    void FindWay(PhysicalObject& object);
    bool Answer(PhysicalObject& object, const Contact& contact, bool pushes);
    void FindWays();
    void BackOut(Target& target) const;
    void WatchJam(Target& target) const;
    static void Go(PhysicalObject& object);
    void GoAgain(PhysicalObject& object);
    static void ComeToRest(PhysicalObject& object);

    // ---- What is near

    void FindTargets();
    void TakeAlong(PhysicalObject& object);
    void FindPart(Target& target, const PhysicalObject& object) const;
    void PlaceTargets();
    Pose FindStart(const Target& target, const Pose& before) const;
    Target* FindTarget(const PhysicalObject& object); // null: nobody can meet it
    static NearbyCollidables::Box GetReach(const PhysicalObject& object);
    void MoveNearby(const PhysicalObject& object);

    // ---- Contacts

    static Pose GetEnd(const Target& target);
    static bool MayReach(const PhysicalObject& object, double size, const Target& target);
    bool FindContact(PhysicalObject& object, std::uint32_t first, Contact& contact);
    static bool StandsStill(const Target& target);
    bool AreInTheWay(PhysicalObject& object, const Target& target);
    static Contact TestPoints(PhysicalObject& striker, const Target& target);
    static Contact TestPaths(PhysicalObject& striker, const TArray<TVector<double>>& starts,
                             const TArray<TVector<double>>& ends, const Target& target);
    Contact TestCloseAbove(PhysicalObject& striker, const Target& target, const Contact& contact,
                           float close); // metres
    void AddOtherGround(PhysicalObject& striker, Contact& ground);
    Contact TestSpokes(PhysicalObject& striker, const Target& target, bool isWhole); // else its middle alone
    N5mVector GetPointVelocity(const PhysicalObject& object, const N5mVector& arm) const;
    N5mVector GetSurfaceVelocity(const Contact& contact) const;

    ArcadeSolver& solver;
    float time = 0; // of the step

    std::vector<Target> targets;
    std::vector<std::pair<const PhysicalObject*, std::uint32_t>> numbers; // of those that move, sorted
    NearbyCollidables nearby;
    std::vector<std::uint32_t> candidates; // that the object on its way may meet
    Paths spokes;                          // kept for their memory
    std::vector<std::uint32_t> repeated;   // entries of objects that have an earlier one

    std::uint32_t contactsLeft = 1; // that are answered in this step
    std::uint32_t firstToGo = 0;
};
