#pragma once

#include "player/cabin.h"
#include "player/dials.h"
#include "player/radar.h"
#include "player/target_picture.h"

// The radar and, beside it, the picture of the target.
class Scopes {
public:
    explicit Scopes(const ShipTarn& ship);

    using Spot = std::optional<CabinaBase::ScreenSpot>; // nothing while it isn't shown
    struct Places {
        Spot radar, target;
        Spot pad; // of a cockpit, on which the target stands
    };
    Places FindPlaces() const;
    void Draw();

private:
    const ShipTarn& ship;
    const CabinaBase::ScreenSpot home; // of the radar, where neither a cockpit nor drawers are in its way
    Dials dials;
    Radar radar;
    TargetPicture target;
};
