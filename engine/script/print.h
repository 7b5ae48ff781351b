#pragma once

#include "engine/core/text.h"

#include <string>

class N5cResource;

// What a script's print shows: readable, not meant to be read back.

// For values with a print form of their own.
class N5cPrintable {
public:
    virtual ~N5cPrintable() = default;

    // Appends it to the text. True when a listing of the value's members is to follow.
    virtual bool Print(std::string& text) = 0;
};

// Appends a value's print form. Depth is the indentation, 1 for a value by itself.
void PrintValue(N5cResource* value, std::string& text, int depth = 1);

// Where printed texts go.
class N5cPrintConsole {
public:
    virtual ~N5cPrintConsole() = default;
    virtual void Print(const N5String& text) = 0;
};

enum class PrintMode { Nowhere = 0, Console = 1, StandardOutput = 2 };
void SetPrintConsole(PrintMode mode, N5cPrintConsole* console = nullptr);
void PrintText(const N5String& text);
