#include "platform/background.h"

#include <sys/resource.h>
#include <sys/syscall.h>
#include <unistd.h>

#include <cstdint>

void LetOtherThreadsFirst() {
    constexpr int late = 10;            // the last ones of all would starve on a busy machine
    setpriority(PRIO_PROCESS, 0, late); // of the calling thread only
}

// Who asks for short turns gets the next one. Older systems know no turns of different lengths.
void ComeBeforeBusyThreads() {
    struct { // as the system has it, in a header that can't be included beside the usual ones
        std::uint32_t size = sizeof(*this), policy = 0;
        std::uint64_t flags = 1; // threads that this one starts have turns of the usual length
        std::int32_t nice = getpriority(PRIO_PROCESS, 0);
        std::uint32_t priority = 0;
        std::uint64_t turn = 300'000, deadline = 0, period = 0; // nanoseconds
    } const wish;
    syscall(SYS_sched_setattr, 0, &wish, 0);
}
