/*
 * Follows a record to the object that shows it. Resolve only moves the state forwards; NoRecord
 * and Gone are final.
 */
#include "objects/object_reference.h"

#include "objects/live_object.h"
#include "world/world.h"

LiveObject* FindObjectByDescription(const dmLocationObject& record) {
    return dynamic_cast<LiveObject*>(record.events);
}

ObjectRefEx::ObjectRefEx(std::string_view name, const dmWorld& world)
    : ObjectRefEx(world.FindObject(name)) {}

ObjectRefEx::ObjectRefEx(dmLocationObject* record)
    : description(record) {
    if (!description)
        return;
    state = NotYetAlive;
    Resolve();
}

void ObjectRefEx::Resolve() {
    // Comes before the search, which a dead object must not reach.
    if (state == Alive && object.IsNull())
        state = Gone;
    if (state == NotYetAlive && !description)
        state = Gone;
    if (state != NotYetAlive)
        return;
    LiveObject* const found = FindObjectByDescription(*description);
    if (!found)
        return;
    object = found;
    // From here on GetRecord asks the object for its record, so it returns null once that dies.
    description = {};
    state = Alive;
}

dmLocationObject* ObjectRefEx::GetRecord() const {
    return object.IsNull() ? description.Get() : object->GetDescription();
}
