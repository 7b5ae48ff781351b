#pragma once

#include "engine/core/text.h"

#include <exception>

// What an operation on a script value answers. The machine turns everything but Success into a script error
// with the message in brackets.
enum class ScriptResult : int {
    Success = 0,
    NotSupported = 1,      // "operation is not supported"
    DivisionByZero = 2,    // "division by zero"
    InvalidIndex = 3,      // "invalid index operation": no such member or element
    InvalidCall = 4,       // "invalid function call"
    UnificationFailed = 5, // "unification failed": the arguments fit none of the function's bodies
    UndefinedClass = 6,    // "undefined class"
    InvalidAssignment = 7, // "invalid assignment"
    FileNotFound = 8,      // "file not found"
    NoConversion = 9,      // "unknown error": a value does not convert to what a native member wants
};

const char* ScriptResultMessage(ScriptResult code);

// A script error. Natives throw it with the message alone; the machine adds where the script stood.
class N5cException : public std::exception {
public:
    explicit N5cException(N5String message, N5String file = {}, int line = -1)
        : message(std::move(message))
        , file(std::move(file))
        , line(line) {}
    explicit N5cException(ScriptResult code, N5String file = {}, int line = -1)
        : N5cException(ScriptResultMessage(code), std::move(file), line) {}

    const char* what() const noexcept override { return message.CharPtr(); }

    N5String message;
    N5String subject; // the member that was refused, when it is known
    N5String file;    // empty: unknown
    int line;         // counts from 0, shown counting from 1; -1: unknown
};
