#pragma once

#include "engine/core/vector.h"

class N5aApplication;

// Something blows up on a planet's ground: it throws up earth, and smoke rises for half a minute.
void BlastGround(N5aApplication& game, const TVector<double>& place);
