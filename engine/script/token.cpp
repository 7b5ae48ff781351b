/*
 * Turns token kinds and whole tokens into text for messages. The name function maps a kind to a
 * fixed string, and kinds whose content varies, such as numbers and names, to a general word. The
 * token's own description adds that content where the kind has some, and otherwise falls back on
 * the plain name. Neither changes the token or keeps state between calls.
 */
#include "engine/script/token.h"

#include <cstdio>

// Each path returns a string literal, so the pointer stays valid for the whole run, is never null
// and must not be freed.
const char* N5cTokenKindName(TokenKind kind) {
    switch (kind) {
    case TokenKind::Plus:
        return "+";
    case TokenKind::PlusAssign:
        return "+=";
    case TokenKind::Minus:
        return "-";
    case TokenKind::MinusAssign:
        return "-=";
    case TokenKind::Star:
        return "*";
    case TokenKind::StarAssign:
        return "*=";
    case TokenKind::Slash:
        return "/";
    case TokenKind::SlashAssign:
        return "/=";
    case TokenKind::Increment:
        return "++";
    case TokenKind::Decrement:
        return "--";
    case TokenKind::Equal:
        return "==";
    case TokenKind::Assign:
        return "=";
    case TokenKind::Less:
        return "<";
    case TokenKind::LessEqual:
        return "<=";
    case TokenKind::Greater:
        return ">";
    case TokenKind::GreaterEqual:
        return ">=";
    case TokenKind::OpenParen:
        return "(";
    case TokenKind::CloseParen:
        return ")";
    case TokenKind::OpenBracket:
        return "[";
    case TokenKind::CloseBracket:
        return "]";
    case TokenKind::OpenBrace:
        return "{";
    case TokenKind::CloseBrace:
        return "}";
    case TokenKind::Semicolon:
        return ";";
    case TokenKind::Comma:
        return ",";
    case TokenKind::Dot:
        return ".";
    case TokenKind::Coroutine:
        return "coroutine";
    case TokenKind::Cortn:
        return "cornt";
    case TokenKind::Yield:
        return "yield";
    case TokenKind::Autorun:
        return "autorun";
    case TokenKind::On:
        return "on";
    case TokenKind::Event:
        return "event";
    case TokenKind::Wait:
        return "wait";
    case TokenKind::Sleep:
        return "sleep";
    case TokenKind::Unset:
        return "unset";
    case TokenKind::Isset:
        return "isset";
    case TokenKind::Or:
        return "or";
    case TokenKind::And:
        return "and";
    case TokenKind::Cons:
        return "::";
    case TokenKind::Var:
        return "var";
    case TokenKind::If:
        return "if";
    case TokenKind::Else:
        return "else";
    case TokenKind::For:
        return "for";
    case TokenKind::While:
        return "while";
    case TokenKind::Do:
        return "do";
    case TokenKind::Foreach:
        return "foreach";
    case TokenKind::As:
        return "as";
    case TokenKind::Switch:
        return "switch";
    case TokenKind::Case:
        return "case";
    case TokenKind::Func:
        return "func";
    case TokenKind::Function:
        return "function";
    case TokenKind::Default:
        return "default";
    case TokenKind::Break:
        return "break";
    case TokenKind::Continue:
        return "continue";
    case TokenKind::Return:
        return "return";
    case TokenKind::Underscore:
        return "_";
    // These kinds have no single spelling, so they get a general word; Describe shows the content
    // of the last three instead.
    case TokenKind::End:
        return "EOF";
    case TokenKind::Number:
        return "number";
    case TokenKind::String:
        return "string";
    case TokenKind::Identifier:
        return "id";
    case TokenKind::AllocBlob:
        return "__alloc_blob";
    // Also takes in a value outside the enumeration, so a caller can print the result without
    // testing it.
    default:
        return "Unknown";
    }
}

// The result owns its characters: it stays readable after the parser and the source that text
// points into are gone.
std::string N5cToken::Describe() const {
    switch (kind) {
    case TokenKind::Number: {
        char digits[400]; // the largest double has 309 digits before the point
        // %f writes six decimals, so 2.5 becomes number(2.500000). Sign, 309 digits, point and six
        // decimals make 317 characters, which fit the buffer together with the closing zero.
        std::snprintf(digits, sizeof digits, "%f", number);
        return "number(" + std::string(digits) + ")";
    }
    case TokenKind::String:
        // The view carries its own length and need not end in a zero, so it is copied by length
        // before the parts are joined.
        return "string(" + std::string(text) + ")";
    case TokenKind::Identifier:
        return "id(" + std::string(text) + ")";
    default:
        return N5cTokenKindName(kind);
    }
}
