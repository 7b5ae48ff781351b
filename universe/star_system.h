#pragma once

#include "universe/location.h"

// All bodies of a system as they are seen from one of its locations, for a picture: the player isn't there.
std::unique_ptr<TarnLocation> MakeDistantStarSystem(GameApp& game, dmLocationSystem& system,
                                                    const dmLocation& seenFrom);
