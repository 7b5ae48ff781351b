#include "platform/system.h"

#include <malloc.h>

#include <array>
#include <cstdlib>

void KeepMemoryReady() {
    constexpr int mebibyte = 1 << 20, page = 4096;
    mallopt(M_MMAP_THRESHOLD, 32 * mebibyte); // the most there is
    mallopt(M_TRIM_THRESHOLD, 128 * mebibyte);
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
