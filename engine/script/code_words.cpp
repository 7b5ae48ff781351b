#include "engine/script/code_words.h"

namespace {

// The position behind the instruction; the code's end behind one that is damaged.
std::uint32_t Next(const ScriptCode& code, std::uint32_t position) {
    const std::uint32_t count = static_cast<std::uint32_t>(code.size());
    const std::uint32_t size = ScriptInstructionSize(code.data(), count, position);
    return size == 0 ? count : position + size;
}

} // namespace

std::uint32_t CountCodeWords(const ScriptCode& code, std::uint32_t start, ScriptWord word,
                             std::uint32_t end) {
    std::uint32_t found = 0;
    for (std::uint32_t position = start; position < end && position < code.size();
         position = Next(code, position))
        found += code[position] == static_cast<std::uint32_t>(word);
    return found;
}

std::optional<std::uint32_t> FindCodeWord(const ScriptCode& code, std::uint32_t start, ScriptWord word,
                                          std::uint32_t ordinal) {
    for (std::uint32_t position = start; position < code.size(); position = Next(code, position))
        if (code[position] == static_cast<std::uint32_t>(word) && ordinal-- == 0)
            return position;
    return std::nullopt;
}
