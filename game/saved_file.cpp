#include "game/saved_file.h"

#include "engine/core/text.h"
#include "engine/script/compiler.h"
#include "engine/script/exception.h"
#include "platform/files.h"

std::string MakeStateSum(std::string_view file) {
    std::uint64_t sum = 0xCBF29CE484222325; // FNV-1a, a word at a time
    for (const std::uint32_t word : ReadCompiledScript(file, 0).code)
        sum = (sum ^ word) * 0x100000001B3;
    const N5String text = N5String::Format("var StateSum='%016llx';", static_cast<unsigned long long>(sum));
    return CompileScriptBlock(text, "", 0);
}

static bool HasSum(std::string_view file) {
    constexpr unsigned sumBlock = 3; // behind the state, the header and the picture
    try {
        ReadCompiledScript(file, sumBlock);
        return true;
    } catch (const N5cException&) {
        return false;
    }
}

bool IsSaveSound(const std::string& path) {
    const std::string file = ReadWholeFile(path).value_or("");
    if (!IsCompiledScript(file))
        return true;
    try {
        const std::string sum = MakeStateSum(file);
        return !HasSum(file) || file.ends_with(sum);
    } catch (const N5cException&) {
        return false;
    }
}
