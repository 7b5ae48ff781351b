#pragma once

#include "app/net/net_object.h"

#include <mutex>
#include <vector>

// Something that came from the network and waits for the main thread.
struct N5nTask {
    enum Kind : std::int32_t { ObjectMessage = 0, Notice = 1, UserData = 2, SessionEnd = 3 };

    N5nTask(Kind kind, std::span<const BYTE> data)
        : kind(kind)
        , data(data.begin(), data.end()) {}
    N5nTask(N5nNetObject& target, std::span<const BYTE> data)
        : target(&target)
        , data(data.begin(), data.end()) {}

    N5nNetObject* target = nullptr; // of messages and notices
    Kind kind = ObjectMessage;
    std::vector<BYTE> data;
};

class N5nTaskManager {
public:
    virtual ~N5nTaskManager() = default;

    void Add(N5nTask task); // from any thread

    // Hands each task, in order, to whom it concerns. On the main thread, once a frame.
    void Poll();

    // Drops what waits for an object that leaves its session.
    void Forget(const N5nNetObject& target);

protected:
    // All tasks without a target. One that is not finished (false) is offered again at the next poll.
    virtual bool ProcessTask(const N5nTask& task);

private:
    std::mutex lock;
    std::vector<N5nTask> tasks;
};
