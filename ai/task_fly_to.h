#pragma once

#include "ai/ai_ship_task.h"

// Flies somewhere. From space it goes down into the air above its aim, and from the air straight up into
// space before it goes on.
class TaskFlyTo : public AIShipTask {
public:
    using AIShipTask::AIShipTask;

protected:
    static constexpr float AnySpeed = -1;

    // What counts as there.
    struct Arrival {
        float radius = 0;           // metres
        float speed = AnySpeed;     // metres per second
        float minimumHeight = 1000; // above the ground on the way
        bool turnsFirst = false;    // on the spot: a freighter would circle round a near point for ever
    };
    // A frame's steering. True: it is there, and nothing was steered.
    bool SteerToPoint(const TVector<double>& target, const Arrival& arrival);

    // The same without braking; true as soon as the ship has passed the point, seen along a direction.
    // Projection: how far it was from there, along the direction.
    bool SteerAlongPath(const TVector<double>& target, const N5mVector& direction, float& projection,
                        float minimumHeight);

    // Nothing is on the straight way there, and no planet either.
    bool IsWayFree(const N5mVector& offset);
    float GetOrbitalWay(float speed) const;
    float GetPlanetaryWay(float whole) const;
    float GetRoomAhead() const;

    float speedLimit = -1; // metres per second; below 0 there is none

private:
    enum Regime : int { Direct, Climb, Descend };
    struct Margins { // metres around the top of the air
        double above, below;
    };
    TVector<double> FindWaypoint(const TVector<double>& target, const Margins& margins);

    bool IsFarAcrossLand(const TVector<double>& target, const Margins& margins) const;
    bool BrakesByItself(const TVector<double>& target) const;

    struct Course {
        float distance = 0;  // to the aim
        float clearance = 0; // what is free of it
        float ahead = 0;     // the cosine between the nose and the way
    };
    Course Head(const TVector<double>& aim, float minimumHeight, bool keepsOutOfAir);
    bool BrakeTo(float wanted);
    void Drive(const Course& course, const Arrival& arrival);
    bool MayGoOn(const Course& course, float arrivalSpeed, bool usesOrbital) const;
    float ComeDownTo(const TVector<double>& aim, float minimumHeight) const;
    float GetSpeedAmongRocks() const;
    void UseOrbital(bool forward, bool brake);
    bool Sprints(const Course& course, float arrivalRadius);
    bool ComesOff();
    bool TakesOff(bool isSteep);

    Regime regime = Direct;
    TArray<TVector<double>> aims; // obstacles leave the aim free

    float stillFor = 0, comesOffFor = 0, takesOffFor = 0; // seconds
    N5mVector wayOff;
};
