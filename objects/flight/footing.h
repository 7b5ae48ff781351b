#pragma once

#include "engine/core/vector.h"

class DynamicShip;

// A ship comes to rest on the three of its points that first end the fall of its middle, which is between
// them. The tilt is how far they are from lying flat on the ground below, or from being level where they only
// lean on something built: an axis in the ship's own frame, as long as the angle's sine. False when there is
// no such ground.
bool FindTiltOnGround(DynamicShip& ship, N5mVector& tilt);

// On something that is too narrow for its feet, a gun tower, say. It stays there as long as it is level. One
// that has settled may have a foot beside the edge of a roof.
bool LiesOnTop(DynamicShip& ship, bool hasSettled);
