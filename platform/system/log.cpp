#include "platform/log.h"

#include <cstdarg>
#include <cstdio>
#include <mutex>
#include <set>

void Log(const char* format, ...) {
    char line[1024];
    std::va_list arguments;
    va_start(arguments, format);
    std::vsnprintf(line, sizeof line, format, arguments);
    va_end(arguments);
    std::fprintf(stderr, "%s\n", line);
}

void LogOnce(const std::string& line) {
    static std::mutex mutex;
    static std::set<std::string> told;
    const std::lock_guard guard(mutex);
    if (told.insert(line).second)
        Log("%s", line.c_str());
}
