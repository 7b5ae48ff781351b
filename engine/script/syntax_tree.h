#pragma once

#include "engine/script/token.h"

#include <cstdint>
#include <string_view>

// What a node of the tree stands for, and its children in order. "?" may be absent, "*" any number of them,
// "text" the node's own text. Where a child must keep its place though it is missing, an Empty stands there.
enum class Syntax : std::uint8_t {
    Empty,

    Block,               // statement*
    ExpressionStatement, // expression
    Declare,             // value; text: the variable; token: var, storable or nonstorable
    Assign,              // target, value
    If,                  // (condition, statement)*, else?
    While,               // condition, statement; text: label
    Do,                  // statement, condition; text: label
    For,                 // start, condition, step, statement; text: label
    Foreach,             // collection, key variable, value variable, statement; text: label
    Switch,              // value, Case*, Default?
    Case,                // value, statement*
    Default,             // statement*
    Break,               // text: label
    Continue,            // text: label
    Return,              // value?
    Yield,               // value?
    Sleep,               // duration, step, statement?
    With,                // table, statement
    Unset,               // Variable or Member
    UnsetEvent,          // text: handler, none for the running one
    UnsetTrigger,        // text: trigger
    CallCoroutine,       // callee, List of arguments
    PostEvent,           // event
    Trigger,             // condition, statement; text: label
    On,                  // EventClause; text: label
    OnAfter,             // statement, EventClause*
    Wait,                // statement, EventClause*
    EventClause,         // (MatchField or HasField)*, statement; text: the event's variable
    MatchField,          // value, key
    HasField,            // key

    Variable,  // text
    Member,    // table, key
    Call,      // callee, arguments
    List,      // expression*
    Table,     // Pair*
    Pair,      // value, key?
    Nil,       //
    Number,    // number
    String,    // text
    Prefix,    // expression; token: the operator
    Chain,     // expression, Operand*: one after the other, from the left
    Operand,   // the right-hand expression; token: the operator before it
    Cons,      // head*, tail
    IsSet,     // Variable or Member
    AllocBlob, // text: name; number: size

    Function,  // (Parameters, statement)*; text: name, none for a value
    Coroutine, // the same; token: autorun or nothing

    Parameters,       // those below
    ParameterNamed,   // text
    ParameterPattern, // the value that the argument must have
    ParameterAny,     //
    ParameterDefault, // value; text: name
    ParameterRest,    // text
    ParameterAnyRest, //
};

struct N5cSyntaxNode {
    Syntax kind = Syntax::Empty;
    TokenKind token = TokenKind::None;
    std::uint16_t height = 1; // the longest way down, itself included
    std::int32_t line = 0;
    std::string_view text;
    double number = 0;

    N5cSyntaxNode* first = nullptr;
    N5cSyntaxNode* last = nullptr;
    N5cSyntaxNode* next = nullptr;
    N5cSyntaxNode* previous = nullptr;
};
