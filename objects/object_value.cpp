/*
 * Turns a record into a script value, looking for the maker on each call.
 */
#include "objects/object_value.h"

#include "engine/script/values.h"
#include "world/location_object.h"

N5cHandle MakeObjectValue(dmLocationObject* record) {
    if (!record)
        return {};
    return objectValueMaker ? objectValueMaker(*record) : N5cHandle::New<N5cString>(record->Name);
}
