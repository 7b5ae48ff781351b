#pragma once

#include "platform/files.h"

#include <cstdlib>
#include <filesystem>
#include <iostream>

// Brings a file or a folder of the game's content into the current one: a link to each file, in folders that
// belong to the test. What it makes, replaces or deletes there is seen by nobody else. Files that are there
// stay.
inline void LinkContent(const std::filesystem::path& name) {
    namespace fs = std::filesystem;
    const fs::path from = GAME_FOLDER / name;
    std::error_code isThere;
    if (!fs::is_directory(from)) {
        fs::create_symlink(from, name, isThere);
        return;
    }
    fs::create_directories(name);
    for (const auto& entry : fs::directory_iterator(from))
        LinkContent(name / entry.path().filename());
}

// Whether LayOutGame has made the folder "game" below the current one. Who starts a test program elsewhere
// may have another one of that name, such as that of the sources.
inline bool IsGameLaidOut() {
    const std::filesystem::path first = "Authors.txt", link = "game" / first;
    return std::filesystem::is_symlink(link) && std::filesystem::read_symlink(link) == GAME_FOLDER / first;
}

// The folder "game" below the current one, like the one that a player starts the program from, without the
// intro videos.
inline void LayOutGame() {
    namespace fs = std::filesystem;
    const fs::path before = fs::current_path();
    // Settings that were read once are kept until they change, also those of another folder of the test.
    const auto forgetSettings = [] {
        for (const auto& entry : fs::recursive_directory_iterator("."))
            if (entry.path().extension() == ".ini" && !entry.is_symlink())
                DeleteProfileSection(entry.path().string(), "");
    };
    if (fs::exists("game")) {
        if (!IsGameLaidOut()) {
            std::cerr << "No test has made " << fs::absolute("game")
                      << ": start the tests in another folder\n";
            std::_Exit(1); // others would go on in wrong folders
        }
        fs::current_path("game");
        forgetSettings();
        fs::current_path(before);
        fs::remove_all("old"); // a test that is ended meanwhile leaves no half of a game, which none has made
        fs::rename("game", "old");
        fs::remove_all("old");
    }
    fs::create_directory("game");
    fs::current_path("game");
    LinkContent("Authors.txt"); // first: the folder is known by it
    for (const char* changed : {"Settings.ini", "tarn.ini", "Profiles"})
        fs::copy(GAME_FOLDER / fs::path(changed), changed, fs::copy_options::recursive);
    forgetSettings();
    LinkContent(".");
    fs::remove_all("Resources/Video");
    // What takes long to make serves all tests: shaders, and the views in gates, some of which lack clouds.
    for (const fs::path made : {"ShaderCache", "Resources/GateMaps"}) {
        const fs::path shared = GAME_FOLDER "/.." / made.filename();
        fs::create_directories(shared);
        fs::remove_all(made);
        fs::create_directory_symlink(shared, made);
    }
    fs::current_path(before);
}
