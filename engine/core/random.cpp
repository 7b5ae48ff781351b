/*
 * Each thread draws from a generator of its own, without a lock.
 */
#include "engine/core/random.h"

#include <atomic>

namespace {

Random& ThreadGenerator() {
    static std::atomic<std::uint32_t> threads{0};
    // The first thread to come here gets seed 1, the second 7920.
    thread_local Random generator(1 + threads.fetch_add(1) * 7919u);
    return generator;
}

} // namespace

int RandomNumber() { return ThreadGenerator().Next(); }

void SeedRandom(std::uint32_t seed) { ThreadGenerator() = Random(seed); }
