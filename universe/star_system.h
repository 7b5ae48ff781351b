#pragma once

#include "objects/location.h"

class GameScene;
class dmLocationSystem;

// All bodies of a system with the game's sky around them; the player's own record says where the player is.
// To be made before the player's ship, and after the solver, which learns of the ground. Who comes into the
// neighbouring location is moved over by FollowPlayer, and scripts get the event "WorldChange".
std::unique_ptr<TarnLocation> MakeStarSystem(GameScene& game, dmLocationSystem& system);

// All bodies of a system as they are seen from one of its locations, for a picture: the player isn't there.
std::unique_ptr<TarnLocation> MakeDistantStarSystem(GameScene& game, dmLocationSystem& system,
                                                    const dmLocation& seenFrom);
