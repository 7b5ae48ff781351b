#pragma once

#include <string>

// One line for whoever looks into a fault: what went wrong and with which file. From any thread.
void Log(const char* format, ...) __attribute__((format(printf, 1, 2)));

// The same for what is found again and again: each line once until LogAnew.
void LogOnce(const std::string& line);

// Whoever has mended a mistake wants to know whether it is still there.
void LogAnew();
