#pragma once

#include "engine/core/all_collection.h"
#include "engine/core/matrix.h"
#include "objects/artificial_object.h"
#include "stations/solid_body.h"

#include <vector>

class dmWorld;

// What pilots, players and their ships may ask of the stations that they fly to.

// The outside of something that can be entered: a station, a cruiser, a bar. Ships come in through its check
// points, one ship after the other, and leave by its exits. Places are in its own frame, in metres; there are
// none until it is loaded.
class Exterior : public ArtificialObject, public AllCollection<Exterior>, public SolidBody {
public:
    struct CheckPoint {
        N5mVector position;
        N5mMatrix orientation; // of its beacon
        float radius = 0;      // a ship that is nearer has passed it
    };
    struct Exit {
        N5mVector position;
        N5mMatrix matrix; // which way ships come out
    };

    explicit Exterior(GameScene& game);
    ~Exterior() override;

    // In the order in which they are flown. From the last one but one to the last, ships are taken in.
    const std::vector<CheckPoint>& GetCheckPoints() const;
    const std::vector<Exit>& GetExits() const; // at least one, as soon as it is loaded
    TVector<double> ToLocation(const N5mVector& place) const;
    N5mVector GetWayOut() const; // of unit length, against the way in
    N5mVector GetEntry() const;  // before the first check point, so that ships come in straight
    N5mVector FindBerth(const LiveObject& ship) const; // next to it, round the entry, where nobody is

    bool CheckPointsEnabled() const { return enterEnabled; } // it lets ships in
    void SetCheckPointsEnabled(bool on) { enterEnabled = on; }
    static void EnableAllEnters(dmWorld& world, bool on); // of all stations, also of those far away

    // The ship that has the way in, from its first check point on. Everybody else waits.
    LiveObject* GetDockingShip() const { return dockingShip; }
    bool IsFreeFor(const LiveObject& ship) const { return dockingShip.IsNull() || dockingShip == &ship; }
    // Who wants in asks again and again from near by, and says for how many seconds already: when the way is
    // free, it goes to who has waited longest. How many go in before him; 0: the way is his.
    int AskForWay(LiveObject& ship, float waited);
    bool IsAwaited() const; // somebody asks
    void GiveWay(LiveObject& ship) { dockingShip = &ship; }
    void LeaveWay(const LiveObject& ship); // nothing when it is another's
    // The check point that comes next for whoever flies in: it is seen among the others.
    static constexpr int NoCheckPoint = -1;
    int GetNextCheckPoint() const { return nextCheckPoint; }
    void ShowNextCheckPoint(int index) { nextCheckPoint = index; }

    // How near a place in its own frame is: below 1 it lies within the ellipsoid around it. Infinite for one
    // that has none.
    float MeasureNearness(const N5mVector& place) const;
    bool Surrounds(const TVector<double>& place) const;      // it lies in the hull
    const N5String& GetExteriorFilm() const { return film; } // a script, shown when a ship leaves

    virtual bool IsLandingManual() const { return false; } // the pilot did it by hand

    void InitFromDescription(dmLocationObject* record) override;
    void SaveToDescription() override;
    void CreateShadow() override;
    void ReleaseShadow() override;
    void Render(DWORD flags, DrawExtra extra) override;

    void LeaveSolver() override { LeaveCollisions(); }
    bool CollidesWith(PhysicalObject& object) override;
    bool TestSphere(const Sweep& sweep, SweepHit& hit) override;

protected:
    bool HoldsWhatIsInside() const override { return false; }
    // For those with a prototype of their own, which they load themselves.
    void InitExteriorPart(dmLocationObject* record);
    void OnLoading() override;

private:
    struct Guest {
        LiveObjectPointer ship;
        float waited;
        double asked; // when
    };
    bool StillAsks(const Guest& guest) const;

    void ReadExits();
    void ReadCheckPoints();
    void DrawBeacons(DWORD flags, DrawExtra extra);

    N5String iniFile, beaconFile, film;
    N5tNode* beacon = nullptr; // of the model store
    std::vector<CheckPoint> checkPoints;
    std::vector<Exit> exits;
    std::vector<Guest> guests; // who has waited longest comes first
    LiveObjectPointer dockingShip;
    int nextCheckPoint = NoCheckPoint;
    N5mVector ovaloidCentre, ovaloidRadii;
    bool enterEnabled = false;
};

// What ships land on to be let in. Its frame has Z up.
class PortBase : public ArtificialObject {
public:
    static constexpr int NoPlace = -1;

    using ArtificialObject::ArtificialObject;

    virtual int GetParkingPlaceCount() const = 0;
    virtual N5mVector GetParkingPlacePosition(int index) const = 0; // in its own frame
    virtual N5mVector GetExitPosition() const = 0;                  // over which ships come and go
    TVector<double> ToLocation(const N5mVector& place) const;

    // The free place next to a ship becomes its own until it is 1500 metres away; NoPlace when all are taken.
    // Pilots may ask before they land; who has landed gets the place next to him.
    int AssignParkingPlace(LiveObject& ship);
    LiveObject* GetParkedShip(int place) const;

    void Update() override;

private:
    std::vector<LiveObjectPointer> parked; // by place
};
