/*
 * Packs all files in text/english into one table, english.lng. MakeLanguage sorts the paths and
 * hands each file to the same LanguageTable, so an identifier may stand only once in all files
 * together. Each good line is appended as two strings with their lengths before them; the first
 * bad line throws, and then nothing is written.
 */
#include "content/make/steps.h"

#include <algorithm>
#include <set>
#include <sstream>

namespace {

// One file of texts: a line each, "identifier = text". "\n" in a text is a line break; empty lines and lines
// that start with # are skipped.
class LanguageTable {
public:
    void Add(const Path& source) {
        std::istringstream lines(ReadText(source));
        int number = 0;
        for (std::string line; std::getline(lines, line);) {
            // Counts skipped lines too, so the number in the message is that of the file.
            ++number;
            if (line.empty() || line[0] == '#')
                continue;
            if (const char* wrong = AddLine(line))
                throw std::runtime_error(source.string() + ", line " + std::to_string(number) + ": " + wrong);
        }
    }

    std::string bytes;

private:
    // Returns nullptr when the line was taken, else what is wrong with it.
    const char* AddLine(const std::string& line) {
        const std::size_t equals = line.find(" =");
        if (equals == std::string::npos || equals == 0)
            return "expected identifier = text";
        const std::string id = line.substr(0, equals);
        if (!known.insert(id).second)
            return "this identifier stands twice";
        // Skips " = ". The smaller value is for a line that ends in " =": substr would throw
        // beyond its end, and so the text is empty.
        std::string text = line.substr(std::min(line.size(), equals + 3));
        for (std::size_t at = 0; (at = text.find("\\n", at)) != std::string::npos;)
            text.replace(at, 2, "\n");
        for (const std::string& part : {id, ToGameText(text)}) {
            AppendWord(bytes, static_cast<std::uint32_t>(part.size()));
            bytes += part;
        }
        return nullptr;
    }

    std::set<std::string> known;
};

} // namespace

void MakeLanguage(const Path& content, const Path& game) {
    std::vector<Path> sources;
    for (const auto& entry : std::filesystem::directory_iterator(content / "text" / "english"))
        sources.push_back(entry.path());
    // A directory is listed in no fixed order; sorting keeps the table the same from one run to
    // the next.
    std::sort(sources.begin(), sources.end());
    LanguageTable table;
    for (const Path& source : sources)
        table.Add(source);
    WriteBytes(game / "english.lng", table.bytes);
}
