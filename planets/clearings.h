#pragma once

#include "engine/core/vector.h"

#include <vector>

class PlanetGround;

// Where something stands on the ground no trees grow: a circle in metres, in the axes of the ground.
struct Clearing {
    TVector<double> middle;
    double radius;

    bool Touches(const TVector<double>& place, double reach) const {
        return (place - middle).LengthSquared() < (radius + reach) * (radius + reach);
    }
};

// Round the buildings of the player's location, and round the gates of races that lead through the trees.
std::vector<Clearing> FindClearings(const PlanetGround& ground);
