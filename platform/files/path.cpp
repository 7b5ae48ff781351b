/*
 * Finds files and folders on a disk that may tell upper from lower case, by names spelt in another
 * case or with backslashes. ResolvePath is the core: it tidies the text, tries it as it stands,
 * and only then searches folder by folder for a name that CompareNames finds equal. FullPath,
 * FileExists and FolderExists resolve first and then ask the system. StaysInFolder judges the text
 * alone.
 */
#include "platform/files.h"

#include "platform/files/names.h"

#include <algorithm>
#include <climits>
#include <cstdlib>
#include <dirent.h>
#include <sys/stat.h>
#include <unistd.h>

namespace {

// Separators as "/", runs of them as one, no "." parts and no separator at the end.
std::string Normalised(std::string_view path) {
    std::string result;
    bool absolute = !path.empty() && IsSeparator(path.front());
    std::size_t at = 0;
    while (at < path.size()) {
        std::size_t end = at;
        while (end < path.size() && !IsSeparator(path[end]))
            end++;
        std::string_view part = path.substr(at, end - at);
        if (!part.empty() && part != ".") {
            if (!result.empty())
                result += '/';
            result += part;
        }
        at = end + 1;
    }
    if (absolute)
        return "/" + result;
    // Only "." parts, as in "./", leave nothing of a path that had text; "." then stands for the
    // folder, while an empty path stays empty.
    return result.empty() && !path.empty() ? "." : result;
}

bool Exists(const std::string& path) {
    struct stat facts;
    return stat(path.c_str(), &facts) == 0;
}

// The name in a folder that differs in letter case only. Of several the first in byte order, so that every
// machine picks the same.
std::string NameInFolder(const std::string& folder, std::string_view wanted) {
    std::string found;
    if (DIR* listing = opendir(folder.empty() ? "." : folder.c_str())) {
        while (const dirent* entry = readdir(listing)) {
            if (CompareNames(entry->d_name, wanted) == 0 && (found.empty() || entry->d_name < found))
                found = entry->d_name;
        }
        closedir(listing);
    }
    return found;
}

} // namespace

// Folds a to z only; other bytes compare by their unsigned value. If one name begins the other,
// the shorter comes first: "map" is below "MAP1".
int CompareNames(std::string_view a, std::string_view b) {
    std::size_t common = std::min(a.size(), b.size());
    for (std::size_t i = 0; i < common; i++) {
        int difference = UpperLetter(a[i]) - UpperLetter(b[i]);
        if (difference != 0)
            return difference;
    }
    return a.size() < b.size() ? -1 : a.size() > b.size();
}

std::string ResolvePath(std::string_view path) {
    std::string wanted = Normalised(path.substr(0, path.find('\0')));
    if (Exists(wanted))
        return wanted;

    std::string resolved; // ends with a separator, unless empty
    std::size_t at = 0;
    if (!wanted.empty() && wanted.front() == '/') {
        resolved = "/";
        at = 1;
    }
    // A part keeps its spelling if that exists, so an exact name wins over one in another case.
    // Where nothing fits, the rest is added as asked for, so a file yet to be made lands in the
    // folder found: with "data/maps" on the disk, "Data/Maps/New.txt" becomes "data/maps/New.txt".
    while (at < wanted.size()) {
        std::size_t end = std::min(wanted.find('/', at), wanted.size());
        std::string part = wanted.substr(at, end - at);
        if (!Exists(resolved + part)) {
            std::string other = NameInFolder(resolved, part);
            if (other.empty())
                return resolved + wanted.substr(at);
            part = other;
        }
        resolved += part;
        at = end + 1;
        if (at < wanted.size())
            resolved += '/';
    }
    return resolved;
}

std::string FullPath(std::string_view path) {
    std::string resolved = ResolvePath(path);
    // realpath fails for a path that doesn't exist yet; a relative one then gets the working
    // folder put before it. The buffer comes from malloc, hence the free.
    if (char* whole = realpath(resolved.c_str(), nullptr)) {
        std::string result = whole;
        std::free(whole);
        return result;
    }
    if (!resolved.empty() && resolved.front() == '/')
        return resolved;
    char folder[PATH_MAX];
    return getcwd(folder, sizeof folder) ? std::string(folder) + "/" + resolved : resolved;
}

bool FileExists(std::string_view path) {
    struct stat facts;
    return stat(ResolvePath(path).c_str(), &facts) == 0 && !S_ISDIR(facts.st_mode);
}

bool FolderExists(std::string_view path) {
    struct stat facts;
    return stat(ResolvePath(path).c_str(), &facts) == 0 && S_ISDIR(facts.st_mode);
}

bool StaysInFolder(std::string_view name) {
    if (name.empty() || IsSeparator(name.front()))
        return false;
    for (char letter : name) {
        // Without the cast, bytes from 128 up would be negative where char is signed, and UTF-8
        // names would be refused.
        if (static_cast<unsigned char>(letter) < ' ' || letter == ':')
            return false;
    }
    // Whole parts are compared: "a/../b" is refused, "a..b" passes.
    for (std::size_t at = 0; at <= name.size();) {
        std::size_t end = at;
        while (end < name.size() && !IsSeparator(name[end]))
            end++;
        if (name.substr(at, end - at) == "..")
            return false;
        at = end + 1;
    }
    return true;
}
