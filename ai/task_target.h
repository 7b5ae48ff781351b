#pragma once

#include "engine/core/vector.h"
#include "engine/script/handle.h"
#include "objects/object_pointer.h"

class Ship;
class dmLocationObject;

// The object that a task names in "Target", one of the ship's location. It may come to life later than the
// task, and may go at any frame.
class TaskTarget {
public:
    void Load(const Ship& ship, const N5cHandle& parameters);
    void Save(const N5cHandle& parameters) const; // nothing when there is none

    enum State { None, Expected, Live };
    State Find(); // each frame; waits for an object that is expected

    void Set(LiveObject* newObject);
    dmLocationObject* GetRecord() const; // also of one that is expected
    LiveObject* Get() const { return object; }
    LiveObject* operator->() const { return object; }
    TVector<double> ToLocation(const N5mVector& point) const; // from the frame of the live object

private:
    LiveObjectPointer object;
    WeakReference<dmLocationObject> expected;
};
