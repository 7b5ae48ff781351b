#include "objects/scheduled_destruction.h"

#include "engine/application/application.h"
#include "objects/live_object.h"

ScheduledObjectDestruction::~ScheduledObjectDestruction() { DeleteObject(); }

void ScheduledObjectDestruction::Update() {
    if (!object.IsNull() && object->IsBusy())
        return;
    DeleteObject();
    flags = Deleting;
}

void ScheduledObjectDestruction::DeleteObject() {
    if (object.IsNull())
        return;
    if (object->GetModelNode())
        object->RemoveFromScene();
    object->Unload();
    manager->RemoveTask(object); // when the task list has let go of it already, it is ours
    delete object.Get();
}
