#pragma once

#include "engine/core/vector.h"

class Ship;

// Turns a ship straight into a direction, without its turning engines: the farther off, the faster.
void SwingToward(Ship& ship, const N5mVector& direction, float strength);
