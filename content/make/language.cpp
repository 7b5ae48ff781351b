#include "content/make/steps.h"

#include <set>
#include <sstream>

// text/english.txt holds a line for each text: identifier = text. "\n" in a text is a line break; empty lines
// and lines that start with # are skipped.
void MakeLanguage(const Path& content, const Path& game) {
    const Path source = content / "text" / "english.txt";
    std::istringstream lines(ReadText(source));
    std::string table;
    std::set<std::string> known;
    int number = 0;
    for (std::string line; std::getline(lines, line);) {
        ++number;
        const auto fail = [&](const char* why) {
            throw std::runtime_error(source.string() + ", line " + std::to_string(number) + ": " + why);
        };
        if (line.empty() || line[0] == '#')
            continue;
        const std::size_t equals = line.find(" =");
        if (equals == std::string::npos || equals == 0)
            fail("expected identifier = text");
        const std::string id = line.substr(0, equals);
        std::string text = line.substr(std::min(line.size(), equals + 3));
        for (std::size_t at = 0; (at = text.find("\\n", at)) != std::string::npos;)
            text.replace(at, 2, "\n");
        if (!known.insert(id).second)
            fail("this identifier stands twice");
        for (const std::string& part : {id, ToGameText(text)}) {
            AppendWord(table, static_cast<std::uint32_t>(part.size()));
            table += part;
        }
    }
    WriteBytes(game / "english.lng", table);
}
