#pragma once

#include "engine/core/weak.h"

class StaticObject;

// Points at an object that may go at any frame; it reads null from then on.
class StaticObjectPointer {
public:
    StaticObjectPointer() = default;
    StaticObjectPointer(StaticObject* object);

    bool IsNull() const { return !reference.Get(); }
    StaticObject* Get() const { return reference.Get(); }
    operator StaticObject*() const { return Get(); }
    StaticObject* operator->() const { return Get(); }

private:
    WeakReference<StaticObject> reference;
};
