#pragma once

#include <string>
#include <string_view>

// Writes beside a file and renames over it. With `lasting` the data is on the disk before the old file goes,
// so that not even a power cut leaves half of it; that costs some milliseconds.
bool ReplaceFile(const std::string& resolvedPath, std::string_view data, bool lasting);
