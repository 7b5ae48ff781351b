#pragma once

#include "engine/script/token.h"

#include <cstdint>
#include <deque>
#include <memory_resource>
#include <string>
#include <string_view>
#include <vector>

struct N5cSyntaxNode;

// Script text to syntax tree. The tree and its texts live as long as the parser and the source text.
class N5cParser {
public:
    // Whatever is wrong with a script's text, its meaning included: the code generator throws it too.
    struct Exception {
        std::string message;
        std::int32_t line; // counts from 0
    };

    // No tree for a text without statements.
    N5cSyntaxNode* Parse(std::string_view text);

private:
    std::vector<N5cToken> tokens;
    std::deque<std::string> unescaped; // texts of string constants that differ from their source
    std::pmr::monotonic_buffer_resource nodes;
};
