/*
 * Moves whole blocks of bytes over a stream socket, repeating partial transfers until the size is
 * reached. Both sides must send and receive the same fields in the same order, since nothing in
 * the stream marks them.
 */
#pragma once

#include <cerrno>
#include <cstdint>
#include <cstring>
#include <string>
#include <sys/socket.h>

// How the game and its shader compiler talk over a socket: texts with their length before them.

namespace compiler_messages {

inline bool Send(int socket, const void* data, std::size_t size) {
    for (const char* at = static_cast<const char*>(data); size > 0;) {
        const ssize_t sent = send(socket, at, size, MSG_NOSIGNAL); // no signal when the other side has gone
        if (sent < 0 && errno == EINTR)
            continue;
        if (sent <= 0)
            return false;
        // If 4 of 10 bytes went, the next turn sends the other 6.
        at += sent;
        size -= static_cast<std::size_t>(sent);
    }
    return true;
}

inline bool Receive(int socket, void* data, std::size_t size) {
    for (char* at = static_cast<char*>(data); size > 0;) {
        const ssize_t got = recv(socket, at, size, 0);
        if (got < 0 && errno == EINTR)
            continue;
        // 0 means that the other side has closed, even in the middle of a block.
        if (got <= 0)
            return false;
        at += got;
        size -= static_cast<std::size_t>(got);
    }
    return true;
}

inline bool SendText(int socket, std::string_view text) {
    const std::uint32_t size = static_cast<std::uint32_t>(text.size());
    return Send(socket, &size, sizeof size) && Send(socket, text.data(), size);
}

inline bool ReceiveText(int socket, std::string& text) {
    constexpr std::uint32_t longest = 64 << 20;
    std::uint32_t size = 0;
    // The limit is 67108864 bytes. After a refusal the text is still unread in the stream, so the
    // caller has to stop using the socket.
    if (!Receive(socket, &size, sizeof size) || size > longest)
        return false;
    text.resize(size);
    return Receive(socket, text.data(), size);
}

} // namespace compiler_messages
