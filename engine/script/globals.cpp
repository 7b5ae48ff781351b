/*
 * Looks up a name in the machine's global table and removes the entry before handing its value
 * out, as it is or as a whole number.
 */
#include "engine/script/globals.h"

N5cHandle TakeGlobal(N5cVM& vm, const char* name) {
    const N5cHandle globals = vm.GetGlobalTable();
    // Member would make a missing entry, so this has to be asked first.
    if (!globals.HasMember(name))
        return {};
    const N5cHandle value = globals.Member(name);
    globals->RemoveMember(*N5cHandle::New<N5cString>(name));
    return value;
}

int TakeGlobalNumber(N5cVM& vm, const char* name, int otherwise) {
    const N5cHandle value = TakeGlobal(vm, name);
    return value ? static_cast<int>(value.GetNumber()) : otherwise;
}
