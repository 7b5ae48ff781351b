#include "platform/files/replace.h"

#include "platform/files.h"

#include <atomic>
#include <cerrno>
#include <csignal>
#include <cstdio>
#include <fcntl.h>
#include <filesystem>
#include <sys/stat.h>
#include <unistd.h>

namespace {

bool WriteAll(int handle, std::string_view data) {
    while (!data.empty()) {
        ssize_t written = write(handle, data.data(), data.size());
        if (written < 0 && errno == EINTR)
            continue;
        if (written <= 0)
            return false;
        data.remove_prefix(static_cast<std::size_t>(written));
    }
    return true;
}

std::string GetFolderOf(const std::string& path) { return path.substr(0, path.rfind('/') + 1) + "."; }

// The ending of a file that is being written: the program's process, and a number.
std::string GetEnding(int process, unsigned number) {
    return ".new" + std::to_string(process) + "_" + std::to_string(number);
}

// One that a program left behind which was killed while it wrote.
bool IsAbandoned(std::string_view name) {
    int process = 0;
    unsigned number = 0;
    const std::size_t ending = name.rfind(".new");
    return ending != name.npos &&
           std::sscanf(std::string(name.substr(ending)).c_str(), ".new%d_%u", &process, &number) == 2 &&
           name.substr(ending) == GetEnding(process, number) && process > 0 && kill(process, 0) != 0 &&
           errno == ESRCH;
}

void RemoveAbandoned(const std::string& folder) {
    std::error_code error;
    for (std::filesystem::directory_iterator entry(folder, error), end; entry != end; entry.increment(error))
        if (IsAbandoned(entry->path().filename().native()))
            unlink(entry->path().c_str());
}

// A new name lasts when its folder has reached the disk, too.
void SyncFolderOf(const std::string& path) {
    int folder = open(GetFolderOf(path).c_str(), O_RDONLY | O_CLOEXEC);
    if (folder < 0)
        return;
    fsync(folder);
    close(folder);
}

} // namespace

bool ReplaceFile(const std::string& resolvedPath, std::string_view data, bool lasting) {
    struct stat old;
    bool exists = stat(resolvedPath.c_str(), &old) == 0;
    if (exists && (S_ISDIR(old.st_mode) || access(resolvedPath.c_str(), W_OK) != 0))
        return false;
    std::string target = exists ? FullPath(resolvedPath) : resolvedPath; // a link stays a link

    static std::atomic<unsigned> number;
    std::string beside = target + GetEnding(getpid(), number++);
    unlink(beside.c_str()); // of a program with the same number that was killed while it wrote
    int handle =
        open(beside.c_str(), O_WRONLY | O_CREAT | O_EXCL | O_CLOEXEC, exists ? old.st_mode & 0777 : 0666);
    if (handle < 0)
        return false;
    bool written = WriteAll(handle, data) && (!lasting || fsync(handle) == 0);
    written = close(handle) == 0 && written;
    if (written && std::rename(beside.c_str(), target.c_str()) == 0) {
        if (lasting) {
            RemoveAbandoned(GetFolderOf(target));
            SyncFolderOf(target);
        }
        return true;
    }
    unlink(beside.c_str());
    return false;
}

bool WriteWholeFile(std::string_view path, std::string_view data) {
    return ReplaceFile(ResolvePath(path), data, true);
}
