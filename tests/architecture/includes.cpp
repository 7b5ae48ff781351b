/*
 * Reads the sources as text and checks two rules about their includes. Table takes from the
 * documentation which folder may use which, and the first test holds the include lines against it.
 * Sources gathers, through nested includes, which of the precompiled standard headers a file
 * names, and the second test looks for std names whose header is not among them. Both take their
 * files from the table, so a top folder without a row goes unchecked, except that the second test
 * adds the tests.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <regex>
#include <set>
#include <sstream>
#include <string>
#include <string_view>
#include <vector>

// Who may include whom stands in the first table of docs/architecture.md.

namespace {

namespace fs = std::filesystem;

using Folders = std::set<std::string>;

// Both platform and platform/ become platform, the form to which FolderOf cuts its paths.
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
            // Lines before the first row, such as the table's heading, are passed over; after it,
            // the first line of another form ends the reading, so later tables don't count.
            if (!line.starts_with("| `")) {
                if (begun)
                    return;
                continue;
            }
            begun = true;
            std::istringstream cells(line);
            // A row begins with a bar, so its first cell is empty. If the last cell is missing,
            // use stays empty and the folder has no rights beyond itself.
            std::string empty, name, what, use;
            for (std::string* cell : {&empty, &name, &what, &use})
                std::getline(cells, *cell, '|');
            for (const std::string& folder : FoldersIn(name))
                uses[folder] = FoldersIn(use);
        }
    }

    // The folder of the table that a file lies in; empty for others.
    std::string FolderOf(const std::string& file) const {
        // Cuts the path from its end, so the deepest folder wins: objects/physics/a.h tries
        // objects/physics before objects.
        for (std::string folder = file; folder.find('/') != folder.npos;) {
            folder.resize(folder.rfind('/'));
            if (uses.contains(folder))
                return folder;
        }
        return "";
    }

    // Only a row's own rights count, not what the folders stand on that it names.
    bool MayUse(const std::string& from, const std::string& to) const {
        // Unless both are the same, from must be in the table, as at throws otherwise. The slash
        // keeps a right to objects from covering objects2, while objects/physics is covered.
        return from == to || std::ranges::any_of(uses.at(from), [&](const std::string& allowed) {
                   return to == allowed || to.starts_with(allowed + "/");
               });
    }

    std::vector<fs::path> GetFiles() const {
        std::vector<fs::path> files;
        // If a folder and one inside it both have rows, the inner files are listed twice, which
        // only repeats their check.
        for (const auto& [folder, unused] : uses)
            for (const auto& entry : fs::recursive_directory_iterator(fs::path(SOURCE_FOLDER) / folder))
                files.push_back(entry.path());
        return files;
    }

    bool IsEmpty() const { return uses.empty(); }

private:
    std::map<std::string, Folders> uses;
};

// Headers of C++ itself have no ending.
bool MayUseOfSystem(const std::string& from, const std::string& header) {
    return header.find_first_of("./") == header.npos || from == "platform" || header == "vorbis/vorbisfile.h";
}

} // namespace

TEST(Includes, FollowTheTableOfFolders) {
    const Table table;
    // Without this an unreadable or reshaped page would give no files and a test that passes.
    ASSERT_FALSE(table.IsEmpty());
    const std::regex include("#include ([<\"])([^>\"]+)");
    for (const fs::path& path : table.GetFiles()) {
        const std::string file = fs::relative(path, SOURCE_FOLDER).generic_string();
        const std::string from = table.FolderOf(file);
        std::ifstream text(path);
        std::smatch match;
        for (std::string line; std::getline(text, line);) {
            if (!std::regex_search(line, match, include))
                continue;
            const std::string header = match[2], to = table.FolderOf(header);
            // A header in angle brackets that lies in a folder of the table is still judged by the
            // table. A quoted one outside the table has an empty folder and fails, so project
            // headers have to be named from the top.
            const bool isOfSystem = match[1] == "<" && to.empty();
            EXPECT_TRUE(isOfSystem ? MayUseOfSystem(from, header) : table.MayUse(from, to))
                << file << " includes " << header;
        }
    }
}

namespace {

// The build lays these headers before every file, so no compiler misses them.
const std::map<std::string, std::set<std::string>> PrecompiledHeaders = {
    {"algorithm",
     {"any_of", "all_of", "clamp", "copy", "count_if", "fill", "find_if", "lower_bound", "max", "min",
      "minmax", "none_of", "ranges", "remove_if", "reverse", "sort", "stable_sort", "upper_bound"}},
    {"array", {"array", "to_array"}},
    {"atomic", {"atomic", "atomic_flag"}},
    {"cmath",
     {"acos", "asin", "atan2", "ceil", "cos", "exp", "floor", "fmod", "hypot", "isfinite", "isnan", "log",
      "lround", "pow", "round", "sin", "sqrt", "tan"}},
    {"cstdint",
     {"int8_t", "int16_t", "int32_t", "int64_t", "uint8_t", "uint16_t", "uint32_t", "uint64_t", "uintptr_t"}},
    {"filesystem", {"filesystem"}},
    {"functional", {"function", "hash"}},
    {"map", {"map", "multimap"}},
    {"memory", {"make_shared", "make_unique", "shared_ptr", "unique_ptr", "weak_ptr"}},
    {"mutex",
     {"call_once", "lock_guard", "mutex", "once_flag", "recursive_mutex", "scoped_lock", "unique_lock"}},
    {"optional", {"nullopt", "optional"}},
    {"span", {"span"}},
    {"string", {"string", "to_string"}},
    {"thread", {"this_thread", "thread"}},
    {"unordered_map", {"unordered_map"}},
    {"vector", {"vector"}},
};

class Sources {
public:
    // Those of them that the file gets through whatever it includes.
    const std::set<std::string>& GetHeaders(const fs::path& file) {
        // The entry is made before the file is read, so headers that include each other end the
        // recursion. Nodes of a map stay where they are, which keeps found valid while deeper
        // calls add entries.
        const auto [known, isNew] = headers.try_emplace(file.lexically_normal().string());
        if (!isNew)
            return known->second;
        std::set<std::string>& found = known->second;
        std::ifstream text(file);
        for (std::string line; std::getline(text, line);) {
            constexpr std::string_view include = "#include ";
            if (!line.starts_with(include))
                continue;
            // For the header map the opening bracket is at 9 and the closing one at 13: 13 - 9 - 1
            // = 3 letters, from 10 on.
            const std::string name =
                line.substr(include.size() + 1, line.find_last_of(">\"") - include.size() - 1);
            if (line[include.size()] == '<') {
                if (PrecompiledHeaders.contains(name))
                    found.insert(name);
                continue;
            }
            const fs::path fromTop = fs::path(SOURCE_FOLDER) / name;
            // merge takes nodes out of its argument; the copy keeps the remembered set of the
            // included file whole.
            found.merge(std::set(GetHeaders(fs::exists(fromTop) ? fromTop : file.parent_path() / name)));
        }
        return found;
    }

private:
    std::map<std::string, std::set<std::string>> headers;
};

} // namespace

TEST(Includes, NameWhatIsUsed) {
    // Turns the table round, from name to header. A name can have one owner here, so it should
    // stand under one header only; names under none go unchecked.
    std::map<std::string, std::string> owners;
    for (const auto& [header, names] : PrecompiledHeaders)
        for (const std::string& name : names)
            owners[name] = header;
    Sources sources;
    std::vector<fs::path> files = Table().GetFiles();
    for (const auto& entry : fs::recursive_directory_iterator(SOURCE_FOLDER "/tests"))
        files.push_back(entry.path());
    for (const fs::path& file : files) {
        if (file.extension() != ".cpp" && file.extension() != ".h")
            continue;
        const std::set<std::string>& headers = sources.GetHeaders(file);
        std::ifstream text(file);
        for (std::string line; std::getline(text, line);) {
            // Without a comment find gives npos, and min then keeps the whole line.
            line.resize(std::min(line.size(), line.find("//")));
            constexpr std::string_view prefix = "std::";
            for (std::size_t at = 0; (at = line.find(prefix, at)) != line.npos;) {
                at += prefix.size();
                const std::size_t end = line.find_first_not_of("abcdefghijklmnopqrstuvwxyz0123456789_", at);
                // When the name reaches the line's end, end is npos and substr stops there by
                // itself. Underscores belong to the name, so string_view isn't taken for string.
                const auto owner = owners.find(line.substr(at, end - at));
                EXPECT_TRUE(owner == owners.end() || headers.contains(owner->second))
                    << file.string() << " doesn't include <" << owner->second << ">";
            }
        }
    }
}
