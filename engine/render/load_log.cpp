#include "engine/render/load_log.h"

#include "platform/files.h"

#include <ctime>
#include <mutex>
#include <string>
#include <utility>

namespace {

std::mutex logLock;
bool logHasDate = false;
LogSink logSink = nullptr;

} // namespace

void LogAppend(std::string_view text) {
    const std::lock_guard guard(logLock);
    if (logSink)
        return logSink(text);
    std::string line;
    if (!logHasDate) {
        const std::time_t now = std::time(nullptr);
        char date[32] = "";
        line = ctime_r(&now, date) ? date : "";
        logHasDate = true;
    }
    line += text;
    AppendToFile(".\\output.log", line);
}

void LogText(std::string_view text, int) { LogAppend(text); }

LogSink SetLogSink(LogSink sink) {
    const std::lock_guard guard(logLock);
    return std::exchange(logSink, sink);
}
