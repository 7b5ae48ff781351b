#include "game/saved_file.h"

#include "engine/core/text.h"
#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "platform/files.h"

static std::string MakeSum(const ScriptCode& state) {
    std::uint64_t sum = 0xCBF29CE484222325; // FNV-1a, a word at a time
    for (const std::uint32_t word : state)
        sum = (sum ^ word) * 0x100000001B3;
    const N5String text = N5String::Format("var StateSum='%016llx';", static_cast<unsigned long long>(sum));
    return CompileScriptBlock(text, "", 0);
}

std::string MakeStateSum(std::string_view file) { return MakeSum(ReadCompiledScript(file, 0).code); }

bool IsSaveSound(const std::string& path) {
    const std::string file = ReadWholeFile(path).value_or("");
    if (!IsCompiledScript(file)) // a damaged game may look like a text, but for its thousands of zeros
        return !file.empty() && file.find('\0') == file.npos;
    try {
        const CompiledScript state = ReadCompiledScript(file, 0);
        return state.isLast || file.ends_with(MakeSum(state.code));
    } catch (const N5cException&) {
        return false;
    }
}
