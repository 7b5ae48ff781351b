#pragma once

#include <string_view>

// Tells the player about files that are missing, can't be read or can't be written: each of them once, by its
// name, however often it is asked for. The game goes on without them as well as it can.

void ReportMissingFile(std::string_view path);
void NoteMissingFile(std::string_view path); // in the log only: the game goes on without it
void ReportUnwritableFile(std::string_view path);
void ForgetUnwritableFile(std::string_view path); // it could be written again
