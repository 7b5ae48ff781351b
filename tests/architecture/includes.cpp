#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <vector>

// Who may include whom stands in the first table of docs/architecture.md.

namespace {

namespace fs = std::filesystem;

using Folders = std::set<std::string>;

std::string WithoutSlash(std::string folder) {
    while (folder.ends_with('/'))
        folder.pop_back();
    return folder;
}

// What stands between backticks, word by word.
Folders FoldersIn(const std::string& cell) {
    Folders folders;
    static const std::regex quoted("`([^`]+)`");
    for (std::sregex_iterator code(cell.begin(), cell.end(), quoted), end; code != end; ++code) {
        std::istringstream words((*code)[1]);
        for (std::string folder; words >> folder;)
            folders.insert(WithoutSlash(folder));
    }
    return folders;
}

class Table {
public:
    Table() {
        std::ifstream page(SOURCE_FOLDER "/docs/architecture.md");
        bool begun = false;
        for (std::string line; std::getline(page, line);) {
            if (!line.starts_with("| `")) {
                if (begun)
                    return;
                continue;
            }
            begun = true;
            std::istringstream cells(line);
            std::string empty, name, what, use;
            for (std::string* cell : {&empty, &name, &what, &use})
                std::getline(cells, *cell, '|');
            const Folders row = FoldersIn(name);
            for (const std::string& folder : row) {
                Folders& allowed = uses[folder] = FoldersIn(use);
                if (use.find("each other") != use.npos)
                    allowed.insert(row.begin(), row.end());
                if (use.find("everything") != use.npos)
                    allowed.insert("");
            }
        }
    }

    // The folder of the table that a file lies in; empty for others.
    std::string FolderOf(const std::string& file) const {
        for (std::string folder = file; folder.find('/') != folder.npos;) {
            folder.resize(folder.rfind('/'));
            if (uses.contains(folder))
                return folder;
        }
        return "";
    }

    // Whoever may use a folder may use what that one stands on.
    bool MayUse(const std::string& from, const std::string& to) const {
        Folders seen = {from};
        for (std::vector<std::string> open = {from}; !open.empty();) {
            const std::string folder = open.back();
            open.pop_back();
            for (const std::string& next : GetUses(folder)) {
                if (next.empty() || next == to || to.starts_with(next + "/"))
                    return true;
                for (const auto& [known, unused] : uses)
                    if ((known == next || known.starts_with(next + "/")) && seen.insert(known).second)
                        open.push_back(known);
            }
        }
        return from == to;
    }

    bool IsEmpty() const { return uses.empty(); }

private:
    Folders GetUses(const std::string& folder) const {
        const auto found = uses.find(folder);
        return found == uses.end() ? Folders() : found->second;
    }

    std::map<std::string, Folders> uses;
};

} // namespace

TEST(Includes, FollowTheTableOfFolders) {
    const Table table;
    ASSERT_FALSE(table.IsEmpty());
    const std::regex include("#include \"([^\"]+)\"");
    for (const char* top :
         {"platform", "engine", "world", "effects", "objects", "universe", "planets", "stations", "ships",
          "weaponry", "ai", "mission", "scriptapi", "player", "hudmenus", "interiors", "mainmenu"}) {
        if (!fs::exists(fs::path(SOURCE_FOLDER) / top))
            continue;
        for (const auto& entry : fs::recursive_directory_iterator(fs::path(SOURCE_FOLDER) / top)) {
            const std::string file = fs::relative(entry.path(), SOURCE_FOLDER).generic_string();
            const std::string from = table.FolderOf(file);
            std::ifstream text(entry.path());
            std::smatch match;
            for (std::string line; std::getline(text, line);) {
                if (!std::regex_search(line, match, include))
                    continue;
                const std::string to = table.FolderOf(match[1]);
                EXPECT_TRUE(table.MayUse(from, to)) << file << " includes " << match[1];
            }
        }
    }
}
