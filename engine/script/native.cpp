/*
 * Connects functions of the program with the script machine: they get into its scope table by
 * name, and what they give is pushed as the result, unless the call failed.
 */
#include "engine/script/native.h"

#include "engine/script/bound_members.h"
#include "engine/script/vm.h"

ScriptResult N5cAPIFunction::Call(N5cList& arguments) {
    N5cVM::Instance()->PushResult(native(arguments));
    return ScriptResult::Success;
}

void RegisterNative(const char* name, N5cNative native) {
    N5cVM::Instance()->GetScopeTable().Member(name).Set(N5cHandle::New<N5cAPIFunction>(native));
}

ScriptResult FinishScriptCall(ScriptResult code, const N5cHandle& result) {
    if (code == ScriptResult::Success)
        N5cVM::Instance()->PushResult(result);
    return code;
}

N5String EscapeScriptText(std::string_view text) {
    // The two run in parallel: a line feed is at 3 in special and n at 3 in letters, so it becomes
    // a backslash and n.
    constexpr std::string_view special = "\a\b\t\n\v\f\r\"'\\", letters = "abtnvfr\"'\\";
    std::string escaped;
    for (const char c : text) {
        const std::size_t found = special.find(c);
        if (found != special.npos)
            escaped += '\\';
        escaped += found != special.npos ? letters[found] : c;
    }
    return escaped;
}
