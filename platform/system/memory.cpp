#include "platform/system.h"

#include <malloc.h>
#include <sys/mman.h>
#include <unistd.h>

#include <array>
#include <cstdlib>

static constexpr int mebibyte = 1 << 20, page = 4096;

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

void KeepMemoryReady() {
    std::array<void*, 4> blocks;
    for (void*& block : blocks) {
        constexpr int size = 16 * mebibyte;
        block = std::malloc(size);
        for (int i = 0; block && i < size; i += page)
            static_cast<volatile char*>(block)[i] = 0;
    }
    for (void* block : blocks)
        std::free(block);
}
