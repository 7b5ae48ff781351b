/*
 * Sums up whether a task's target lives, may still come or is gone, and places points of its frame
 * in the location.
 */
#include "ai/task_target.h"

#include "objects/live_object.h"
#include "objects/physics/body_frame.h"

TaskTarget::Presence TaskTarget::Find() {
    Resolve();
    return GetState() == Alive ? Live : GetState() == NotYetAlive ? Expected : None;
}

TVector<double> TaskTarget::ToLocation(const N5mVector& point) const {
    return Get()->GetPosition() + Widen(ToWorld(Get()->GetOrientation(), point));
}
