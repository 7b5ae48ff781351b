#pragma once

#include "engine/core/weak.h"

class LiveObject;

// Points at an object that may go at any frame; it reads null from then on.
class LiveObjectPointer {
public:
    LiveObjectPointer() = default;
    LiveObjectPointer(LiveObject* object);

    bool IsNull() const { return !reference.Get(); }
    LiveObject* Get() const { return reference.Get(); }
    operator LiveObject*() const { return Get(); }
    LiveObject* operator->() const { return Get(); }

private:
    WeakReference<LiveObject> reference;
};
