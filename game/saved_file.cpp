#include "game/saved_file.h"

#include "engine/core/text.h"
#include "engine/script/exception.h"
#include "engine/script/instructions.h"
#include "engine/script/native.h"
#include "platform/files.h"
#include "platform/log.h"

static std::string MakeSum(const ScriptCode& state) {
    std::uint64_t sum = 0xCBF29CE484222325; // FNV-1a, a word at a time
    for (const std::uint32_t word : state)
        sum = (sum ^ word) * 0x100000001B3;
    const N5String text = N5String::Format("var StateSum='%016llx';", static_cast<unsigned long long>(sum));
    return CompileScriptBlock(text, "", 0);
}

std::string MakeStateSum(std::string_view file) { return MakeSum(ReadCompiledScript(file, 0).code); }

// Ours take some hundred thousand bytes, and each ship nine thousand more. A stranger's may be larger than
// the memory: read from a text, each byte takes up to a hundred.
static bool IsTooLarge(const std::string& path) {
    constexpr std::int64_t largest = 1 << 24;
    return File(path, "rb").Size() > largest;
}

std::optional<ScriptCode> ReadSavedState(const std::string& path) {
    if (IsTooLarge(path))
        return {};
    const std::string file = ReadWholeFile(path).value_or("");
    if (!IsCompiledScript(file)) // a damaged game may look like a text, but for its thousands of zeros
        return !file.empty() && file.find('\0') == file.npos ? std::optional(ScriptCode()) : std::nullopt;
    try {
        CompiledScript state = ReadCompiledScript(file, 0);
        if (state.isLast || file.ends_with(MakeSum(state.code)))
            return state.isLast ? ScriptCode() : std::move(state.code);
    } catch (const N5cException&) {
    }
    return {};
}

namespace {

// Such a program is through after as many steps as it has words, and takes no more room than they do.
bool OnlyDeclares(const ScriptCode& code) {
    const auto count = static_cast<std::uint32_t>(code.size());
    for (std::uint32_t at = 0; at < count; at += ScriptInstructionSize(code.data(), count, at))
        switch (static_cast<ScriptWord>(code[at])) {
        case ScriptWord::PushString:
        case ScriptWord::PushNumber:
        case ScriptWord::Negate:
        case ScriptWord::DeclareVar:
        case ScriptWord::LoadVarRef:
        case ScriptWord::Assign:
        case ScriptWord::End:
            break;
        default:
            return false;
        }
    return true;
}

// Also false for a block that can't be read: the machine tells the player of it.
bool DoesMore(const std::string& path, unsigned block) {
    try {
        return !OnlyDeclares(ReadCompiledScript(ReadWholeFile(path).value_or(""), block).code);
    } catch (const N5cException&) {
        return false;
    }
}

} // namespace

SavedValues::SavedValues(const std::string& path, unsigned block) {
    isDamaged = isForeign = IsTooLarge(path) || DoesMore(path, block);
    if (isForeign) {
        Log("%s: too large, or block %u does more than to declare values: not run", path.c_str(), block);
        return;
    }
    try {
        machine.RunFile(path, block);
    } catch (const N5cException&) {
        isDamaged = true;
    }
}

N5cHandle SavedValues::Find(const char* name) {
    const N5cHandle globals = machine.GetGlobalTable();
    return globals.HasMember(name) ? globals.Member(name) : N5cHandle();
}

// ---- The header

namespace {

constexpr std::size_t Longest = 1000; // letters: a stranger's text doesn't hold up the page

constexpr struct {
    const char* name;
    std::string SaveHeader::*text;
    bool SaveHeader::*flag = nullptr; // instead of a text
} Values[] = {
    {"IsAutoSave", nullptr, &SaveHeader::automatic},
    {"IsQuickSave", nullptr, &SaveHeader::quick},
    {"SaveDescription", &SaveHeader::description},
    {"SaveSystem", &SaveHeader::system},
    {"SavePlanet", &SaveHeader::planet},
    {"SaveBase", &SaveHeader::base},
    {"SaveUserComment", &SaveHeader::userComment},
    {"SaveIgnoreInMenu", nullptr, &SaveHeader::ignoreInMenu},
    {"SaveMissionName", &SaveHeader::missionName},
};

} // namespace

std::string WriteSaveHeader(const SaveHeader& header) {
    std::string script;
    for (const auto& [name, text, flag] : Values)
        script += (script.empty() ? "" : "\t\t\t\t\t\t\t\t\t") + std::string("var ") + name + "='" +
                  (flag ? header.*flag ? "1" : "0" : std::string(EscapeScriptText(header.*text))) + "';";
    return script;
}

std::optional<SaveHeader> ReadSaveHeader(SavedValues& values) {
    SaveHeader header;
    bool isDescribed = false;
    for (const auto& [name, text, flag] : Values) {
        const N5cHandle value = values.Find(name);
        N5String found;
        if (flag)
            header.*flag = value.GetNumber() != 0;
        else if (value && value->ToString(found) == ScriptResult::Success) {
            header.*text = found.View().substr(0, Longest);
            isDescribed = isDescribed || text == &SaveHeader::description;
        }
    }
    return isDescribed ? std::optional(header) : std::nullopt;
}
