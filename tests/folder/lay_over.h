#pragma once

#include "tests/support/game_files.h"

// Lays an author's folder over the game's own, file by file.
inline void LayOver(const std::filesystem::path& from) {
    namespace fs = std::filesystem;
    for (const auto& entry : fs::recursive_directory_iterator(from))
        if (entry.is_regular_file()) {
            const fs::path to = "game" / entry.path().lexically_relative(from);
            fs::create_directories(to.parent_path());
            fs::remove(to);
            fs::copy_file(entry.path(), to);
        }
}
