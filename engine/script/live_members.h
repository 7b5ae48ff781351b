#pragma once

#include "engine/core/weak.h"
#include "engine/script/bound_members.h"
#include "engine/script/call_arguments.h"

// Members of native objects that may be gone when a script asks: plain functions of the object become entries
// of a table of ScriptMember. Once the object has gone, all of them are refused.
//
//   constexpr ScriptMember<WeakReference<Lamp>> LampMembers[] = {
//       {.name = "range",
//        .read = ReadLive<[](Lamp& lamp) { return ScriptNumber(lamp.range); }>,
//        .write = WriteLive<[](Lamp& lamp, const N5cHandle& value) { lamp.range = value.GetNumber(); }>},
//       {.name = "blink",
//        .call = CallLive<[](Lamp& lamp, const CallArguments& arguments) {
//            lamp.Blink(arguments.Number(0));
//            return N5cHandle();
//        }>},
//   };

inline N5cHandle ScriptText(N5String text) { return N5cHandle::New<N5cString>(std::move(text)); }

template <auto Function, class Object>
ScriptResult ReadLive(WeakReference<Object>& owner, N5cHandle& value) {
    Object* const object = owner.Get();
    if (!object)
        return ScriptResult::InvalidIndex;
    value = Function(*object);
    return ScriptResult::Success;
}

template <auto Function, class Object>
ScriptResult WriteLive(WeakReference<Object>& owner, N5cResource& value) {
    Object* const object = owner.Get();
    if (!object)
        return ScriptResult::InvalidAssignment;
    Function(*object, N5cHandle(&value, true));
    return ScriptResult::Success;
}

template <auto Function, class Object>
ScriptResult CallLive(WeakReference<Object>& owner, N5cList& list, N5cHandle& result) {
    Object* const object = owner.Get();
    if (!object)
        return ScriptResult::InvalidCall;
    result = Function(*object, CallArguments(list));
    return ScriptResult::Success;
}
