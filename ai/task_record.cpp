/*
 * Carries object references and points between a task and the script table of its parameters, in
 * the direction that IsRead tells. Objects are written as names and looked up again in the ship's
 * location when read. Lists may be a table or a single value; ListValues makes both the same for
 * the readers.
 */
#include "ai/task_record.h"

#include "ai/adv_point.h"
#include "engine/script/table.h"
#include "objects/object_reference.h"
#include "world/location.h"
#include "world/location_object.h"

namespace {

// One value, or a table of them.
std::vector<N5cHandle> ListValues(const N5cHandle& value) {
    if (!value.As<N5cTable>())
        return value ? std::vector{value} : std::vector<N5cHandle>();
    std::vector<N5cHandle> values;
    for (std::uint32_t i = 0; i < value.Count(); ++i)
        values.push_back(value.ValueAt(i));
    return values;
}

} // namespace

ObjectRefEx TaskRecord::FindObject(const N5cHandle& name) const {
    return ObjectRefEx(ship.location ? ship.location->FindObject(name.GetString()) : nullptr);
}

void TaskRecord::operator()(const char* key, ObjectRefEx& object) {
    if (!IsRead()) {
        // An object without a record has no name to write, so its key is left alone.
        if (const dmLocationObject* known = object.GetRecord())
            Put(key, known->Name);
    } else if (const N5cHandle name = FindMember(parameters, key)) {
        // A name that finds nothing still replaces the reference that the task had.
        object = FindObject(name);
    }
}

void TaskRecord::operator()(const char* key, std::vector<ObjectRefEx>& objects) {
    if (IsRead()) {
        // Appends to what the task already holds, and drops names that find no object.
        for (const N5cHandle& name : ListValues(FindMember(parameters, key)))
            if (const ObjectRefEx object = FindObject(name); object.GetRecord())
                objects.push_back(object);
        return;
    }
    const N5cHandle names = N5cHandle::New<N5cTable>();
    for (const ObjectRefEx& object : objects)
        if (const dmLocationObject* known = object.GetRecord())
            names.As<N5cTable>()->Append(*N5cHandle::New<N5cString>(known->Name));
    // A single name is stored bare, without a table, which ListValues reads as a list of one.
    if (names.Count() > 0)
        parameters.Member(key).Set(names.Count() == 1 ? names.ValueAt(0) : names);
}

void TaskRecord::operator()(const char* key, std::vector<AdvPoint>& points) {
    if (IsRead()) {
        for (const N5cHandle& point : ListValues(FindMember(parameters, key)))
            points.push_back(AdvPoint::ReadFromScript(point));
        return;
    }
    const N5cHandle list = N5cHandle::New<N5cTable>();
    for (const AdvPoint& point : points)
        list.As<N5cTable>()->Append(*point.Save());
    parameters.Member(key).Set(list);
}
