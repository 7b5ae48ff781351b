#include "platform/threads.h"

// Only the holder writes its own id, so a thread that reads it finds itself there only when it holds the
// lock.

void RecursiveMutex::lock() {
    mutex.lock();
    holder = std::this_thread::get_id();
    depth++;
}

bool RecursiveMutex::try_lock() {
    if (!mutex.try_lock())
        return false;
    holder = std::this_thread::get_id();
    depth++;
    return true;
}

void RecursiveMutex::unlock() {
    if (--depth == 0)
        holder = std::thread::id();
    mutex.unlock();
}

int RecursiveMutex::Depth() const { return holder == std::this_thread::get_id() ? depth : 0; }

int RecursiveMutex::UnlockAll() {
    int held = Depth();
    for (int i = 0; i < held; i++)
        unlock();
    return held;
}

void RecursiveMutex::LockAgain(int held) {
    for (int i = 0; i < held; i++)
        lock();
}
