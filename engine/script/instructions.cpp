/*
 * Tells what a script word means and how many words its instruction takes, from a table built at
 * compile time out of SCRIPT_INSTRUCTIONS. Numbers that the list skips, such as 52, keep the
 * default row, which is Invalid.
 */
#include "engine/script/instructions.h"

#include <array>

namespace {

constexpr auto Table = [] {
    std::array<ScriptInstruction, ScriptWordLimit + 1> table{};
#define SCRIPT_ROW(word, name, operands, stack) table[word] = {#name, ScriptOperands::operands, stack};
    SCRIPT_INSTRUCTIONS(SCRIPT_ROW)
#undef SCRIPT_ROW
    return table;
}();

} // namespace

const ScriptInstruction& DescribeScriptWord(std::uint32_t word) {
    // The extra last row is never filled, so 65 and anything above it come out as Invalid.
    return Table[word < ScriptWordLimit ? word : ScriptWordLimit];
}

std::uint32_t ScriptInstructionSize(const std::uint32_t* code, std::uint32_t count, std::uint32_t position) {
    if (position >= count)
        return 0;
    std::uint64_t size = 1;
    switch (DescribeScriptWord(code[position]).operands) {
    case ScriptOperands::Invalid:
        return 0;
    case ScriptOperands::None:
        break;
    case ScriptOperands::Target:
    case ScriptOperands::Mode:
        size = 2;
        break;
    case ScriptOperands::Number:
        size = 3;
        break;
    case ScriptOperands::Text:
        if (position + 1 >= count)
            return 0;
        // 5 bytes take 2 + (5 + 3) / 4 = 4 words. In 32 bits a damaged length near the maximum
        // would wrap round to a small size.
        size = 2 + (std::uint64_t{code[position + 1]} + 3) / 4;
        break;
    }
    return position + size <= count ? static_cast<std::uint32_t>(size) : 0;
}
