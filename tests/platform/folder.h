/*
 * Moves the process into a fresh temporary folder and back again, so only one should exist at a
 * time.
 */
#pragma once

#include <filesystem>
#include <string>
#include <unistd.h>

// An empty folder that the test stands in while it runs.
class TestFolder {
public:
    TestFolder()
        : before(std::filesystem::current_path()) {
        // The process id keeps test programs running side by side apart.
        folder = std::filesystem::temp_directory_path() / ("tarn_test" + std::to_string(getpid()));
        std::filesystem::remove_all(folder);
        std::filesystem::create_directories(folder);
        std::filesystem::current_path(folder);
    }
    ~TestFolder() {
        // Step out first, then delete.
        std::filesystem::current_path(before);
        std::filesystem::remove_all(folder);
    }

    std::filesystem::path folder;

private:
    std::filesystem::path before;
};
