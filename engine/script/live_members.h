#pragma once

#include "engine/core/weak.h"
#include "engine/script/bound_members.h"
#include "engine/script/call_arguments.h"

#include <optional>
#include <type_traits>

// Members of native objects that may be gone when a script asks: plain functions of the object become entries
// of a table of ScriptMember. Once the object has gone, all of them are refused. One that gives an optional
// value refuses by itself with an empty one; so does one that writes and gives false.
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

// Puts what a function gave into a script's value. False: it refused.
inline bool TakeScriptResult(N5cHandle& target, N5cHandle value) {
    target = std::move(value);
    return true;
}
inline bool TakeScriptResult(N5cHandle& target, std::optional<N5cHandle> value) {
    if (value)
        target = std::move(*value);
    return value.has_value();
}

template <auto Function, class Object>
ScriptResult ReadLive(WeakReference<Object>& owner, N5cHandle& value) {
    Object* const object = owner.Get();
    return object && TakeScriptResult(value, Function(*object)) ? ScriptResult::Success
                                                                : ScriptResult::InvalidIndex;
}

template <auto Function, class Object>
ScriptResult WriteLive(WeakReference<Object>& owner, N5cResource& value) {
    Object* const object = owner.Get();
    if (!object)
        return ScriptResult::InvalidAssignment;
    const N5cHandle handle(&value, true);
    if constexpr (std::is_same_v<decltype(Function(*object, handle)), bool>)
        return Function(*object, handle) ? ScriptResult::Success : ScriptResult::InvalidAssignment;
    else
        Function(*object, handle);
    return ScriptResult::Success;
}

template <auto Function, class Object>
ScriptResult CallLive(WeakReference<Object>& owner, N5cList& list, N5cHandle& result) {
    Object* const object = owner.Get();
    return object && TakeScriptResult(result, Function(*object, CallArguments(list)))
               ? ScriptResult::Success
               : ScriptResult::InvalidCall;
}
