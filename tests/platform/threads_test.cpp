/*
 * Checks locks, events, threads and waits by provoking a state in one thread and looking at it
 * from another; the named mutex is asked for from a forked process instead. Short time-outs show
 * that something does not happen, while waits without a limit would hang if the expected signal
 * failed to come.
 */
#include "platform/clock.h"
#include "platform/threads.h"

#include "tests/platform/folder.h"

#include <atomic>
#include <dlfcn.h>
#include <gtest/gtest.h>
#include <memory>
#include <pthread.h>
#include <sys/wait.h>
#include <thread>

TEST(Threads, AMutexIsGivenUpAtItsFullDepth) {
    RecursiveMutex mutex;
    mutex.lock();
    mutex.lock();
    bool takenElsewhere = false;
    // The attempt needs a thread of its own, because the owner of a recursive mutex gets in at any
    // depth. Depth counts for the calling thread, hence 0 in there.
    auto tryElsewhere = [&] {
        Thread other([&] {
            EXPECT_EQ(mutex.Depth(), 0);
            takenElsewhere = mutex.try_lock();
            if (takenElsewhere)
                mutex.unlock();
        });
        other.Ended().Wait();
        return takenElsewhere;
    };
    EXPECT_FALSE(tryElsewhere());
    // Two locks give 2, which LockAgain needs to restore the same depth; a single unlock
    // afterwards leaves one hold.
    int depth = mutex.UnlockAll();
    EXPECT_EQ(depth, 2);
    EXPECT_TRUE(tryElsewhere());
    mutex.LockAgain(depth);
    mutex.unlock();
    EXPECT_FALSE(tryElsewhere()) << "one of two is still held";
    mutex.unlock();
}

TEST(Threads, EventsResetAsMade) {
    Event automatic;
    Event manual(Event::Manual);
    EXPECT_FALSE(automatic.Wait(0));
    automatic.Set();
    // A second Set on an event that is already set is not counted: one Wait succeeds and the next
    // runs out of time.
    automatic.Set();
    manual.Set();
    EXPECT_TRUE(automatic.Wait(0));
    EXPECT_FALSE(automatic.Wait(5)) << "one waiter for each Set";
    EXPECT_TRUE(manual.Wait(0) && manual.Wait(0));
    manual.Clear();
    EXPECT_FALSE(manual.Wait(0));
}

TEST(Threads, WaitsForAnyAndForAll) {
    Event a, b, c;
    Event* events[] = {&a, &b, &c};
    b.Set();
    c.Set();
    EXPECT_FALSE(WaitForAll(events, 5)) << "takes none when one is missing";
    // Returns the index of an event and resets it, so 1, then 2, then -1 also proves that the
    // failed WaitForAll took neither b nor c.
    EXPECT_EQ(WaitForAny(events), 1);
    EXPECT_EQ(WaitForAny(events), 2);
    EXPECT_EQ(WaitForAny(events, 5), -1);

    Thread later([&] {
        for (Event* event : events) {
            SleepMilliseconds(2);
            event->Set();
        }
    });
    EXPECT_TRUE(WaitForAll(events));
    EXPECT_EQ(WaitForAny(events, 0), -1);
}

TEST(Threads, WaitsForMoreThanSixtyFour) {
    std::atomic<int> count = 0;
    std::vector<std::unique_ptr<Thread>> threads;
    std::vector<Event*> ended;
    for (int i = 0; i < 100; i++) {
        // Suspended, so that the first wait surely fails with the count at 0. The threads are held
        // by pointer because the addresses of their events must survive the growth of the vector.
        threads.push_back(std::make_unique<Thread>([&] { count++; }, Thread::Suspended));
        ended.push_back(&threads.back()->Ended());
    }
    EXPECT_FALSE(WaitForAll(ended, 5));
    EXPECT_EQ(count, 0);
    for (auto& thread : threads)
        thread->Resume();
    EXPECT_TRUE(WaitForAll(ended, 60000));
    EXPECT_EQ(count, 100);
}

TEST(Threads, StopAtTheirGate) {
    std::atomic<bool> end = false;
    std::atomic<int> steps = 0;
    Thread worker([&] {
        while (!end) {
            Thread::PassGate();
            steps++;
            SleepMilliseconds(1);
        }
    });
    while (steps < 3)
        SleepMilliseconds(1);
    worker.Suspend();
    // The worker may have passed the gate just before Suspend and still add one: with 5 steps
    // read, 6 is allowed.
    const int before = steps + 1; // the step that was under way
    SleepMilliseconds(30);
    EXPECT_LE(steps, before);
    worker.Resume();
    while (steps <= before)
        SleepMilliseconds(1);
    end = true;
}

TEST(Threads, ANamedMutexKeepsASecondProcessOut) {
    TestFolder here;
    auto secondProcessSeesIt = [] {
        pid_t child = fork();
        // _exit skips the destructors and buffers copied from the parent; the answer travels back
        // as the exit code.
        if (child == 0)
            _exit(NamedMutex("Already_Present").AlreadyExists() ? 1 : 0);
        int status = 0;
        waitpid(child, &status, 0);
        return WEXITSTATUS(status) == 1;
    };
    {
        NamedMutex first("Already_Present");
        EXPECT_FALSE(first.AlreadyExists());
        EXPECT_TRUE(secondProcessSeesIt());
        EXPECT_FALSE(NamedMutex("Another").AlreadyExists());
    }
    EXPECT_FALSE(secondProcessSeesIt());
}

// The software renderer frees the memory of one afterwards, and some thread is still on its way out.
TEST(Threads, ALibraryDestroysALockWhenItIsOpen) {
    const auto destroy =
        reinterpret_cast<int (*)(pthread_mutex_t*)>(dlsym(RTLD_DEFAULT, "pthread_mutex_destroy"));
    pthread_mutex_t lock = PTHREAD_MUTEX_INITIALIZER;
    std::atomic<bool> isOpen = false;
    pthread_mutex_lock(&lock);
    std::thread library([&] {
        EXPECT_EQ(destroy(&lock), 0);
        EXPECT_TRUE(isOpen);
    });
    // Gives the other thread time to reach destroy while the lock is held. isOpen is set before
    // the unlock, so a destroy that returned early would find it false.
    SleepMilliseconds(50);
    isOpen = true;
    pthread_mutex_unlock(&lock);
    library.join();
}
