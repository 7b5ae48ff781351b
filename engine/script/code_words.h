#pragma once

#include "engine/script/compiler.h"
#include "engine/script/instructions.h"

#include <optional>
#include <string>
#include <string_view>

// A saved coroutine names places in its code by the number of instructions of a kind in front of them, so
// that it finds them again in a changed script. Operands don't count as instructions.

std::string_view TextAt(const ScriptCode& code, std::uint32_t position); // of a PushString

// How many of them stand from `start` on and before `end`.
std::uint32_t CountCodeWords(const ScriptCode& code, std::uint32_t start, ScriptWord word, std::uint32_t end);

// Where the one stands that has `ordinal` of them before it; nothing when there are fewer.
std::optional<std::uint32_t> FindCodeWord(const ScriptCode& code, std::uint32_t start, ScriptWord word,
                                          std::uint32_t ordinal);

// Whether anything is done with variables or members of this name but giving them a value.
bool UsesName(const ScriptCode& code, std::string_view name);

// An event handler or trigger of a file, so that it is found again when others have been written before it.
struct HandlerName {
    std::string text;          // its label, or else the texts in what it waits for; may be empty
    std::uint32_t ordinal = 0; // among those of the same kind and text
    bool operator==(const HandlerName&) const = default;
};

// `word` is the instruction that adds handlers of this kind, `entry` where the handler's code begins.
HandlerName NameHandler(const ScriptCode& code, ScriptWord word, std::uint32_t entry);
