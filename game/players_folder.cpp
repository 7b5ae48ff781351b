/*
 * Finds the folder of the players' profiles from the settings and remembers which profile was used
 * last. A missing key, or a documents folder that can't be found, leads to the folder beside the
 * program.
 */
#include "game/players_folder.h"

#include "engine/core/ini_cache.h"
#include "platform/files.h"
#include "platform/system.h"

#include <string_view>

namespace {

constexpr char Beside[] = ".\\SavedGames\\"; // the program
constexpr std::string_view DocumentsMark = "%%MY_DOCS%%";

// Makes every folder on the way.
void CreateFolders(const std::string& path) {
    // Creates the part before each separator, parents first: "a\b\" makes "a" and then "a\b". A
    // last part without a separator behind it would not be created, so the caller adds one.
    for (std::size_t end = path.find_first_of("\\/"); end != path.npos;
         end = path.find_first_of("\\/", end + 1))
        if (end > 0)
            CreateFolder(path.substr(0, end));
}

} // namespace

// What stands before the mark doesn't count.
std::string ReadPlayersFolder(const char* key) {
    constexpr char separators[] = "\\/";
    std::string folder;
    if (!IniGetString(folder, "./tarn.ini", "Profiles", key))
        return Beside;
    // Without any separator find_last_of returns npos, and adding 1 wraps it to 0, which also
    // differs from the size.
    if (!folder.empty() && folder.find_last_of(separators) + 1 != folder.size())
        folder += '\\';
    if (const std::size_t mark = folder.find(DocumentsMark); mark != folder.npos) {
        const std::string documents = DocumentsFolder();
        if (documents.empty())
            return Beside;
        const std::string below = folder.substr(mark + DocumentsMark.size());
        // Adds a separator only if none follows the mark, so "%%MY_DOCS%%Tarn\" and
        // "%%MY_DOCS%%\Tarn\" give the same folder.
        folder = documents + (below.find_first_of(separators) == 0 ? "" : "\\") + below;
    }
    CreateFolders(folder);
    return folder;
}

std::string ReadLastProfile() {
    return ReadProfileString("./Settings.ini", "Profiles", "LastLoadProfileName", "");
}

void RememberLastProfile(const std::string& name) {
    const auto write = [](const std::string& value) {
        return WriteProfileString("./Settings.ini", "Profiles", "LastLoadProfileName", value);
    };
    if (write(name) && ReadLastProfile() != name) // it has quotes of its own, or a blank at an end
        write('"' + name + '"');
}
