#pragma once

#include "platform/graphics/assembly_reader.h"

#include <algorithm>
#include <functional>
#include <map>
#include <string>
#include <string_view>
#include <vector>

namespace graphics {

// Tokens of high-level shader source and of effect files, after the preprocessor.

struct SourceToken {
    enum class Kind : std::uint8_t { Name, Number, Text, Symbol, End };

    Kind kind = Kind::End;
    std::string_view text; // of a Text without its quotes
    std::size_t offset = 0;
    int line = 1;
};

// A fault in the source; the line is that of the token where it was noticed.
struct SourceFault {
    int line;
    std::string text;
};

// Expands macros and drops comments; lines keep their numbers.
std::string PreprocessSource(std::string_view text, ShaderFaults& faults);

// The tokens point into the text. The last one is an End.
std::vector<SourceToken> SplitSource(std::string_view text);

bool SameName(std::string_view a, std::string_view b); // letter case ignored

using NamedNumbers = std::map<std::string, double, std::less<>>;

class SourceReader {
public:
    explicit SourceReader(const std::vector<SourceToken>& tokens, std::size_t position = 0)
        : tokens(tokens)
        , position(position) {}

    const SourceToken& Peek(std::size_t ahead = 0) const {
        return tokens[std::min(position + ahead, tokens.size() - 1)];
    }
    const SourceToken& Next();
    bool At(std::string_view text) const {
        return Peek().kind != SourceToken::Kind::Text && Peek().text == text;
    }
    bool AtEnd() const { return Peek().kind == SourceToken::Kind::End; }
    bool Take(std::string_view text);
    void Expect(std::string_view text);
    std::string Name();

    // From an opening bracket to behind its partner.
    void SkipBlock();
    // To behind the next ';' outside brackets.
    void SkipStatement();

    // Numbers, named constants, + - * / and brackets.
    double Expression(const NamedNumbers& constants);

    std::size_t Position() const { return position; }
    [[noreturn]] void Fail(const std::string& text) const;

private:
    double Product(const NamedNumbers& constants);
    double Factor(const NamedNumbers& constants);

    const std::vector<SourceToken>& tokens;
    std::size_t position;
    int depth = 0;
};

} // namespace graphics
