#pragma once

#include "engine/core/matrix.h"

class N5wSystem;

// Whatever the player can enter.
class InnerObject {
public:
    virtual ~InnerObject() = default;

    virtual void Render() = 0;
    virtual int UpdatePendingRoom() = 0; // every frame; the frames until the next room is entered
    virtual bool IsRoomActive() const = 0;
    virtual void Leave() = 0;
};

class InteriorRoom {
public:
    virtual ~InteriorRoom() = default;

    virtual bool IsHidden() const = 0;
};

// The cabin of a gun tower, with a view of what is outside.
class ExternTowerRoom : public InteriorRoom {
public:
    virtual bool IsManned() const = 0;
    virtual double GetFieldOfView() const = 0;    // radians
    virtual N5mMatrix GetOutsideView() const = 0; // from the space around the player's ship into the eye
    virtual N5mMatrix GetOutsideProjection() const = 0;
};

// The rooms of a station, a port or a cruiser.
class Interior : public InnerObject {
public:
    virtual InteriorRoom* GetCurrentRoom() const = 0; // null outside
    virtual void UpdateInside() = 0;                  // its menu, over the picture
    virtual void RestoreRoom(const char* name) = 0;   // as a saved game left it
    virtual void EnterRoomByName(const char* name, bool withLoadingScreen, bool force) = 0;
};

// The gun tower in whose cabin the player is, or null.
inline ExternTowerRoom* GetTowerRoom(InnerObject* place) {
    auto* interior = dynamic_cast<Interior*>(place);
    return interior ? dynamic_cast<ExternTowerRoom*>(interior->GetCurrentRoom()) : nullptr;
}

class InteriorMenu {
public:
    virtual ~InteriorMenu() = default;

    virtual N5wSystem* GetSystem() = 0;
};
