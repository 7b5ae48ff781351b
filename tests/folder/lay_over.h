#pragma once

#include "tests/support/player.h"

// Lays an author's folder over the game's own, file by file.
inline void LayOver(const std::filesystem::path& from) {
    namespace fs = std::filesystem;
    // What was a link to one of the game's folders becomes a folder of links.
    const std::function<void(const fs::path&)> open = [&](const fs::path& folder) {
        if (folder == "game")
            return;
        open(folder.parent_path());
        if (fs::is_symlink(folder)) {
            const fs::path old = fs::read_symlink(folder);
            fs::remove(folder);
            fs::create_directory(folder);
            for (const auto& entry : fs::directory_iterator(old))
                fs::create_symlink(entry.path(), folder / entry.path().filename());
        }
        fs::create_directory(folder);
    };
    for (const auto& entry : fs::recursive_directory_iterator(from))
        if (entry.is_regular_file()) {
            const fs::path to = "game" / entry.path().lexically_relative(from);
            open(to.parent_path());
            fs::remove(to);
            fs::copy_file(entry.path(), to);
        }
}
