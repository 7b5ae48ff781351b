/*
 * Reads the film flag, the menu page and the save to start from the command line.
 */
#include "app/command_line.h"

#include "engine/core/text.h"

#include <algorithm>

CommandLine::CommandLine(const std::string& line)
    : recordFilm(IsSameWord(line, "recordfilm")) {
    if (IsSameWord(line, "planet"))
        loadPageMode = Menu::PlanetTest;
    const std::size_t load = line.find("load");
    if (load == line.npos)
        return;
    constexpr std::size_t wordAndBlank = 5;
    loadPageMode = Menu::StartSave;
    // "load abc" gives "abc"; for a bare "load" the start is held at 4, since substr throws beyond
    // the end.
    saveToStart = line.substr(std::min(load + wordAndBlank, line.size()));
}
