#pragma once

#include <string_view>

// The load log "output.log": what textures, models and effects were loaded, and why some were not. It only
// grows; each program run begins with the date. Any thread may write; a text given in one call stays whole.
void LogAppend(std::string_view text);
void LogText(std::string_view text,
             int level = 0); // the level says how much the line matters; all are written

// Sends all texts elsewhere, without the date; null brings back the file. Returns the one before.
using LogSink = void (*)(std::string_view text);
LogSink SetLogSink(LogSink sink);
