#pragma once

#include "engine/core/application.h"
#include "engine/core/vector.h"

class StaticObject;
class TarnLocation;

// The game object: what a running game consists of.
class GameApp : public N5aApplication {
public:
    enum Detail { FlareDetail = 0, EffectDetail = 1 };
    bool IsDetailEnabled(Detail /*detail*/) const { return true; }

    // Null outside of a game.
    TarnLocation* starSystem = nullptr;
    StaticObject* playerShip = nullptr;
    bool playerShipDestroyed = false;

    N5mVector sunDirection{0, -1, 0}; // of the current frame's light, in the location
};
