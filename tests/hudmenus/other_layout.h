#pragma once

#include "planets/global_texture.h"
#include "tests/support/player.h"

// The game with windows that somebody else has laid out, whose files lie in the folder of the same name.

// What the layout cuts its pieces out of.
inline void WriteSheet(const std::string& name, int width, int height, D3DCOLOR ground, D3DCOLOR lines) {
    std::vector<std::uint32_t> pixels;
    for (int y = 0; y < height; ++y)
        for (int x = 0; x < width; ++x)
            pixels.push_back(x % 32 == 0 || y % 32 == 31 ? lines : ground);
    WriteTga("game/Plain/" + name + ".tga", width, height, pixels);
}

inline void LayOutOtherWindows() {
    LayOutGame();
    std::filesystem::create_directory("game/Plain");
    for (const char* state : {"out", "ovr", "dwn", "prs", "hid", "lig"})
        WriteSheet(std::string("buttons_") + state, 256, 64, 0xE0285A8C, 0xFFFFFFFF);
    WriteSheet("panels", 1024, 512, 0xC8061428, 0xE0143C6E);
    WriteSheet("element", 64, 64, 0, 0xFFFFA028);
    WriteSheet("bar", 64, 64, 0xFFFFFFFF, 0xFFFFFFFF);
    WriteSheet("hint", 32, 32, 0xF00A1E32, 0xFFFFFFFF);
    std::filesystem::current_path("game");
    for (const std::string name : {"./HUDMenu.ini", "./interior.ini"}) {
        std::filesystem::remove(name);
        std::filesystem::copy_file(std::string(SOURCE_FOLDER "/tests/hudmenus/other_layout/") + name, name);
        WriteProfileString(name, "Author", "Name", "Somebody"); // read it anew
    }
    std::filesystem::current_path("..");
}
