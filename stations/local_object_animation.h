#pragma once

#include "interiors/interior.h"
#include "stations/station_kinds.h"

// A station: an outside with check points and exits, and rooms in it.
class LocalObjectAnimation : public Exterior, public Interior {
public:
    using Exterior::Exterior;
    using LiveObject::game; // not that of the rooms
    ~LocalObjectAnimation() override;

    void InitFromDescription(dmLocationObject* record) override;

protected:
    void LaunchPlayer(bool withFilm, bool leavesInterior) override;
};
