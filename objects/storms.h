#pragma once

#include "engine/core/vector.h"

class TarnLocation;

// Near the poles of planets with air there are storms that the player's ship can't stand.

constexpr double StormHeight = 100; // kilometres above the ground

// Whether they are below a position, or no farther than so many degrees from there.
bool HasStormsBelow(const TarnLocation& place, const TVector<double>& position, double within = 0);
