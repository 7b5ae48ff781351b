/*
 * Writes compiled code as one line of text, so that tests can compare it with words a person can
 * read. It goes through the code twice: first to collect the targets of jumps, then to write the
 * instructions with a letter at each target.
 */
#pragma once

#include "engine/script/compiler.h"
#include "engine/script/instructions.h"

#include <bit>
#include <cstdio>
#include <map>
#include <string>

// Code words as text: "'x' LoadVar 1 Add JumpIfFalse:a ... a>". A letter marks a jump's target.
inline std::string ListCode(const ScriptCode& code) {
    auto size = static_cast<std::uint32_t>(code.size());
    auto step = [&](std::uint32_t at) { return ScriptInstructionSize(code.data(), size, at); };
    std::map<std::uint32_t, std::string> marks;
    // A size of zero means that no instruction can be read here; without that check the loop would
    // never move on.
    for (std::uint32_t at = 0; at < size && step(at); at += step(at))
        if (DescribeScriptWord(code[at]).operands == ScriptOperands::Target)
            marks[code[at + 1]];
    char letter = 'a';
    // The map is sorted by position, so letters follow the order of the targets in the code, not
    // that of the jumps.
    for (auto& [at, mark] : marks)
        mark = letter++;

    std::string text;
    for (std::uint32_t at = 0; at < size; at += step(at)) {
        if (!text.empty())
            text += ' ';
        if (auto mark = marks.find(at); mark != marks.end())
            text += mark->second + "> ";
        // The second pass can't step over such a word either, so the listing ends here.
        if (!step(at))
            return text + "DAMAGED";
        const ScriptInstruction& instruction = DescribeScriptWord(code[at]);
        switch (instruction.operands) {
        case ScriptOperands::Text:
            text += '\'' + std::string(reinterpret_cast<const char*>(&code[at + 2]), code[at + 1]) + '\'';
            break;
        case ScriptOperands::Number: {
            // The low half comes first: the words 0 and 1072693248 (0x3FF00000) make the double 1.
            char digits[32];
            std::snprintf(digits, sizeof digits, "%g",
                          std::bit_cast<double>(std::uint64_t{code[at + 2]} << 32 | code[at + 1]));
            text += digits;
            break;
        }
        case ScriptOperands::Target:
            text += instruction.name + (":" + marks[code[at + 1]]);
            break;
        case ScriptOperands::Mode:
            text += instruction.name + (":" + std::to_string(code[at + 1]));
            break;
        default:
            text += instruction.name;
        }
    }
    return text;
}
