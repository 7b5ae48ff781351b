#include "platform/threads.h"

#include <algorithm>
#include <chrono>
#include <condition_variable>

namespace {

// One lock over all events makes taking several at once a single step. Each waiting thread sleeps on a
// condition of its own, so that an event wakes only those that wait for it.
struct Waiter {
    std::span<Event* const> events;
    std::condition_variable wake;
};

struct Waiters {
    std::mutex lock;
    std::vector<Waiter*> list;
};

Waiters& AllWaiters() {
    static Waiters& waiters = *new Waiters; // outlives every thread that still waits at the program's end
    return waiters;
}

// Sleeps until `take` succeeds or the time is over.
template <typename Take>
bool WaitUntil(std::span<Event* const> events, std::uint32_t milliseconds, Take take) {
    Waiters& all = AllWaiters();
    std::unique_lock guard(all.lock);
    if (take())
        return true;
    if (milliseconds == 0)
        return false;

    Waiter self{events, {}};
    all.list.push_back(&self);
    bool taken = true;
    if (milliseconds == Forever)
        self.wake.wait(guard, take);
    else
        taken = self.wake.wait_for(guard, std::chrono::milliseconds(milliseconds), take);
    std::erase(all.list, &self);
    return taken;
}

} // namespace

void Event::Set() {
    Waiters& all = AllWaiters();
    std::lock_guard guard(all.lock);
    isSet = true;
    for (Waiter* waiter : all.list) {
        if (std::find(waiter->events.begin(), waiter->events.end(), this) != waiter->events.end())
            waiter->wake.notify_one();
    }
}

void Event::Clear() {
    std::lock_guard guard(AllWaiters().lock);
    isSet = false;
}

bool Event::Wait(std::uint32_t milliseconds) {
    Event* self = this;
    return WaitForAny({&self, 1}, milliseconds) == 0;
}

int WaitForAny(std::span<Event* const> events, std::uint32_t milliseconds) {
    int index = -1;
    WaitUntil(events, milliseconds, [&] {
        auto found =
            std::find_if(events.begin(), events.end(), [](const Event* event) { return event->isSet; });
        if (found == events.end())
            return false;
        (*found)->isSet = (*found)->manual;
        index = static_cast<int>(found - events.begin());
        return true;
    });
    return index;
}

bool WaitForAll(std::span<Event* const> events, std::uint32_t milliseconds) {
    return WaitUntil(events, milliseconds, [&] {
        if (!std::all_of(events.begin(), events.end(), [](const Event* event) { return event->isSet; }))
            return false;
        for (Event* event : events)
            event->isSet = event->manual;
        return true;
    });
}
