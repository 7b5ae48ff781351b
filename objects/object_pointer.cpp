/*
 * Starts the weak reference with the object's full type in view.
 */
#include "objects/object_pointer.h"

#include "objects/live_object.h"

LiveObjectPointer::LiveObjectPointer(LiveObject* object)
    : reference(object) {}
