#pragma once

#include "interiors/interior.h"
#include "interiors/room.h"

// The cabin of a gun tower, with a view of what is outside.
class ExternTowerRoom : public InteriorRoom {
public:
    using InteriorRoom::InteriorRoom;

    virtual bool IsManned() const = 0;
    virtual double GetFieldOfView() const = 0;    // radians
    virtual N5mMatrix GetOutsideView() const = 0; // from the space around the player's ship into the eye
    virtual N5mMatrix GetOutsideProjection() const = 0;
};

// The gun tower in whose cabin the player is, or null.
inline ExternTowerRoom* GetTowerRoom(InnerObject* place) {
    auto* interior = dynamic_cast<Interior*>(place);
    return interior ? dynamic_cast<ExternTowerRoom*>(interior->GetCurrentRoom()) : nullptr;
}
