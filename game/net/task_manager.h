#pragma once

#include "game/net/net_object.h"

#include <deque>
#include <mutex>
#include <optional>
#include <vector>

// Something that came from the network and waits for the main thread.
struct N5nTask {
    enum Kind : std::int32_t { ObjectMessage = 0, Notice = 1, UserData = 2, SessionEnd = 3 };

    N5nTask(Kind kind, std::span<const BYTE> data)
        : kind(kind)
        , data(data.begin(), data.end()) {}
    N5nTask(N5nNetObject& target, std::span<const BYTE> message)
        : target(&target)
        , data(message.begin(), message.end()) {}
    N5nTask(N5nNetObject& target, DPNID player)
        : target(&target)
        , kind(Notice)
        , player(player) {}

    N5nNetObject* target = nullptr; // of messages and notices
    Kind kind = ObjectMessage;
    DPNID player = 0; // of a notice
    std::vector<BYTE> data;
};

class N5nTaskManager {
public:
    virtual ~N5nTaskManager() = default;

    void Add(N5nTask task); // from any thread

    // Hands each task, in order, to whom it concerns: its target or ProcessTask. On the main thread, once a
    // frame.
    void Poll();

    // What waits for an object is for another one, or for nobody.
    void PassOn(const N5nNetObject& target, N5nNetObject& heir);
    void Forget(const N5nNetObject& target);

protected:
    // Gets user data and the end of the session. One that is not finished (false) is offered again at the
    // next poll.
    virtual bool ProcessTask(const N5nTask& task);

private:
    std::size_t Count();
    std::optional<N5nTask> Take();
    bool Handle(const N5nTask& task);

    std::mutex lock;
    std::deque<N5nTask> tasks;
};
