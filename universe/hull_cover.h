#pragma once

#include "effects/depth_cover.h"
#include "engine/core/vector.h"

class ArtificialObjectList;

// A station near by hides much of a planet, whose clouds take as long to draw where nobody sees them. So its
// hull gets depths in front of everything before the planet is drawn. They have to go before the station
// comes.
class HullCover {
public:
    HullCover();

    // With the matrices with which the objects will be drawn. The camera's place is metres. False when none
    // is so near.
    bool Draw(const ArtificialObjectList& objects, const TVector<double>& camera) const;

private:
    const DepthCover cover;
};
