#pragma once

#include <cstdint>
#include <string_view>

namespace graphics {

// The same on all machines, for names that are kept in files.
inline std::uint64_t HashText(std::string_view text) {
    std::uint64_t hash = 14695981039346656037u;
    for (const char letter : text)
        hash = (hash ^ static_cast<unsigned char>(letter)) * 1099511628211u;
    return hash;
}

} // namespace graphics
