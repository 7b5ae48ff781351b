#pragma once

#include "engine/core/vector.h"
#include "engine/core/weak.h"
#include "objects/object_reference.h"

#include <string_view>
#include <vector>

class LiveObject;
class RunningGame;
class Ship;
class dmLocation;
class dmLocationObject;
class dmShip;

// What lives in the player's location. Records of the world come to life when the player arrives, or when a
// script makes them; what has changed goes back into the records before he leaves. The objects themselves
// belong to the game's tasks.
class LiveObjects {
public:
    explicit LiveObjects(RunningGame& game)
        : game(game) {}

    // Once a frame: ships that have been loaded are shown, those that exploded go, and whoever flies into a
    // gate leaves.
    void Update();

    // Brings everything of the location to life where the player is now, but not his own ship.
    void AwakenLocation();
    const dmLocation* GetLocation() const { return location; }

    // Null for a record of another location.
    LiveObject* Create(dmLocationObject& record);

    // A new ship, which the game's tasks take over.
    void Register(Ship& ship);
    std::vector<Ship*> GetShips() const; // without the player's, in the order in which they came

    void Remove(dmLocationObject& record, bool destroyed);
    void OnShipDestroyed(Ship& ship); // any but the player's

    // Makes another type of ship of it. What was on board stays behind when the type changes.
    void ReloadShip(dmShip& record, std::string_view typeName);

    // Everything that lives, into its records.
    void Save();

    struct Destination {
        dmLocation& location;
        const TVector<double>& position; // metres from its centre
        bool onGround = false;
        double altitude = 0; // above the ground, for all but ships
    };
    // Any but the player's ship, whom Mission::pendingJump leads.
    void Relocate(dmLocationObject& record, const Destination& destination);

    // Into the neighbouring location, once he has flown there. Before anything moves: the ships of the last
    // one would be in the middle of this one.
    void FollowPlayer();

    // Through a gate, to where the linked one stands.
    void PassThroughGate(dmLocationObject& record, dmLocationObject& exit);

private:
    LiveObject* Make(dmLocationObject& record);
    void MakeShip(dmLocationObject& record, std::size_t position);
    LiveObject* MakeOther(dmLocationObject& record);
    void Forget(const Ship& ship);
    void DropExplodedShips();
    void ShowLoadedShips();
    const dmLocationObject* FindGateOnWay(const Ship& ship) const;
    void PassGates();
    void Release(dmLocationObject& record);

    RunningGame& game;
    dmLocation* location = nullptr;
    std::vector<WeakReference<Ship>> ships;
};

// A ship of another machine in the session. It ends together with its record, and moves only as it is told.
bool IsForeign(const dmLocationObject& record);

// What was on board stays behind when the type changes. False for an unknown type.
bool ChangeShipType(dmShip& ship, std::string_view typeName);

// The player's record, in front of a gate or at a place of another location. The game follows it there.
void PutAtGate(dmLocationObject& record, const dmLocationObject& gate, double distance, double aside = 0);
void PutAtPlace(dmLocationObject& record, const LiveObjects::Destination& destination);
