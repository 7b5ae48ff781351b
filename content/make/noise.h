#pragma once

#include "engine/core/vector.h"

// From -1 to 1, smooth, different for each whole number.
float Noise(const N5mVector& at);

// Noise of ever finer grain.
float Roughness(N5mVector at, int grains);
