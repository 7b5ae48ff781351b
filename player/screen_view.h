#pragma once

#include "engine/core/matrix.h"

// What a picture shows where. Points are given in the frame of the player's ship; places on the screen run
// from 0, 0 at the left upper corner to 1, 1.
struct ScreenView {
    struct Place {
        float x, y;
        float depth; // metres before the eye; negative behind it
    };

    Place Project(const N5mVector& point) const;
    N5mVector GetRay(float x, float y) const; // from the eye through a place, of unit length

    N5mMatrix view, projection;
};
