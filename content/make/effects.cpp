/*
 * Turns the lines of text/effects.txt into effect files under FX/N5DI in the game folder. A line
 * holds a description followed by patterns, and Expand makes the names out of each pattern. The
 * description must already be in that folder, so whatever puts it there has to run first.
 */
#include "content/make/steps.h"

#include <sstream>

namespace {

// "SKIN[1-3]" gives SKIN1, SKIN2 and SKIN3.
std::vector<std::string> Expand(const std::string& pattern) {
    // What follows the first range is expanded by a call to itself, so ranges multiply:
    // A[1-2]B[1-2] gives A1B1, A1B2, A2B1 and A2B2. A range that runs from high to low gives no
    // names.
    const std::size_t bracket = pattern.find('[');
    if (bracket == pattern.npos)
        return {pattern};
    if (pattern.size() < bracket + 5 || pattern[bracket + 2] != '-' || pattern[bracket + 4] != ']')
        throw std::runtime_error("effects.txt: " + pattern + " is no range of names");
    std::vector<std::string> names;
    for (char digit = pattern[bracket + 1]; digit <= pattern[bracket + 3]; ++digit)
        for (const std::string& rest : Expand(pattern.substr(bracket + 5)))
            names.push_back(pattern.substr(0, bracket) + digit + rest);
    return names;
}

} // namespace

// Effects that look alike share a description: each name gets a file that hands its name on. Those that look
// the same share an effect file.
void MakeEffects(const Path& content, const Path& game) {
    const Path folder = game / "FX" / "N5DI";
    std::istringstream lines(ReadText(content / "text" / "effects.txt"));
    for (std::string line; std::getline(lines, line);) {
        std::istringstream words(line);
        std::string description, pattern;
        if (!(words >> description) || description.starts_with('#'))
            continue;
        if (!std::filesystem::exists(folder / description))
            throw std::runtime_error("effects.txt: there is no " + description + " in FX/N5DI");
        // A description may lie in a subfolder. Copies of an .fx stay beside it, while an .ef goes
        // to FX/N5DI itself and only includes its description.
        const Path source = folder / description;
        while (words >> pattern)
            for (const std::string& name : Expand(pattern))
                if (source.extension() == ".fx")
                    WriteBytes(source.parent_path() / (name + ".fx"), ReadText(source));
                else
                    WriteBytes(folder / (name + ".ef"),
                               "name = '" + name + "';\ninclude('FX\\\\N5DI\\\\" + description + "');\n");
    }
}
