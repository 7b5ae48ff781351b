#include "engine/script/code_words.h"

#include <algorithm>
#include <vector>

namespace {

// The position behind the instruction; the code's end behind one that is damaged.
std::uint32_t Next(const ScriptCode& code, std::uint32_t position) {
    const std::uint32_t count = static_cast<std::uint32_t>(code.size());
    const std::uint32_t size = ScriptInstructionSize(code.data(), count, position);
    return size == 0 ? count : position + size;
}

bool Is(ScriptWord word, const ScriptCode& code, std::uint32_t position) {
    return code[position] == static_cast<std::uint32_t>(word);
}

// The texts in front of a handler's body.
std::string WaitsFor(const ScriptCode& code, std::uint32_t entry) {
    std::string texts;
    for (std::uint32_t position = entry;
         position < code.size() && !Is(ScriptWord::PushScope, code, position) &&
         !Is(ScriptWord::JumpIfFalse, code, position);
         position = Next(code, position))
        if (Is(ScriptWord::PushString, code, position))
            texts.append(texts.empty() ? "" : " ").append(TextAt(code, position));
    return texts;
}

} // namespace

std::string_view TextAt(const ScriptCode& code, std::uint32_t position) {
    return {reinterpret_cast<const char*>(&code[position + 2]), code[position + 1]};
}

std::uint32_t CountCodeWords(const ScriptCode& code, std::uint32_t start, ScriptWord word,
                             std::uint32_t end) {
    std::uint32_t found = 0;
    for (std::uint32_t position = start; position < end && position < code.size();
         position = Next(code, position))
        found += Is(word, code, position);
    return found;
}

std::optional<std::uint32_t> FindCodeWord(const ScriptCode& code, std::uint32_t start, ScriptWord word,
                                          std::uint32_t ordinal) {
    for (std::uint32_t position = start; position < code.size(); position = Next(code, position))
        if (Is(word, code, position) && ordinal-- == 0)
            return position;
    return std::nullopt;
}

bool UsesName(const ScriptCode& code, std::string_view name) {
    const auto is = [&](ScriptWord word, std::uint32_t position) {
        return position < code.size() && Is(word, code, position);
    };
    for (std::uint32_t position = 0; position < code.size(); position = Next(code, position)) {
        if (!Is(ScriptWord::PushString, code, position) || TextAt(code, position) != name)
            continue;
        const std::uint32_t place = Next(code, position);
        if (!is(ScriptWord::LoadVarRef, place) || !is(ScriptWord::Assign, Next(code, place)))
            return true;
    }
    return false;
}

HandlerName NameHandler(const ScriptCode& code, ScriptWord word, std::uint32_t entry) {
    std::vector<std::string> texts; // of all up to this one
    std::string_view label;
    for (std::uint32_t position = 0; position < entry; position = Next(code, position))
        if (Is(ScriptWord::PushString, code, position))
            label = TextAt(code, position);
        else if (Is(word, code, position))
            texts.push_back(label.empty() ? WaitsFor(code, Next(code, position)) : std::string(label));
    const auto same = std::ranges::count(texts, texts.back());
    return {texts.back(), static_cast<std::uint32_t>(same - 1)};
}
