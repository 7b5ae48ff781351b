/*
 * Cuts the text of a script into tokens, one for each call of Next. Next drops blanks and
 * comments, looks at the first letter of what follows and hands over to the reader for strings,
 * numbers, words or signs, which moves position past what it took. They share position and line,
 * which carry over from call to call. A token's text is a view into the script or, for a string
 * with escapes, into store, so both must outlive the token. What can't be read is thrown as
 * N5cParser::Exception with a line.
 */
#include "engine/script/lexer.h"

#include "engine/core/number_text.h"
#include "engine/script/parser.h"

#include <algorithm>
#include <unordered_map>

namespace {

// The C library's tests depend on the locale, and texts hold letters of other alphabets.
bool IsBlank(char c) { return c == ' ' || (c >= '\t' && c <= '\r'); }
bool IsDigit(char c) { return c >= '0' && c <= '9'; }
// Letters of other alphabets don't count: they may stand in strings and comments, but anywhere
// else ReadSign refuses them.
bool IsLetter(char c) { return (c >= 'a' && c <= 'z') || (c >= 'A' && c <= 'Z') || c == '_'; }

// Whole words are looked up, and case matters: "if" is reserved, while "If" and "iffy" are names.
// "_" alone is a token of its own, "_x" a name.
const std::unordered_map<std::string_view, TokenKind> ReservedWords = {
    {"coroutine", TokenKind::Coroutine},
    {"cortn", TokenKind::Cortn},
    {"yield", TokenKind::Yield},
    {"autorun", TokenKind::Autorun},
    {"call", TokenKind::Call},
    {"long", TokenKind::Long},
    {"trigger", TokenKind::Trigger},
    {"nonstorable", TokenKind::Nonstorable},
    {"storable", TokenKind::Storable},
    {"on", TokenKind::On},
    {"event", TokenKind::Event},
    {"wait", TokenKind::Wait},
    {"sleep", TokenKind::Sleep},
    {"unset", TokenKind::Unset},
    {"isset", TokenKind::Isset},
    {"with", TokenKind::With},
    {"or", TokenKind::Or},
    {"and", TokenKind::And},
    {"not", TokenKind::Not},
    {"nil", TokenKind::Nil},
    {"div", TokenKind::Div},
    {"mod", TokenKind::Mod},
    {"var", TokenKind::Var},
    {"if", TokenKind::If},
    {"else", TokenKind::Else},
    {"for", TokenKind::For},
    {"while", TokenKind::While},
    {"do", TokenKind::Do},
    {"foreach", TokenKind::Foreach},
    {"as", TokenKind::As},
    {"switch", TokenKind::Switch},
    {"case", TokenKind::Case},
    {"func", TokenKind::Func},
    {"function", TokenKind::Function},
    {"default", TokenKind::Default},
    {"break", TokenKind::Break},
    {"continue", TokenKind::Continue},
    {"return", TokenKind::Return},
    {"true", TokenKind::True},
    {"false", TokenKind::False},
    {"_", TokenKind::Underscore},
    {"__alloc_blob", TokenKind::AllocBlob},
};

// Words that are refused with a message of their own instead of passing as names.
const std::unordered_map<std::string_view, const char*> RetiredWords = {
    {"object", "(object) OOP is no longer supported"}, {"class", "(class) OOP is no longer supported"},
    {"extends", "(class) OOP is no longer supported"}, {"this", "(this) OOP is no longer supported"},
    {"new", "(new) OOP is no longer supported"},
};

// What a backslash and this letter stand for; nothing for any other letter, both are dropped then.
std::string_view Escape(char letter) {
    switch (letter) {
    case '"':
        return "\"";
    case '\'':
        return "'";
    case '\\':
        return "\\";
    case 'a':
        return "\a";
    case 'b':
        return "\b";
    case 'f':
        return "\f";
    case 'n':
        return "\n";
    case 'r':
        return "\r";
    case 't':
        return "\t";
    case 'v':
        return "\v";
    default:
        return {};
    }
}

} // namespace

N5cToken ScriptLexer::Next() {
    SkipBlanksAndComments();
    N5cToken token;
    token.line = line;
    // Nothing moves on from here, so further calls give End again.
    if (position == text.size())
        token.kind = TokenKind::End;
    else if (char c = text[position]; c == '"' || c == '\'')
        ReadString(token);
    else if (IsDigit(c))
        ReadNumber(token);
    else if (IsLetter(c))
        ReadWord(token);
    else
        token.kind = ReadSign();
    return token;
}

// Takes the letter only if it comes next; otherwise position stays, and the caller can try another
// one.
bool ScriptLexer::Follows(char c) {
    if (position == text.size() || text[position] != c)
        return false;
    ++position;
    return true;
}

void ScriptLexer::SkipBlanksAndComments() {
    // Each branch leaves position on the last letter it used, and the loop steps over it. A line
    // comment therefore stops just before its line end, whose '\n' is then counted like any other;
    // if it is the last thing in the text, the loop steps to the text's end.
    for (; position < text.size(); ++position) {
        char c = text[position];
        if (c == '/' && At(position + 1) == '*')
            SkipBlockComment();
        else if (c == '/' && At(position + 1) == '/')
            position = std::min(text.find_first_of("\r\n", position), text.size()) - 1;
        else if (c == '\n')
            ++line;
        else if (!IsBlank(c))
            return;
    }
}

// Stops on the last letter of the comment. The opening's star may belong to the end: "/*/" is a whole
// comment.
void ScriptLexer::SkipBlockComment() {
    std::size_t end = text.find("*/", position);
    // Without an end, the view reaches to the end of the text, so the exception carries the last
    // line.
    std::string_view comment = text.substr(position, end - position);
    line += static_cast<std::int32_t>(std::count(comment.begin(), comment.end(), '\n'));
    if (end == std::string_view::npos)
        throw N5cParser::Exception{"end of comment expected", line};
    position = end + 1;
}

// The longer sign wins: "+=" is one token, while "+-" gives Plus and leaves the '-' for the next
// call.
TokenKind ScriptLexer::ReadSign() {
    char c = text[position++];
    switch (c) {
    case '+':
        return Follows('=') ? TokenKind::PlusAssign : Follows('+') ? TokenKind::Increment : TokenKind::Plus;
    case '-':
        return Follows('=') ? TokenKind::MinusAssign : Follows('-') ? TokenKind::Decrement : TokenKind::Minus;
    case '*':
        return Follows('=') ? TokenKind::StarAssign : TokenKind::Star;
    case '/':
        return Follows('=') ? TokenKind::SlashAssign : TokenKind::Slash;
    case '=':
        return Follows('=') ? TokenKind::Equal : Follows('>') ? TokenKind::Arrow : TokenKind::Assign;
    case '<':
        return Follows('=') ? TokenKind::LessEqual : Follows('>') ? TokenKind::NotEqual : TokenKind::Less;
    case '>':
        return Follows('=') ? TokenKind::GreaterEqual : TokenKind::Greater;
    case '!':
        return Follows('=') ? TokenKind::NotEqual : TokenKind::Not;
    case '&':
        Follows('&');
        return TokenKind::And; // one is as good as two
    case '|':
        return Follows('|') ? TokenKind::Or : TokenKind::Bar;
    case ':':
        return Follows(':') ? TokenKind::Cons : TokenKind::Colon;
    case '(':
        return TokenKind::OpenParen;
    case ')':
        return TokenKind::CloseParen;
    case '[':
        return TokenKind::OpenBracket;
    case ']':
        return TokenKind::CloseBracket;
    case '{':
        return TokenKind::OpenBrace;
    case '}':
        return TokenKind::CloseBrace;
    case ';':
        return TokenKind::Semicolon;
    case ',':
        return TokenKind::Comma;
    case '.':
        return TokenKind::Dot;
    default:
        throw N5cParser::Exception{"unknown token '" + std::string(1, c) + "'", line};
    }
}

// Takes digits, one point and one exponent, with no point after the exponent: "1.2.3" gives 1.2,
// and the second point starts the next token. Next comes here only for a digit, so ".5" starts
// with a Dot and "-5" with a Minus.
void ScriptLexer::ReadNumber(N5cToken& token) {
    std::size_t start = position;
    bool point = false, exponent = false;
    for (;; ++position) {
        char c = At(position);
        if (c == '.' && !point && !exponent)
            point = true;
        else if ((c == 'e' || c == 'E') && !exponent) {
            // A sign belongs to the number only if a digit follows it. In "1e-3" position moves to
            // the '-' here and the loop steps on to the 3; in "1e-x" the '-' is left for the next
            // token.
            exponent = true;
            char sign = At(position + 1);
            if ((sign == '+' || sign == '-') && IsDigit(At(position + 2)))
                ++position;
        } else if (!IsDigit(c))
            break;
    }
    token.kind = TokenKind::Number;
    token.number = LeadingNumber(text.substr(start, position - start));
}

void ScriptLexer::ReadString(N5cToken& token) {
    char quote = text[position++];
    std::size_t start = position;
    std::string* unescaped = nullptr; // made at the first escape
    for (;; ++position) {
        // The position can be one past the end here, when a backslash was the last letter of the
        // text.
        if (position >= text.size())
            throw N5cParser::Exception{"nonterminated string constant", token.line};
        char c = text[position];
        if (c == quote)
            break;
        if (c == '\\') {
            // Copies what came before the backslash; from here on every letter must be added to
            // the copy, as the text no longer matches it.
            if (!unescaped)
                unescaped = &store.emplace_back(text.substr(start, position - start));
            // Steps over the letter after the backslash, so an escaped quote doesn't end the
            // string. "a\tb" gives a, a tab and b; "a\qb" gives "ab".
            c = At(++position);
            unescaped->append(Escape(c));
        } else if (unescaped)
            unescaped->push_back(c);
        // Strings may run over several lines. After a backslash c is the letter behind it, so a
        // line end that is dropped there still counts.
        line += c == '\n';
    }
    token.kind = TokenKind::String;
    // A string without escapes is not copied.
    token.text = unescaped ? std::string_view(*unescaped) : text.substr(start, position - start);
    ++position;
}

void ScriptLexer::ReadWord(N5cToken& token) {
    std::size_t start = position;
    while (IsLetter(At(position)) || IsDigit(At(position)))
        ++position;
    std::string_view word = text.substr(start, position - start);
    // Reserved words are told by their kind alone; their text isn't set.
    if (auto reserved = ReservedWords.find(word); reserved != ReservedWords.end()) {
        token.kind = reserved->second;
        return;
    }
    if (auto retired = RetiredWords.find(word); retired != RetiredWords.end())
        throw N5cParser::Exception{retired->second, line};
    token.kind = TokenKind::Identifier;
    token.text = word;
}
