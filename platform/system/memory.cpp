#include "platform/system.h"

#include <malloc.h>

#include <cstdlib>
#include <memory>
#include <vector>

static constexpr int mebibyte = 1 << 20;

// In pages of the usual size: who watches which memory is in use, as virtual machines do, takes the pages
// away for a moment twice a second. Large ones come back slowly, and a picture waited 10 to 20 ms for all of
// them.
void KeepMemory() {
    constexpr int ahead = 1024 * mebibyte;    // of addresses, which cost nothing
    mallopt(M_MMAP_THRESHOLD, 32 * mebibyte); // the most there is
    mallopt(M_TRIM_THRESHOLD, ahead + 128 * mebibyte);
    mallopt(M_TOP_PAD, ahead);
}

void KeepMemoryReady(int mebibytes) {
    constexpr std::size_t size = 16 * mebibyte, page = 4096;
    std::vector<char*> blocks(static_cast<std::size_t>(mebibytes) * mebibyte / size);
    for (char*& block : blocks)
        block = static_cast<char*>(std::malloc(size));
    static std::unique_ptr<Thread> worker;
    worker = std::make_unique<Thread>([blocks = std::move(blocks)] {
        for (char* const block : blocks) {
            for (volatile char* at = block; block && at < block + size; at += page)
                *at = 0;
            std::free(block);
        }
    });
}
