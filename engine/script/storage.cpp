/*
 * Builds script text by appending to one string. Every writer here ends in WriteText, so escape
 * mode, set through Apply, also reaches formatted numbers and the quotes themselves.
 */
#include "engine/script/storage.h"

#include "engine/core/vector.h"
#include "engine/script/native.h"

#include <cmath>
#include <cstdarg>
#include <cstdio>

Storage& Storage::WriteText(std::string_view written) {
    text += escaping ? EscapeScriptText(written).View() : written;
    return *this;
}

Storage& Storage::Printf(const char* format, ...) {
    va_list arguments;
    va_start(arguments, format);
    char* formatted = nullptr;
    // vasprintf allocates as much as the result needs. A negative length means that it failed, and
    // then nothing is appended.
    const int length = vasprintf(&formatted, format, arguments);
    va_end(arguments);
    if (length >= 0)
        WriteText({formatted, static_cast<std::size_t>(length)});
    std::free(formatted);
    return *this;
}

Storage& Storage::WriteDouble(double number) { return Printf("%.16g", std::isfinite(number) ? number : 0); }

Storage& Storage::WriteVector(const N5mVector& vector) {
    return Printf("vector(%g,%g,%g)", vector.x, vector.y, vector.z);
}

Storage& Storage::WriteQuoted(std::string_view written, char quote, bool quoted) {
    if (quoted)
        WriteChar(quote);
    WriteText(EscapeScriptText(written));
    if (quoted)
        WriteChar(quote);
    return *this;
}
