#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cstddef>
#include <cstdint>
#include <fstream>
#include <iterator>
#include <string>
#include <vector>

// Damages a valid file in the ways that files get damaged, and hands each copy to a reader. The reader may
// refuse a copy or make something of it; it must come back, and under the sanitizers it must come back clean.
//
//     MangleFile("cube.n5t", [](const std::string& path) { Scene scene; scene.Load(path.c_str()); });
//
// The copy lies beside the original as "mangled.n5t", where a crash leaves it to be looked at.

using MangledBytes = std::vector<std::uint8_t>;

// Hands out about `limit` damaged copies (each kind of damage takes its share of them, spread evenly over
// the file), always the same ones for the same bytes.
template <class Reader>
void MangleBytes(const MangledBytes& valid, Reader&& read, std::size_t limit = 3000) {
    const std::size_t size = valid.size();
    const std::size_t kinds = 10;
    const std::size_t step = std::max<std::size_t>(1, size * kinds / std::max(limit, kinds));

    read(MangledBytes());
    for (std::size_t at = 1; at < size; at += step)
        read(MangledBytes(valid.begin(), valid.begin() + static_cast<std::ptrdiff_t>(at)));

    // Counts, sizes and offsets turn into nonsense.
    MangledBytes copy = valid;
    const auto overwrite = [&](std::size_t at, const auto& bytes) {
        const std::size_t count = std::min(bytes.size(), size - at);
        std::copy_n(bytes.begin(), count, copy.begin() + static_cast<std::ptrdiff_t>(at));
        read(copy);
        std::copy_n(valid.begin() + static_cast<std::ptrdiff_t>(at), count,
                    copy.begin() + static_cast<std::ptrdiff_t>(at));
    };
    using Four = std::array<std::uint8_t, 4>;
    for (std::size_t at = 0; at < size; at += step) {
        const std::uint8_t old = valid[at];
        for (const int value : {0, 255, old ^ 0x80, old + 1, old - 1})
            overwrite(at, std::array{static_cast<std::uint8_t>(value)});
        overwrite(at, Four{0xFF, 0xFF, 0xFF, 0xFF});
        overwrite(at, Four{0xFF, 0xFF, 0xFF, 0x7F});
        overwrite(at, Four{0, 0, 0, 0x80});
    }

    // A piece is missing, so everything after it lies in the wrong place.
    for (std::size_t at = 0; at < size; at += step) {
        MangledBytes shorter = valid;
        const auto first = shorter.begin() + static_cast<std::ptrdiff_t>(at);
        shorter.erase(first,
                      first + static_cast<std::ptrdiff_t>(std::min<std::size_t>(1 + at % 7, size - at)));
        read(shorter);
    }
}

// The same for readers that open a path.
template <class Reader>
void MangleFile(const std::string& path, Reader&& read, std::size_t limit = 3000) {
    std::ifstream file(path, std::ios::binary);
    const MangledBytes valid{std::istreambuf_iterator<char>(file), std::istreambuf_iterator<char>()};
    ASSERT_FALSE(valid.empty()) << "no valid " << path << " to damage";
    const std::size_t slash = path.find_last_of('/'), dot = path.find_last_of('.');
    const std::string folder = slash == std::string::npos ? "" : path.substr(0, slash + 1);
    const std::string copy = folder + "mangled" + (dot == std::string::npos ? "" : path.substr(dot));
    MangleBytes(
        valid,
        [&](const MangledBytes& bytes) {
            std::ofstream(copy, std::ios::binary | std::ios::trunc)
                .write(reinterpret_cast<const char*>(bytes.data()),
                       static_cast<std::streamsize>(bytes.size()));
            read(copy);
        },
        limit);
}
