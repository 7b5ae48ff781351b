#pragma once

// One line for whoever looks into a fault: what went wrong and with which file. From any thread.
void Log(const char* format, ...) __attribute__((format(printf, 1, 2)));
