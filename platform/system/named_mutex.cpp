/*
 * Claims a name for one holder at a time by binding a socket to it. The user's id and a hash of
 * the current folder are part of the name, so the same name under another user or in another
 * folder is a different one.
 */
#include "platform/threads.h"

#include "platform/files.h"

#include <algorithm>
#include <cerrno>
#include <cstddef>
#include <cstring>
#include <sys/socket.h>
#include <sys/un.h>
#include <unistd.h>

// A socket name that is in no folder: the system gives it back when the process ends, however it ends.
NamedMutex::NamedMutex(const std::string& name)
    : handle(socket(AF_UNIX, SOCK_DGRAM | SOCK_CLOEXEC, 0)) {
    if (handle < 0)
        return;
    std::size_t folder = std::hash<std::string>()(FullPath("."));
    std::string whole = std::to_string(getuid()) + "/" + std::to_string(folder) + "/" + name;
    sockaddr_un address{};
    address.sun_family = AF_UNIX;
    std::size_t length = std::min(whole.size(), sizeof address.sun_path - 1);
    // The zero byte in front makes the name abstract. What goes beyond 107 bytes is cut.
    std::memcpy(address.sun_path + 1, whole.data(), length);
    socklen_t size = static_cast<socklen_t>(offsetof(sockaddr_un, sun_path) + 1 + length);
    if (bind(handle, reinterpret_cast<const sockaddr*>(&address), size) != 0) {
        // Only a name already taken counts as existing, not other failures.
        exists = errno == EADDRINUSE;
        close(handle);
        handle = -1;
    }
}

NamedMutex::~NamedMutex() {
    if (handle >= 0)
        close(handle);
}
