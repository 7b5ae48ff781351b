/*
 * Cuts shader or effect source into tokens and offers a reader that walks over them. The tokens
 * are views into the text, and the reader only refers to the token list, so both must outlive it.
 * Parsing code looks with Peek and At, moves with Next, Take or Expect, and can skip whole blocks
 * and statements. Constant expressions are computed while they are read, by three methods that
 * call each other in order of precedence. Faults leave as a thrown SourceFault with a line number.
 */
#include "platform/graphics/source_reader.h"

#include <algorithm>
#include <charconv>
#include <cmath>

namespace graphics {

namespace {

// Digits count too, so a caller that wants the start of a name must rule them out first, as
// SplitSource does.
bool IsNameLetter(char c) {
    return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_' || IsDigit(c);
}

char Lower(char c) { return c >= 'A' && c <= 'Z' ? char(c + 'a' - 'A') : c; }

// Takes letters along, so suffixes and hexadecimal digits stay in the token. A sign belongs to it
// only behind an e: "1e-5" is one token, "1-5" stops before the minus. Position at must be at
// least 1.
std::size_t NumberEnd(std::string_view text, std::size_t at) {
    while (at < text.size()) {
        const char last = Lower(text[at - 1]);
        const bool sign = (text[at] == '-' || text[at] == '+') && last == 'e';
        if (!IsNameLetter(text[at]) && text[at] != '.' && !sign)
            break;
        ++at;
    }
    return at;
}

double NumberValue(const SourceReader& reader, std::string_view text) {
    double value = 0;
    const char* end = text.data() + text.size();
    // The length test leaves a bare "0x" to the decimal branch, where the x passes as a suffix.
    // Hexadecimal numbers must fit 32 bits.
    if (text.size() > 2 && text[0] == '0' && Lower(text[1]) == 'x') {
        std::uint32_t bits = 0;
        const auto result = std::from_chars(text.data() + 2, end, bits, 16);
        if (result.ec == std::errc() && result.ptr == end)
            return bits;
    } else {
        const auto result = std::from_chars(text.data(), end, value);
        const std::string_view suffix = text.substr(std::size_t(result.ptr - text.data()));
        // One character may follow, like the f of "1.5f". An e may not, as it would be an exponent
        // without digits.
        if (result.ec == std::errc() && (suffix.empty() || (suffix.size() == 1 && Lower(suffix[0]) != 'e')))
            return value;
    }
    reader.Fail("'" + std::string(text) + "' is not a number");
}

} // namespace

bool SameName(std::string_view a, std::string_view b) {
    return std::equal(a.begin(), a.end(), b.begin(), b.end(),
                      [](char x, char y) { return Lower(x) == Lower(y); });
}

std::vector<SourceToken> SplitSource(std::string_view text) {
    std::vector<SourceToken> tokens;
    int line = 1;
    for (std::size_t at = 0; at < text.size();) {
        const char c = text[at];
        if (c == '\n')
            ++line;
        if (c == '\n' || c == ' ' || c == '\t' || c == '\r') {
            ++at;
            continue;
        }
        SourceToken token;
        token.offset = at;
        token.line = line;
        std::size_t end = at + 1;
        if (c == '"') {
            // A text without its closing quote ends at the line break, which is left for the loop
            // to count.
            end = std::min(text.find_first_of("\"\n", at + 1), text.size());
            token.kind = SourceToken::Kind::Text;
            token.text = text.substr(at + 1, end - at - 1);
            end = std::min(end + (end < text.size() && text[end] == '"'), text.size());
        } else {
            const bool number = IsDigit(c) || (c == '.' && end < text.size() && IsDigit(text[end]));
            if (number)
                end = NumberEnd(text, end);
            else if (IsNameLetter(c))
                while (end < text.size() && IsNameLetter(text[end]))
                    ++end;
            token.kind = number            ? SourceToken::Kind::Number
                         : IsNameLetter(c) ? SourceToken::Kind::Name
                                           : SourceToken::Kind::Symbol;
            token.text = text.substr(at, end - at);
        }
        tokens.push_back(token);
        at = end;
    }
    // Peek stops at this token, so looking ahead never leaves the list and even empty source has a
    // token.
    tokens.push_back({SourceToken::Kind::End, "", text.size(), line});
    return tokens;
}

// At the End it stays there and returns the End again.
const SourceToken& SourceReader::Next() {
    const SourceToken& token = Peek();
    if (!AtEnd())
        ++position;
    return token;
}

bool SourceReader::Take(std::string_view text) {
    if (!At(text))
        return false;
    Next();
    return true;
}

void SourceReader::Expect(std::string_view text) {
    if (!Take(text))
        Fail("expected '" + std::string(text) + "'");
}

std::string SourceReader::Name() {
    if (Peek().kind != SourceToken::Kind::Name)
        Fail("expected a name");
    return std::string(Next().text);
}

// The partners still awaited form a stack, the innermost last. For "([" it holds ")]", so a ")"
// now fails with "expected ']'". Brackets inside texts do not count, because At ignores texts.
void SourceReader::SkipBlock() {
    if (!At("{") && !At("(") && !At("["))
        Fail("expected a bracket");
    std::string partners;
    const int start = Peek().line;
    do {
        // Names the line of the opening bracket, as the end of the source would say little.
        if (AtEnd())
            throw SourceFault{start, "this bracket is never closed"};
        if (At("{") || At("(") || At("["))
            partners += At("{") ? '}' : At("(") ? ')' : ']';
        else if (At("}") || At(")") || At("]")) {
            Expect(std::string_view(partners).substr(partners.size() - 1));
            partners.pop_back();
            // Expect has already moved on; continue goes to the loop's condition, which ends the
            // loop after the last partner.
            continue;
        }
        Next();
    } while (!partners.empty());
}

void SourceReader::SkipStatement() {
    while (!Take(";")) {
        // A "}" here closes the surrounding block, so the statement lacks its semicolon.
        if (AtEnd() || At("}"))
            Fail("expected ';'");
        if (At("{") || At("(") || At("["))
            SkipBlock();
        else
            Next();
    }
}

// Works from left to right: 8 - 3 - 2 is 3.
double SourceReader::Expression(const NamedNumbers& constants) {
    double value = Product(constants);
    while (At("+") || At("-"))
        value += Take("+") ? Product(constants) : (Next(), -Product(constants));
    return value;
}

// Division is never cut to integers: 1 / 2 is 0.5.
double SourceReader::Product(const NamedNumbers& constants) {
    double value = Factor(constants);
    while (At("*") || At("/")) {
        const bool divides = Next().text == "/";
        const double other = Factor(constants);
        if (divides && other == 0)
            Fail("division by zero");
        value = divides ? value / other : value * other;
    }
    return value;
}

double SourceReader::Factor(const NamedNumbers& constants) {
    // Every nested bracket or sign passes through here, so this bounds the recursion.
    if (depth > 50)
        Fail("this expression is too deep");
    ++depth;
    double value = 0;
    if (Take("-")) {
        value = -Factor(constants);
    } else if (Take("+")) {
        value = Factor(constants);
    } else if (Take("(")) {
        value = Expression(constants);
        Expect(")");
    } else if (Peek().kind == SourceToken::Kind::Number) {
        // The value is read before moving on, so a fault still points at the number.
        value = NumberValue(*this, Peek().text);
        Next();
    } else if (const auto named = constants.find(Peek().text); named != constants.end()) {
        value = named->second;
        Next();
    } else if (SameName(Peek().text, "true") || SameName(Peek().text, "false")) {
        value = SameName(Next().text, "true");
    } else {
        Fail("expected a number");
    }
    --depth;
    return value;
}

// Only messages that start with "expected" also tell what was found.
void SourceReader::Fail(const std::string& text) const {
    const std::string found = AtEnd() ? " at the end" : ", found '" + std::string(Peek().text) + "'";
    throw SourceFault{Peek().line, text + (text.starts_with("expected") ? found : "")};
}

} // namespace graphics
