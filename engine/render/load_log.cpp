/*
 * Appends texts to the log file or hands them to a sink, one call at a time under logLock. The
 * sink runs while the lock is held, so it must neither log nor call SetLogSink.
 */
#include "engine/render/load_log.h"

#include "platform/files.h"

#include <cstdint>
#include <ctime>
#include <filesystem>
#include <mutex>
#include <string>
#include <system_error>
#include <utility>

namespace {

constexpr char LogFile[] = ".\\output.log";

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
        constexpr std::uint64_t most = 4'000'000; // bytes: it would grow with every game for ever
        std::error_code none;
        // On failure file_size returns the largest possible number, so the error has to be checked
        // as well.
        if (std::filesystem::file_size(ResolvePath(LogFile), none) > most && !none)
            DeleteFile(LogFile);
        const std::time_t now = std::time(nullptr);
        char date[32] = "";
        // The text of ctime_r ends with a line break, so the date gets its own line.
        line = ctime_r(&now, date) ? date : "";
        logHasDate = true;
    }
    line += text;
    AppendToFile(LogFile, line);
}

void LogText(std::string_view text, int) { LogAppend(text); }

LogSink SetLogSink(LogSink sink) {
    const std::lock_guard guard(logLock);
    return std::exchange(logSink, sink);
}
