#pragma once

#include "player/dials.h"
#include "player/radar.h"
#include "player/target_picture.h"

// The radar and, beside it, the picture of the target.
class Scopes {
public:
    explicit Scopes(const ShipTarn& ship);

    void Draw();

private:
    const ShipTarn& ship;
    const CabinaBase::ScreenSpot home; // of the radar, where neither a cockpit nor drawers are in its way
    Dials dials;
    Radar radar;
    TargetPicture target;
};
