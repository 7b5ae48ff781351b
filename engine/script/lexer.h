#pragma once

#include "engine/script/token.h"

#include <deque>
#include <string>
#include <string_view>

// Cuts script text into tokens. Throws N5cParser::Exception at a text that has none.
class ScriptLexer {
public:
    // Texts of string constants that differ from their source go into the store.
    ScriptLexer(std::string_view text, std::deque<std::string>& store)
        : text(text)
        , store(store) {}

    // The next token that isn't a comment; TokenKind::End at the end, again and again.
    N5cToken Next();

private:
    char At(std::size_t index) const { return index < text.size() ? text[index] : '\0'; }
    bool Follows(char c); // and passes it

    void SkipBlanksAndComments();
    void SkipBlockComment();
    TokenKind ReadSign();
    void ReadNumber(N5cToken& token);
    void ReadString(N5cToken& token);
    void ReadWord(N5cToken& token);

    std::string_view text;
    std::deque<std::string>& store;
    std::size_t position = 0;
    std::int32_t line = 0;
};
