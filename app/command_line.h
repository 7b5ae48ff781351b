#pragma once

#include "mainmenu/menu.h"

// What the words behind the program's name ask for.
struct CommandLine {
    explicit CommandLine(const std::string& line);

    bool recordFilm = false;
    Menu::LoadPageMode loadPageMode = Menu::SavedGames;
    std::string saveToStart;
};
