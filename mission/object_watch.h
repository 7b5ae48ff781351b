#pragma once

#include "engine/core/text.h"
#include "mission/scenario_tasks.h"
#include "objects/object_pointer.h"

class GameApp;

// Posts an event each time the player comes near an object.
class WatchedBase : public ScenarioTask {
public:
    // In a saved game the player may have been near already.
    WatchedBase(GameApp& game, N5String name, float radius, N5String event, bool wasNear = false);
    void Update(float time) override;
    void Store(Storage& storage) const override;

    const N5String name; // of the object

private:
    bool IsNear(bool otherwise);

    GameApp& game;
    const float radius; // metres
    const N5String event;
    StaticObjectPointer object;
    bool near = false;
};
