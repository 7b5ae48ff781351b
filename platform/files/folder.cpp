/*
 * Lists, describes, creates and removes files and folders. Paths go through ResolvePath before the
 * system sees them, and FindFiles and FileFacts share Facts, which turns the answer of stat into a
 * FoundFile. FindFiles takes only the last part of its pattern as wildcards; the folder before it
 * is a plain path.
 */
#include "platform/files.h"

#include "platform/files/names.h"

#include <algorithm>
#include <cerrno>
#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// For "*.wav" and "a.b.wav" the star first takes nothing, then "a"; the dot fits but "b" is not
// "w", so the star grows to "a.b" and the rest fits.
bool Matches(std::string_view pattern, std::string_view name) {
    // On a mismatch the last "*" takes one letter more.
    std::size_t p = 0, n = 0;
    std::size_t star = std::string_view::npos, starName = 0;
    while (n < name.size()) {
        if (p < pattern.size() && pattern[p] == '*') {
            star = p++;
            starName = n;
        } else if (p < pattern.size() &&
                   (pattern[p] == '?' || UpperLetter(pattern[p]) == UpperLetter(name[n]))) {
            p++;
            n++;
        } else if (star != std::string_view::npos) {
            p = star + 1;
            n = ++starName;
        } else {
            return false;
        }
    }
    // The name is used up; what is left of the pattern may only be stars.
    return pattern.find_first_not_of('*', p) == std::string_view::npos;
}

// The folder must be empty or end in a separator, and the name must not be empty, since its first
// letter is read.
std::optional<FoundFile> Facts(const std::string& folder, const std::string& name) {
    struct stat facts;
    if (stat((folder + name).c_str(), &facts) != 0)
        return std::nullopt;
    FoundFile found;
    found.name = name;
    found.size = facts.st_size;
    found.lastWrite = facts.st_mtim.tv_sec * 1000000000LL + facts.st_mtim.tv_nsec;
    if (S_ISDIR(facts.st_mode))
        found.attributes |= FILE_ATTRIBUTE_DIRECTORY;
    // Read-only means that neither owner, group nor others may write.
    if ((facts.st_mode & 0222) == 0)
        found.attributes |= FILE_ATTRIBUTE_READONLY;
    if (name.front() == '.')
        found.attributes |= FILE_ATTRIBUTE_HIDDEN;
    if (found.attributes == 0)
        found.attributes = FILE_ATTRIBUTE_NORMAL;
    return found;
}

// Splits a path into its folder, with the separator, and its last part.
std::pair<std::string, std::string> SplitPath(std::string_view path) {
    std::size_t cut = path.find_last_of("/\\");
    std::size_t start = cut == std::string_view::npos ? 0 : cut + 1;
    return {std::string(path.substr(0, start)), std::string(path.substr(start))};
}

} // namespace

std::vector<FoundFile> FindFiles(std::string_view pattern) {
    auto [given, last] = SplitPath(pattern);
    std::string folder = given.empty() ? "./" : ResolvePath(given) + "/";
    bool everything = last == "*.*"; // names without a dot, too

    std::vector<FoundFile> found;
    DIR* listing = opendir(folder.c_str());
    if (!listing)
        return found;
    while (const dirent* entry = readdir(listing)) {
        std::string name = entry->d_name;
        if (name == "." || name == ".." || !(everything || Matches(last, name)))
            continue;
        // An entry that stat can't reach, such as a link to nothing, is left out.
        if (std::optional<FoundFile> facts = Facts(folder, name))
            found.push_back(std::move(*facts));
    }
    closedir(listing);
    std::sort(found.begin(), found.end(), [](const FoundFile& a, const FoundFile& b) {
        int order = CompareNames(a.name, b.name);
        // Names that differ only in case are ordered by their bytes, so the result does not depend
        // on the order of readdir.
        return order != 0 ? order < 0 : a.name < b.name;
    });
    return found;
}

std::optional<FoundFile> FileFacts(std::string_view path) {
    auto [folder, name] = SplitPath(ResolvePath(path));
    // A path that ends in a separator, such as the root, has no last part to describe.
    if (name.empty())
        return std::nullopt;
    return Facts(folder, name);
}

FolderResult CreateFolder(std::string_view path) {
    std::string resolved = ResolvePath(path);
    if (mkdir(resolved.c_str(), 0777) == 0)
        return FolderResult::Created;
    // EEXIST also comes when a file has the name, hence the second test. It must stay second, as
    // FolderExists may change errno.
    return errno == EEXIST && FolderExists(resolved) ? FolderResult::Existed : FolderResult::Failed;
}

bool DeleteFile(std::string_view path) { return unlink(ResolvePath(path).c_str()) == 0; }

bool RemoveFolder(std::string_view path) { return rmdir(ResolvePath(path).c_str()) == 0; }
