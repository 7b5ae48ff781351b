#pragma once

#include "engine/core/vector.h"

class Ship;

// Who turns the nose of a ship. The tasks of its pilot ask for it, as often as they like in a frame; when all
// have been at work, one of them gets it. Were two to turn it, each would take back what the other begins.
class Helm {
public:
    // What for. The later in this list, the more urgent; of several alike the one that asked last gets it.
    // Whoever it is, the nose stays above what StayAbove has asked for.
    enum Reason {
        Nothing,
        Course,    // to fly somewhere, to aim
        Collision, // to avoid one
        Reflex,    // which works the engines itself
    };

    explicit Helm(Ship& ship)
        : ship(ship) {}

    // ---- For tasks. Directions are those of the location.

    void Turn(const N5mVector& direction, Reason reason = Course);
    void TurnAbout(const N5mVector& angles); // radians about the ship's own axes, within a second or two
    void LieWithUp(const N5mVector& up);
    void TurnHard(int channel);              // as fast as it can, to the side of one of the turning engines
    void Roll(float angle);                  // beside all others, like TurnAbout
    void HoldStraight();
    void LeaveToReflex() { asked = {.reason = Reflex}; }

    // Metres above the ground: from `enough` on the nose may point anywhere, at `least` it climbs steeply.
    void StayAbove(float least, float enough);

    // ---- For the pilot, before and after his tasks

    void Release();
    void Steer();
    bool TurnsToward() const { return asked.reason != Nothing && asked.way == Way::Toward; }

private:
    enum class Way { Toward, About, Straight };
    struct Turning {
        Reason reason = Nothing;
        Way way = Way::Straight;
        N5mVector vector{}; // a direction, or angles
        bool isHard = false;
    };
    void Ask(const Turning& turning);

    bool Raise(N5mVector& direction) const; // true: the ground was nearer
    void TurnToward(const N5mVector& direction, bool isHard);
    void Push(const N5mVector& angles);
    void LetGo();

    Ship& ship;
    Turning asked;
    float least = 0, enough = 0; // metres
    bool turnedHard = false;     // in the frame before
};
