#include "platform/system.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <array>
#include <cstdint>
#include <cstdlib>
#include <memory>
#include <utility>
#include <vector>

static constexpr int mebibyte = 1 << 20;

void UseLargePages() {
    constexpr int ahead = 1024 * mebibyte;    // of addresses, which cost nothing
    mallopt(M_MMAP_THRESHOLD, 32 * mebibyte); // the most there is
    mallopt(M_TRIM_THRESHOLD, ahead + 128 * mebibyte);
    mallopt(M_TOP_PAD, ahead);
    auto* const begin = static_cast<char*>(sbrk(0));
    void* volatile block = std::malloc(16 * mebibyte); // the heap grows, unless a compiler leaves this out
    std::free(block);
    const auto length = static_cast<char*>(sbrk(0)) - begin;
    madvise(begin, static_cast<std::size_t>(length), MADV_HUGEPAGE);
}

// The system may take 20 ms to find a single large page, so it does that beside the game. What lies in the
// memory stays as it is: whoever has been given some of it meanwhile notices nothing.
void KeepMemoryReady() {
    constexpr std::uintptr_t size = 16 * mebibyte, page = 2 * mebibyte;
    std::array<void*, 16> blocks;
    std::vector<std::uintptr_t> pages;
    for (void*& block : blocks) {
        block = std::malloc(size);
        const auto begin = reinterpret_cast<std::uintptr_t>(block) / page * page;
        for (std::uintptr_t from = 0; block && from < size; from += page)
            pages.push_back(begin + from);
    }
    for (void* block : blocks)
        std::free(block);
    static std::unique_ptr<Thread> worker;
    worker = std::make_unique<Thread>([pages = std::move(pages)] {
        for (const std::uintptr_t each : pages)
            madvise(reinterpret_cast<void*>(each), page, MADV_POPULATE_WRITE);
    });
}
