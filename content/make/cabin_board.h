#pragma once

#include "content/make/model.h"

// The board of the small ships' cockpits: three facets of painted metal round the pilot, with wells of dark
// glass for the instruments. Places on a facet are pixels of its part of the picture, from its left upper
// corner.
struct BoardFacet {
    static constexpr float PixelsPerMetre = 1400;
    static constexpr int PictureSize = 1024;

    N5mVector corner, right, down; // in the cockpit; of unit length
    float width, height;           // pixels
    float row;                     // where it begins in the picture

    N5mVector Find(float x, float y, float above = 0) const;      // so many metres nearer to the pilot
    N5mMatrix FindPlace(float x, float y, float above = 0) const; // X to the right, Y up, Z away from him
};
extern const BoardFacet boardMiddle, boardLeft, boardRight;

// What lies where.
struct BoardWell {
    float left, top, right, bottom;
};
inline constexpr BoardWell flightWell{62, 24, 340, 262}, gaugeWell{640, 24, 918, 262},
    weaponWell{182, 96, 400, 262};
inline constexpr float radarX = 490, radarY = 140, radarSize = 126, // its radius
    targetX = 406, targetY = 128, targetSize = 104, dialSize = 46;
