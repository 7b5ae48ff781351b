#pragma once

#include "ai/route.h"
#include "engine/core/arrays.h"

#include <limits>

class AIShip;
class AIShipTask;
class Ship;

// What counts as there.
struct Arrival {
    static constexpr float AnySpeed = -1;

    float radius = 0;                                     // metres
    float speed = AnySpeed;                               // metres per second
    float minimumHeight = 1000;                           // above the ground on the way
    float speedLimit = std::numeric_limits<float>::max(); // on the way, too
    bool isFollowed = false;                              // it flies on: nobody passes it
    bool turnsFirst = false; // on the spot: a freighter would circle round a near point for ever
};

// Flies a pilot's ship to the next place of its way: as fast as it can, and slowly enough for what comes.
class Drive {
public:
    explicit Drive(AIShipTask& task)
        : task(task) {}

    void FlyTo(const Route::Waypoint& next, const Arrival& arrival);
    bool Brake(const Arrival& arrival); // true: it is slow enough

    Route::Traveller GetTraveller() const;
    float GetOrbitalWay(float speed) const; // metres that the orbital engine needs to get down to it

private:
    struct Course {
        const Arrival& arrival;
        bool isGoal;
        float distance;  // to the next place
        float clearance; // what is free of it
        float ahead;     // the cosine between the nose and the way
        float nearest;   // what is free where the nose points
        float bearable;  // metres per second among rocks
        float room;      // what is left to the planetary engine when the orbital one has braked
    };
    Course Head(const Route::Waypoint& next, const Arrival& arrival);
    float FindRoomAhead(const TArray<TVector<double>>* aims);
    N5mVector FlyPast(const Route::Waypoint& next, const Arrival& arrival, float distance) const;

    // Each does it if it is time for that, and says so.
    bool ComeOff();
    bool TurnFirst(const Course& course);
    bool Sprint(const Course& course);
    bool TakeOff(bool isSteep);

    bool MustBrake(const Course& course) const;
    void Cruise(const Course& course);

    bool UsesOrbital(const Course& course) const;
    float GetPlanetaryWay(float whole) const;

    AIShip& GetPilot() const;
    Ship& GetShip() const;

    AIShipTask& task;
    float stillFor = 0, comesOffFor = 0, takesOffFor = 0; // seconds
    N5mVector wayOff;
};
