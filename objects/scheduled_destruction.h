#pragma once

#include "engine/core/task.h"
#include "objects/object_pointer.h"

// Deletes an object as soon as the loader is through with it.
class ScheduledObjectDestruction : public N5aTask {
public:
    explicit ScheduledObjectDestruction(LiveObject& object)
        : N5aTask("ScheduledObjectDestruction", 1, 0)
        , object(&object) {}
    ~ScheduledObjectDestruction() override;

    void Update() override;

private:
    void DeleteObject();

    LiveObjectPointer object;
};
