#pragma once

#include "engine/application/application.h"
#include "engine/core/vector.h"

#include <memory>

class ScreenEffect;
class ShipTarn;
class TarnLocation;

// What the objects of a location know of the game around them. The game object is one.
class GameScene : public N5aApplication {
public:
    GameScene();
    ~GameScene() override;

    virtual bool ShowsScreenEffects() const { return false; } // the player wants them and the card can

    std::unique_ptr<TarnLocation> starSystem; // answers for the location in which the player is
    std::unique_ptr<ScreenEffect> screenEffect;
    ShipTarn* playerShip = nullptr; // one of the tasks
    N5mVector sunDirection{0, -1, 0};
};
