#pragma once

#include "engine/script/compiler.h"
#include "game/saved_file.h"
#include "platform/files.h"

#include <chrono>
#include <filesystem>
#include <string>
#include <vector>

// As the game writes one: its state, what the menu shows, and a picture of one colour.
inline void WriteSave(const std::string& name, const std::string& header, std::uint32_t colour = 0xFF0000) {
    const std::string path = "Profiles/Pilot/" + name + ".n5c";
    CompileScriptToFile("gameRan = 1;", path, 0);
    CompileScriptToFile(header, path, CompileAppending);
    N5cBlobMap blobs;
    CompileScriptToFile("var ScreenShot=__alloc_blob('screen',65548);", path, CompileAppending, &blobs);
    std::vector<std::uint32_t> words(3 + 128 * 128, colour | 0xFF000000);
    words[0] = 0;
    words[1] = words[2] = 128;
    File file(path, "r+b");
    file.Seek(blobs.PositionAt(0));
    file.Write(words.data(), words.size() * 4);
    file.Close();
    const std::string bytes = ReadWholeFile(path).value();
    WriteWholeFile(path, bytes + MakeStateSum(bytes));
    // Later saves are newer, and newer than a script, however fast or slowly this goes.
    static auto time = std::filesystem::file_time_type::clock::now() + std::chrono::hours(1);
    std::filesystem::last_write_time(path, time += std::chrono::seconds(1));
}
