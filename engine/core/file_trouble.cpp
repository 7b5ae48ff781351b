/*
 * Remembers the reported paths in two sets, one for missing and one for unwritable files, so that
 * repeated failures don't open more message boxes. Paths are compared as spelled: "a.ini" and
 * "A.ini" count as two.
 */
#include "engine/core/file_trouble.h"

#include "platform/log.h"
#include "platform/system.h"

#include <mutex>
#include <set>
#include <string>

namespace {

class ReportedFiles {
public:
    bool Add(std::string_view path) { // false when it was reported before
        // Held for the lookup alone, so other threads don't wait while a message box is open.
        const std::lock_guard guard(mutex);
        return paths.emplace(path).second;
    }
    void Remove(std::string_view path) {
        const std::lock_guard guard(mutex);
        paths.erase(std::string(path));
    }

private:
    std::mutex mutex;
    std::set<std::string> paths;
};

ReportedFiles missing, unwritable;

} // namespace

void ReportMissingFile(std::string_view path) {
    if (missing.Add(path))
        MessageBox("The file " + std::string(path) + " is missing or can't be read.", "Missing file",
                   MB_OK | MB_ICONWARNING);
}

// Leaves the set untouched, so a later ReportMissingFile still shows its box.
void NoteMissingFile(std::string_view path) {
    LogOnce("The file \"" + std::string(path) + "\" is missing or can't be read");
}

void ReportUnwritableFile(std::string_view path) {
    if (unwritable.Add(path))
        MessageBox("Your settings can't be saved: " + std::string(path) +
                       " can't be written. Is the disk full, or the folder protected?",
                   "Settings", MB_OK | MB_ICONWARNING);
}

// After this, the next failure to write the same path is reported again.
void ForgetUnwritableFile(std::string_view path) { unwritable.Remove(path); }
