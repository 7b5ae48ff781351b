#include "platform/background.h"

#include <sys/resource.h>

void LetOtherThreadsFirst() {
    constexpr int late = 10;            // the last ones of all would starve on a busy machine
    setpriority(PRIO_PROCESS, 0, late); // of the calling thread only
}
