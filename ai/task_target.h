#pragma once

#include "engine/core/vector.h"
#include "objects/object_reference.h"

// The object that a task names in "Target", one of the ship's location. It may come to life later than the
// task, and may go at any frame.
class TaskTarget : public ObjectRefEx {
public:
    TaskTarget() = default;
    TaskTarget(const ObjectRefEx& object)
        : ObjectRefEx(object) {}

    enum Presence { None, Expected, Live };
    Presence Find(); // each frame; waits for an object that is expected

    LiveObject* Get() const { return GetObject(); }
    LiveObject* operator->() const { return GetObject(); }
    TVector<double> ToLocation(const N5mVector& point) const; // from the frame of the live object
};
