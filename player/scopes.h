#pragma once

#include "player/dials.h"
#include "player/radar.h"
#include "player/target_picture.h"

// The radar and the picture of the target, in the lower left corner of the screen.
class Scopes {
public:
    explicit Scopes(const ShipTarn& ship)
        : ship(ship)
        , dials(ship)
        , target(ship) {}

    void Draw();

private:
    const ShipTarn& ship;
    Dials dials;
    Radar radar;
    TargetPicture target;
};
