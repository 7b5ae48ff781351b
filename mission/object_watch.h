#pragma once

#include "engine/core/text.h"
#include "objects/object_pointer.h"
#include "objects/scenario_tasks.h"

class RunningGame;

// Posts an event each time the player comes near an object.
class WatchedBase : public ScenarioTask {
public:
    // In a saved game the player may have been near already.
    WatchedBase(RunningGame& game, N5String name, float radius, N5String event, bool wasNear = false);
    void Update(float time) override;
    void Store(Storage& storage) const override;

    const N5String name; // of the object

private:
    bool IsNear(bool otherwise);

    RunningGame& game;
    const float radius; // metres
    const N5String event;
    LiveObjectPointer object;
    bool near = false;
};
