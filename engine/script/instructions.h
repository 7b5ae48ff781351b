#pragma once

#include <cstdint>

// The instruction set of compiled scripts. This one table makes the enumeration, the machine's dispatch and
// the disassembler.
//
//   X(word, name, operands, stack)
//
// A program is an array of 32-bit words: an instruction's word, then its operands.
//   None    nothing follows
//   Target  one word: a position in the same program
//   Mode    one word: a number
//   Text    the length in bytes, then the text, four bytes a word (the first in the lowest byte), the last
//           word filled up with zeros; a length that is a multiple of four has no extra word
//   Number  a 64-bit IEEE number in two words, the low one first
//
// The stack pictures have the top at the right.
#define SCRIPT_INSTRUCTIONS(X)                                                                               \
    X(0, Nop, None, "")                                                                                      \
    X(1, End, None, "the program, handler or trigger ends")                                                  \
    X(2, Jump, Target, "")                                                                                   \
    X(3, JumpIfFalse, Target, "[value] -> []")                                                               \
    X(4, JumpIfTrue, Target, "[value] -> []")                                                                \
    X(5, PushScope, None, "opens a new scope")                                                               \
    X(6, PopScope, None, "closes the innermost scope")                                                       \
    X(7, ScopeToValue, None, "[] -> [innermost scope], which closes")                                        \
    X(8, ValueToScope, None, "[object] -> [], the object becomes the innermost scope")                       \
    X(9, Negate, None, "[a] -> [-a]")                                                                        \
    X(10, Not, None, "[a] -> [1 or 0]")                                                                      \
    X(11, Equal, None, "[a, b] -> [a == b]")                                                                 \
    X(12, Subtract, None, "[a, b] -> [a - b]")                                                               \
    X(13, Add, None, "[a, b] -> [a + b]")                                                                    \
    X(14, Divide, None, "[a, b] -> [a / b]")                                                                 \
    X(15, Multiply, None, "[a, b] -> [a * b]")                                                               \
    X(16, Greater, None, "[a, b] -> [a > b]")                                                                \
    X(17, Less, None, "[a, b] -> [a < b]")                                                                   \
    X(18, LessOrEqual, None, "[a, b] -> [a <= b]")                                                           \
    X(19, GreaterOrEqual, None, "[a, b] -> [a >= b]")                                                        \
    X(20, IntegerDivide, None, "[a, b] -> [floor(a / b)]")                                                   \
    X(21, Remainder, None, "[a, b] -> [a mod b]")                                                            \
    X(22, Cons, None, "[list, x] -> [x :: list]")                                                            \
    X(23, ForEachNext, Target, "[table, n] -> [value, key, n + 1], or [] and jump when n is past its end")   \
    X(24, CaseTest, None, "[value, case] -> [1], or [value, 0] when they differ")                            \
    X(25, Call, None, "[arguments, callee] -> [result]")                                                     \
    X(26, Return, None, "[value] -> the caller's [value]")                                                   \
    X(27, Yield, None, "[value] -> the resumer's [value]")                                                   \
    X(28, DeclareCoroutineVar, None, "[coroutine, name] -> [], declared and started")                        \
    X(29, AddEventHandler, Target, "[name] -> [], then jumps over the handler that follows")                 \
    X(30, NextEvent, Target, "[previous event or nil] -> [event], or [] and jump when there is none")        \
    X(31, MatchEventField, Target, "[event, value, key] -> [event], jumps when the field differs")           \
    X(32, HasEventField, Target, "[event, key] -> [event], jumps when the field is missing")                 \
    X(33, NewFunction, None, "[] -> [function]")                                                             \
    X(34, AddFunctionBody, None, "[function, parameters..., count] -> [function], its body follows a Jump")  \
    X(35, NewCoroutine, None, "[name] -> [coroutine]")                                                       \
    X(36, SetCoroutineBody, None, "[coroutine, parameters..., count] -> [coroutine], as AddFunctionBody")    \
    X(37, ParamRequired, None, "[name] -> [parameter]")                                                      \
    X(38, ParamPattern, None, "[constant] -> [parameter]")                                                   \
    X(39, ParamAny, None, "[] -> [parameter]")                                                               \
    X(40, ParamOptional, None, "[default, name] -> [parameter]")                                             \
    X(41, ParamRest, None, "[name] -> [parameter]")                                                          \
    X(42, ParamAnyRest, None, "[] -> [parameter]")                                                           \
    X(43, Dup, None, "[a] -> [a, a]")                                                                        \
    X(44, Pop, None, "[a] -> []")                                                                            \
    X(45, Dup2, None, "[a] -> [a, a], the same as Dup")                                                      \
    X(46, DeclareVar, Mode, "[value, name] -> [], mode 0 var, 1 nonstorable, 2 storable")                    \
    X(47, LoadVar, None, "[name] -> [value], searching outwards")                                            \
    X(48, LoadVarRef, None, "[name] -> [variable], searching outwards")                                      \
    X(49, LoadLocal, None, "[name] -> [value] of the innermost scope")                                       \
    X(50, LoadLocalRef, None, "[name] -> [variable] of the innermost scope")                                 \
    X(51, Assign, None, "[value, variable] -> []")                                                           \
    X(54, IsSet, None, "[name] -> [1 or 0]; in front of PopScope an entered object is asked alone")          \
    X(55, Unset, None, "[name] -> []; in front of PopScope an entered object is asked alone")                \
    X(56, RemoveEventHandler, None, "[name] -> [], an empty name means the running one")                     \
    X(57, RemoveTrigger, None, "[name] -> []")                                                               \
    X(58, AddTrigger, Target, "[name] -> [], then jumps over the trigger that follows")                      \
    X(59, PostEvent, None, "[event] -> []")                                                                  \
    X(60, RunHandlers, None, "runs the coroutine's own triggers and event handlers")                         \
    X(61, PushEmptyList, None, "[] -> [nil]")                                                                \
    X(63, PushString, Text, "[] -> [text]")                                                                  \
    X(64, PushNumber, Number, "[] -> [number]")

enum class ScriptWord : std::uint32_t {
#define SCRIPT_WORD(word, name, operands, stack) name = word,
    SCRIPT_INSTRUCTIONS(SCRIPT_WORD)
#undef SCRIPT_WORD
};

constexpr std::uint32_t ScriptWordLimit = 65; // all words are below it; 52, 53 and 62 mean nothing

enum class ScriptOperands : std::uint8_t { Invalid, None, Target, Mode, Text, Number };

struct ScriptInstruction {
    const char* name = nullptr;
    ScriptOperands operands = ScriptOperands::Invalid; // Invalid: there is no such instruction
    const char* stack = nullptr;
};

// What is known of a word; any word may be asked for.
const ScriptInstruction& DescribeScriptWord(std::uint32_t word);

// The words that the instruction at a position takes, its own included; 0 when the word means nothing or its
// operands reach beyond the program's end.
std::uint32_t ScriptInstructionSize(const std::uint32_t* code, std::uint32_t count, std::uint32_t position);
