#pragma once

#include "engine/script/compiler.h"
#include "engine/script/instructions.h"

#include <optional>

// A saved coroutine names places in its code by the number of instructions of a kind in front of them, so
// that it finds them again in a changed script. Operands don't count as instructions.

// How many of them stand from `start` on and before `end`.
std::uint32_t CountCodeWords(const ScriptCode& code, std::uint32_t start, ScriptWord word, std::uint32_t end);

// Where the one stands that has `ordinal` of them before it; nothing when there are fewer.
std::optional<std::uint32_t> FindCodeWord(const ScriptCode& code, std::uint32_t start, ScriptWord word,
                                          std::uint32_t ordinal);
