#pragma once

#include <atomic>
#include <cstdint>
#include <functional>
#include <initializer_list>
#include <mutex>
#include <span>
#include <string>
#include <thread>
#include <vector>

// A lock that its holder may take again. Works with std::lock_guard and std::unique_lock.
class RecursiveMutex {
public:
    void lock();
    bool try_lock();
    void unlock();

    // How often the calling thread holds it; 0 when it doesn't.
    int Depth() const;

    // Gives it up at its full depth, for a wait that another holder must end, and takes it back the same.
    int UnlockAll();
    void LockAgain(int depth);

private:
    std::recursive_mutex mutex;
    std::atomic<std::thread::id> holder{};
    int depth = 0;
};
using MutexGuard = std::lock_guard<RecursiveMutex>;

constexpr std::uint32_t Forever = 0xFFFFFFFF; // as a time-out in milliseconds

// A flag that threads wait for. One with automatic reset lets a single waiter through for each Set.
class Event {
public:
    enum Reset { Automatic, Manual };
    explicit Event(Reset reset = Automatic, bool set = false)
        : manual(reset == Manual)
        , isSet(set) {}
    Event(const Event&) = delete;
    Event& operator=(const Event&) = delete;

    void Set();
    void Clear();
    bool Wait(std::uint32_t milliseconds = Forever); // false when the time is over

private:
    friend int WaitForAny(std::span<Event* const> events, std::uint32_t milliseconds);
    friend bool WaitForAll(std::span<Event* const> events, std::uint32_t milliseconds);
    const bool manual;
    bool isSet;
};

// The index of the first event that is set, -1 when the time is over.
int WaitForAny(std::span<Event* const> events, std::uint32_t milliseconds = Forever);

// Takes all of them at once or none.
bool WaitForAll(std::span<Event* const> events, std::uint32_t milliseconds = Forever);

// A thread is never stopped from outside. It passes its gate where it holds no lock, and waits there while
// the gate is closed.
class Gate {
public:
    explicit Gate(bool open = true)
        : opened(Event::Manual, open) {}
    void Close() { opened.Clear(); }
    void Open() { opened.Set(); }
    void Pass() { opened.Wait(); }
    bool IsOpen() { return opened.Wait(0); }

private:
    Event opened;
};

class Thread {
public:
    // A thread made suspended runs nothing before the first Resume.
    enum Start { Running, Suspended };
    explicit Thread(std::function<void()> run, Start start = Running);
    ~Thread(); // resumes it and waits for its end
    Thread(const Thread&) = delete;
    Thread& operator=(const Thread&) = delete;

    void Suspend() { gate.Close(); } // takes effect at the thread's next PassGate
    void Resume() { gate.Open(); }
    Event& Ended() { return ended; } // set for good when the thread is through

    // Called by the running thread itself; does nothing in threads that were not made by this class.
    static void PassGate();

private:
    Gate gate;
    Event ended{Event::Manual};
    std::thread thread;
};

// Held from its making to its end by one process at a time. Copies of the program in different folders have
// their own settings and saves, and don't shut each other out.
class NamedMutex {
public:
    explicit NamedMutex(const std::string& name);
    ~NamedMutex();
    NamedMutex(const NamedMutex&) = delete;
    NamedMutex& operator=(const NamedMutex&) = delete;

    bool AlreadyExists() const { return exists; }

private:
    int handle;
    bool exists = false;
};
