#include "ai/task_target.h"

#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/ship.h"

void TaskTarget::Load(const Ship& ship, const N5cHandle& parameters) {
    const dmLocationObject* record = ship.GetDescription();
    if (record && record->location && parameters.HasMember("Target"))
        expected = record->location->FindObject(parameters.Member("Target").GetString());
    Find();
}

void TaskTarget::Save(const N5cHandle& parameters) const {
    if (const dmLocationObject* record = GetRecord())
        parameters.Member("Target").Set(record->Name);
}

TaskTarget::State TaskTarget::Find() {
    if (const dmLocationObject* record = expected.Get())
        if (auto* live = FindObjectByDescription(*record))
            Set(live);
    return !object.IsNull() ? Live : expected.Get() ? Expected : None;
}

void TaskTarget::Set(LiveObject* newObject) {
    object = newObject;
    expected = {};
}

dmLocationObject* TaskTarget::GetRecord() const {
    return object.IsNull() ? expected.Get() : object->GetDescription();
}

TVector<double> TaskTarget::ToLocation(const N5mVector& point) const {
    return object->GetPosition() + Widen(ToWorld(object->GetOrientation(), point));
}
