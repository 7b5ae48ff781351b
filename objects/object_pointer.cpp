#include "objects/object_pointer.h"

#include "objects/static_object.h"

StaticObjectPointer::StaticObjectPointer(StaticObject* object)
    : reference(object) {}
