#include "app/command_line.h"

#include <algorithm>
#include <strings.h>

CommandLine::CommandLine(const std::string& line)
    : recordFilm(strcasecmp(line.c_str(), "recordfilm") == 0) {
    if (strcasecmp(line.c_str(), "planet") == 0)
        loadPageMode = Menu::PlanetTest;
    const std::size_t load = line.find("load");
    if (load == line.npos)
        return;
    constexpr std::size_t wordAndBlank = 5;
    loadPageMode = Menu::StartSave;
    saveToStart = line.substr(std::min(load + wordAndBlank, line.size()));
}
