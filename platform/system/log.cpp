/*
 * Writes lines to the standard error output; LogOnce keeps a locked set of those it has told,
 * until LogAnew empties it.
 */
#include "platform/log.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <set>

void Log(const char* format, ...) {
    char line[1024];
    std::va_list arguments;
    va_start(arguments, format);
    // Cuts a longer line at 1023 characters.
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    std::fprintf(stderr, "%s\n", line);
}

namespace {

struct Told {
    std::mutex mutex;
    std::set<std::string> lines;
};

Told& GetTold() {
    static Told told;
    return told;
}

} // namespace

void LogOnce(const std::string& line) {
    Told& told = GetTold();
    const std::lock_guard guard(told.mutex);
    // The fixed format keeps percent signs in the line from being read as conversions.
    if (told.lines.insert(line).second)
        Log("%s", line.c_str());
}

void LogAnew() {
    Told& told = GetTold();
    const std::lock_guard guard(told.mutex);
    told.lines.clear();
}
