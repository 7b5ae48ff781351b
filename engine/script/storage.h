#pragma once

#include "engine/core/text.h"

#include <string>
#include <string_view>

class N5cResource;
class N5cVM;
struct N5mVector;

// While it is on, a Storage writes texts as they stand between quotes in a script.
struct escapeMode {
    explicit escapeMode(bool on)
        : on(on) {}
    bool on;
};

// The text of a saved game or message while it is built. Writes follow each other:
//     storage.WriteText("scenario.").WriteText(name).WriteText("();\n");
class Storage {
public:
    Storage& WriteText(std::string_view text);
    Storage& WriteString(const N5String& text) { return WriteText(text.View()); }
    Storage& WriteChar(char c) { return WriteText({&c, 1}); }
    Storage& Printf(const char* format, ...) __attribute__((format(printf, 2, 3)));

    Storage& WriteDouble(double number); // 0 for one that a script can't write
    Storage& WriteFloat(float number) { return Printf("%g", static_cast<double>(number)); }
    Storage& WriteInt(int number) { return Printf("%i", number); }
    Storage& WriteUnsigned(unsigned number) { return Printf("%u", number); }
    Storage& WriteVector(const N5mVector& vector); // vector(x,y,z)

    // The escaped text, between these quotes when `quoted` is set. Don't use it in escape mode.
    Storage& WriteQuoted(std::string_view text, char quote, bool quoted);

    Storage& Apply(escapeMode mode) {
        escaping = mode.on;
        return *this;
    }

    const std::string& Text() const { return text; }

private:
    std::string text;
    bool escaping = false;
};

// For values that know the script text which makes them again, such as a call that finds the same object.
class N5cStorable {
public:
    virtual ~N5cStorable() = default;

    virtual void Store(Storage& storage) = 0;
};

// Writes the script text that makes a value again, alone or as a statement: name, " = ", the text, ";" and a
// line feed. Functions can't be written: they become functions that say so. Natives and objects that are no
// N5cStorable write nothing at all.
void StoreScriptValue(N5cVM& vm, N5cResource* value, Storage& storage, std::string_view name = {},
                      bool statement = false);
