#pragma once

#include "engine/core/quaternion.h"
#include "objects/object_pointer.h"
#include "ships/ship_hooks.h"

class Exterior;
class Ship;

// The way of a ship into a station and out of it.
//
// Near a station the ship looks for its check points. Who flies through them one after the other has the way
// in for himself, until he stays between them for a minute while others wait. At the last one but two the
// ship must be slow and upright and fly straight ahead: from there the station takes it in. In the dock it
// rests until its pilot uses the engines, or others wait and he has nothing to do. The station moves it out
// through the opening; the player is shown a film.
//
// A hull is solid, but not for those whom the station holds, who leave its dock, or who were put into it:
// until they are away from it they fly through.
class ShipDocking {
public:
    explicit ShipDocking(Ship& ship)
        : ship(ship) {}
    ~ShipDocking() { LetGo(); }
    ShipDocking(const ShipDocking&) = delete;
    ShipDocking& operator=(const ShipDocking&) = delete;

    // In each step of the solver. True: the ship is held, and nothing else may move it.
    bool Step(float time);

    void TakeOff(bool playFilm, bool leaveInterior);
    void EndTakeOffFilm();
    void SkipFilm(); // the usual one
    void LetGo();    // whatever it was doing; the pilot has the ship again

    Exterior* GetSite() const; // that it is near to or in; null for none
    int GetCheckPoint() const { return checkPoint; }
    bool HoldsShip() const { return state >= State::Landing; }
    bool IsDocked() const { return state == State::Docked; }
    bool IsWithin(const Exterior& exterior) const;                 // its hull doesn't touch the ship
    bool IsOnItsWay() const { return HoldsShip() && !IsDocked(); } // in or out
    bool IsLeaving() const { return state == State::GettingOut; }  // it is still in the way of others

    void Save() const; // into the ship's record
    void Load();       // as soon as the stations are there

private:
    static constexpr int None = -1;
    enum class State {
        Flying,     // perhaps along the check points
        Restored,   // near a station, as a saved game left it
        GettingOut, // past the opening; the way stays its own
        // From here on the ship is held.
        Landing,
        Docked,
        Leaving,
        InFilm,
        InUsualFilm, // of stations without one of their own
    };

    bool IsInFilm() const { return state >= State::InFilm; }
    void Become(State newState);

    void WatchHulls();
    bool MayDock(const Exterior& exterior) const;
    N5mVector GetPlace(const Exterior& exterior) const; // of the ship, in the station's frame
    void FindSite();
    void GoTo(int newCheckPoint);
    void FlyCheckPoints(Exterior& exterior, float time);
    static int GetGate(const Exterior& exterior); // the last check point that it flies through by itself
    bool IsAt(const Exterior& exterior, int index) const;
    void GoOnInside(Exterior& exterior);
    void TakeWay(Exterior& exterior);
    void PassCheckPoint(Exterior& exterior);
    void SendBack(DockingFault fault); // to the first light
    bool LosesWay(const Exterior& exterior, float time);
    bool IsFlownIn() const;
    DockingFault FindFault(const Exterior& exterior) const;

    void Land(Exterior& exterior);
    void MoveIn(Exterior& exterior, float time);
    void ArriveAt(Exterior& exterior);
    void RestIn(Exterior& exterior, float time);
    void MakeRoom(Exterior& exterior, float time);
    void GetOut(Exterior& exterior);
    bool IsOnWayOut(const Exterior& exterior) const;
    void LeaveWay();
    bool IsBlocked(const N5mVector& way) const;
    void MoveOut(Exterior& exterior, float time);
    void EnterRooms(Exterior& exterior);
    void Hold();
    void Place(const Exterior& exterior, const N5mVector& place, const N5mQuaternion& orientation);
    N5mVector GetDock(const Exterior& exterior) const; // where the ship stands on its lowest point
    void StopEngines();
    bool WantsToLeave() const;

    void PutAtExit(const Exterior& exterior);
    void PlayFilm(Exterior& exterior);
    void ShowUsualFilm();
    void WatchFilm(float time);

    Ship& ship;
    LiveObjectPointer site;
    LiveObjectPointer hull; // that it gets out of
    State state = State::Flying;
    bool waits = false;      // for the way in
    bool isSentBack = false; // and still where it happened
    int checkPoint = None;   // that comes next
    float idleTime = 0;      // seconds, while others wait

    float stateTime = 0; // seconds
    bool filmWasShown = false;
    N5mVector start, startVelocity, startSpin; // of the landing; the first two in the station's frame
    N5mQuaternion startOrientation;
    float startThrust = 0;
};
