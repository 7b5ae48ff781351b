#pragma once

#include "engine/core/vector.h"

#include <optional>

class LiveObject;
class Ship;

// Where a ship can come straight down at something that stands on the ground: on its pad if it has one, else
// on free and even ground beside it.
struct LandingPlace {
    TVector<double> point; // in the location
    N5mVector up;
};
std::optional<LandingPlace> FindLandingPlace(Ship& ship, const LiveObject& target);

// Away from the ground on which it stands.
N5mVector GetUpAt(const Ship& ship, const LiveObject& target);
