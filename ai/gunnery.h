#pragma once

#include "engine/core/vector.h"

class LiveObject;
class Ship;

// How pilots aim. Distances are metres.

bool IsInView(const N5mVector& direction); // from the cockpit; in the ship's frame

N5mVector DrawDirection(); // any, of unit length

// How far ahead of a target the primary weapons must aim to meet it.
N5mVector GetLead(Ship& ship, const LiveObject& target, float distance);

// How far beside it a pilot aims who misses by this angle at most, in degrees.
N5mVector DrawMiss(float degrees, float distance);
