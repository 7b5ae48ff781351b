/*
 * Holds the written pages for mission authors against the source: a name that scripts are offered
 * must occur in one of the two pages. The words of both pages go into one set. The test then
 * searches the .cpp files of certain folders as plain text, cuts out the quoted names behind known
 * calls and looks each of them up in that set.
 */
#include <gtest/gtest.h>

#include <cctype>
#include <filesystem>
#include <fstream>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <utility>

// Whoever writes missions reads docs/missions.md and docs/pilots.md, and no source code.

namespace {

// A file that can't be opened gives an empty text and no error, so a missing page shows as names
// that aren't found.
std::string ReadPage(const std::filesystem::path& file) {
    std::ostringstream text;
    text << std::ifstream(file).rdbuf();
    return text.str();
}

// An underscore belongs to a word but a dot doesn't: "ship.max_speed" gives "ship" and
// "max_speed".
std::set<std::string> WordsIn(std::string_view text) {
    std::set<std::string> words;
    std::string word;
    for (const char letter : text) {
        if (std::isalnum(static_cast<unsigned char>(letter)) || letter == '_')
            word += letter;
        else if (!word.empty())
            words.insert(std::exchange(word, {}));
    }
    return words;
}

// The names in quotes that follow one of these.
template <class Found>
void ForEachName(const std::string& code, std::initializer_list<std::string_view> before, Found found) {
    for (const std::string_view lead : before)
        for (std::size_t at = code.find(lead); at != code.npos; at = code.find(lead, at + 1)) {
            // Each lead ends with the opening quote, so the name starts right behind it:
            // Post("docked") gives docked.
            const std::size_t begin = at + lead.size(), end = code.find('"', begin);
            found(code.substr(begin, end - begin));
        }
}

} // namespace

TEST(Pages, NameEverythingThatScriptsAreOffered) {
    const std::string folder = SOURCE_FOLDER;
    const std::set<std::string> words =
        WordsIn(ReadPage(folder + "/docs/missions.md") + ReadPage(folder + "/docs/pilots.md"));
    int names = 0;
    const auto isNamed = [&](const std::string& name) {
        ++names;
        EXPECT_TRUE(name.empty() || words.contains(name)) << name;
    };
    for (const char* subject : {"ai", "app", "interiors", "mission", "objects", "player", "scriptapi",
                                "ships", "stations", "universe", "weaponry"})
        for (const auto& entry : std::filesystem::recursive_directory_iterator(folder + "/" + subject)) {
            if (entry.path().extension() != ".cpp")
                continue;
            const std::string code = ReadPage(entry.path());
            ForEachName(code, {"Event(\"", "Post(\"", "TellScripts(\"", "Member(\"type\").Set(\""}, isNamed);
            // The string_view makes this compare the text; two char pointers would be compared by
            // address.
            if (subject == std::string_view("scriptapi"))
                ForEachName(code, {"{.name = \"", "AddFunction(\"", ">(\""}, isNamed);
        }
    // Without this the test would pass if the leads no longer matched anything. Repeated names
    // count each time.
    EXPECT_GT(names, 400);
}
