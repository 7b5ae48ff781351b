/*
 * Defines the unit that the script parser hands on: a kind, a line, and a number or a text as
 * content. The kind decides which content counts, and the description reads only that one. Kinds
 * are numbered by hand because the syntax tree uses the same numbers.
 */
#pragma once

#include <cstdint>
#include <string>
#include <string_view>

// The numbers also mark keyword statements and operators in the syntax tree.
enum class TokenKind : std::uint8_t {
    // Some numbers are left free, such as 51, 52 and 69. A kind that shifted the ones after it
    // would turn them into other operators or keywords in the tree.
    Plus = 0,
    PlusAssign = 1,
    Minus = 2,
    MinusAssign = 3,
    Star = 4,
    StarAssign = 5,
    Slash = 6,
    SlashAssign = 7,
    Increment = 8,
    Decrement = 9,
    Equal = 10,
    Assign = 11,
    Less = 12,
    LessEqual = 13,
    Greater = 14,
    GreaterEqual = 15,
    NotEqual = 16,
    OpenParen = 17,
    CloseParen = 18,
    OpenBracket = 19,
    CloseBracket = 20,
    OpenBrace = 21,
    CloseBrace = 22,
    Semicolon = 23,
    Colon = 24,
    Comma = 25,
    Arrow = 26,
    Dot = 27,
    Coroutine = 28,
    Cortn = 29,
    Yield = 30,
    Autorun = 31,
    Call = 32,
    Long = 33,
    Trigger = 34,
    Nonstorable = 35,
    Storable = 36,
    On = 37,
    Event = 38,
    Wait = 39,
    Sleep = 40,
    Unset = 41,
    Isset = 42,
    With = 43,
    Or = 44,
    And = 45,
    Not = 46,
    Nil = 47,
    Div = 48,
    Mod = 49,
    Cons = 50,
    Var = 53,
    If = 54,
    Else = 55,
    For = 56,
    While = 57,
    Do = 58,
    Foreach = 59,
    As = 60,
    Switch = 61,
    Case = 62,
    Func = 63,
    Function = 64,
    Default = 65,
    Break = 66,
    Continue = 67,
    Return = 68,
    True = 70,
    False = 71,
    Bar = 74,
    Underscore = 75,
    End = 76,
    Number = 77,
    String = 78,
    Identifier = 79,
    None = 80,
    AllocBlob = 82,
};

// As shown in messages.
const char* N5cTokenKindName(TokenKind kind);

struct N5cToken {
    TokenKind kind = TokenKind::None;
    std::int32_t line = 0;
    // Describe reads this only for kind Number; for String and Identifier it reads text.
    double number = 0;
    std::string_view text; // name or string; lives as long as the parser and its source

    std::string Describe() const;
};
