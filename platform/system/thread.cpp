/*
 * Runs a function on a thread of its own behind a gate, which that thread can pass again through
 * PassGate.
 */
#include "platform/threads.h"

static thread_local Gate* ownGate = nullptr;

Thread::Thread(std::function<void()> run, Start start)
    : gate(start == Running) {
    thread = std::thread([this, run = std::move(run)] {
        ownGate = &gate;
        gate.Pass();
        run();
        ended.Set();
    });
}

Thread::~Thread() {
    // A thread held at its gate would never end, and join would wait forever.
    Resume();
    thread.join();
}

void Thread::PassGate() {
    if (ownGate)
        ownGate->Pass();
}
