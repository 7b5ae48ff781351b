#pragma once

#include "engine/core/quaternion.h"
#include "engine/core/vector.h"
#include "engine/script/native.h"
#include "engine/script/storage.h"

#include <charconv>
#include <cmath>

// A number that a script can read again: what is none becomes 0.
inline double Finite(double number) { return std::isfinite(number) ? number : 0; }

// The shortest text that reads as the same number again.
template <class Number>
Storage& WriteNumber(Storage& storage, Number number) {
    char text[32];
    const auto end = std::to_chars(text, text + sizeof text, std::isfinite(number) ? number : 0).ptr;
    return storage.WriteText({text, static_cast<std::size_t>(end - text)});
}

// Lines of a script table: 'Key' => value. Every text is escaped.
class TableWriter {
public:
    TableWriter(Storage& storage, const char* indent)
        : storage(storage)
        , indent(indent) {}

    // `end` is what follows the value; the last line of a table has no comma.
    void Text(const char* key, std::string_view text, const char* end = ",\n") {
        Key(key).WriteChar('\'').WriteString(EscapeScriptText(text)).WriteChar('\'').WriteText(end);
    }
    void Whole(const char* key, int number, const char* end = ",\n") {
        Key(key).WriteInt(number).WriteText(end);
    }
    void Fixed(const char* key, double number, const char* end = ",\n") { // with six decimals
        Key(key).Printf("%f%s", Finite(number), end);
    }
    template <class Number>
    void Exact(const char* key, Number number, const char* end = ",\n") {
        WriteNumber(Key(key), number).WriteText(end);
    }
    void Flag(const char* key, bool flag, const char* end = ",\n") {
        Key(key).WriteText(flag ? "true" : "false").WriteText(end);
    }
    void Vector(const char* key, const N5mVector& v, const char* end = ",\n") {
        Key(key).Printf("vector(%f, %f, %f)%s", Finite(v.x), Finite(v.y), Finite(v.z), end);
    }
    void Vector(const char* key, const TVector<double>& v, const char* end = ",\n") {
        Key(key).Printf("vector(%.16g,%.16g,%.16g)%s", Finite(v.x), Finite(v.y), Finite(v.z), end);
    }
    void Quaternion(const char* key, const N5mQuaternion& q, const char* end = ",\n") {
        Key(key).WriteText("quaternion(");
        for (const float part : {q.x, q.y, q.z})
            WriteNumber(storage, part).WriteText(", ");
        WriteNumber(storage, q.w).WriteChar(')').WriteText(end);
    }
    Storage& Key(const char* key) {
        return storage.WriteText(indent).WriteChar('\'').WriteText(key).WriteText("' => ");
    }

    // The elements of a list, each on lines of its own.
    template <class List, class Write>
    void Lines(const List& list, Write write) {
        Elements(list, ",\n", write);
        if (list.begin() != list.end())
            storage.WriteChar('\n');
    }

    // The elements of a list, with a separator between them.
    template <class List, class Write>
    void Elements(const List& list, const char* separator, Write write) {
        bool first = true;
        for (const auto& element : list) {
            if (!first)
                storage.WriteText(separator);
            first = false;
            write(element);
        }
    }

    Storage& storage;

private:
    const char* const indent;
};
