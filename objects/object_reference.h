#pragma once

#include "engine/core/weak.h"
#include "objects/object_pointer.h"

#include <string_view>

class dmLocationObject;
class dmWorld;

// The object that shows a record in the player's location; null when it isn't there.
LiveObject* FindObjectByDescription(const dmLocationObject& record);

// Refers to an object by the name of its record, whether it is alive already or not.
class ObjectRefEx {
public:
    enum State { NoRecord = 0, NotYetAlive = 1, Alive = 2, Gone = 3 };

    ObjectRefEx() = default;
    explicit ObjectRefEx(dmLocationObject* record);
    ObjectRefEx(std::string_view name, const dmWorld& world);

    // Looks whether the object has come to life, or has died.
    void Resolve();

    State GetState() const { return state; }
    LiveObject* GetObject() const { return object; }
    dmLocationObject* GetRecord() const; // null once the object has gone

private:
    State state = NoRecord;
    LiveObjectPointer object;
    WeakReference<dmLocationObject> description; // while the object isn't alive yet
};
