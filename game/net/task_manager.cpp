/*
 * A queue that carries tasks from the network threads to the main thread. Add appends under the
 * lock, and Poll takes out one task at a time and handles it unlocked. PassOn and Forget keep the
 * waiting tasks from pointing at an object that has been replaced or has left.
 */
#include "game/net/task_manager.h"

#include <cstring>

void N5nTaskManager::Add(N5nTask task) {
    const std::lock_guard guard(lock);
    tasks.push_back(std::move(task));
}

std::optional<N5nTask> N5nTaskManager::Take() {
    const std::lock_guard guard(lock);
    if (tasks.empty())
        return std::nullopt;
    N5nTask task = std::move(tasks.front());
    tasks.pop_front();
    return task;
}

std::size_t N5nTaskManager::Count() {
    const std::lock_guard guard(lock);
    return tasks.size();
}

// The lock is free while a task is handled: the network threads go on, and whoever handles it may send,
// register and forget.
void N5nTaskManager::Poll() {
    // PassOn and Forget don't reach the tasks in here. They needn't, as Handle finishes every task
    // that has a target.
    std::vector<N5nTask> unfinished;
    for (std::size_t left = Count(); left > 0; --left) { // what comes meanwhile waits for the next poll
        std::optional<N5nTask> task = Take();
        // Take can come back empty despite the count, when a handler has called Forget.
        if (task && !Handle(*task))
            unfinished.push_back(std::move(*task));
    }
    const std::lock_guard guard(lock);
    // Puts them back in their old order, ahead of newcomers: if A and C are unfinished and D has
    // arrived, the queue is A, C, D.
    tasks.insert(tasks.begin(), std::make_move_iterator(unfinished.begin()),
                 std::make_move_iterator(unfinished.end()));
}

bool N5nTaskManager::Handle(const N5nTask& task) {
    if (!task.target)
        return ProcessTask(task);
    if (task.kind == N5nTask::Notice)
        task.target->OnNotice(task.player);
    else
        task.target->OnMessage(task.data);
    return true;
}

void N5nTaskManager::PassOn(const N5nNetObject& target, N5nNetObject& heir) {
    const std::lock_guard guard(lock);
    for (N5nTask& task : tasks)
        if (task.target == &target)
            task.target = &heir;
}

void N5nTaskManager::Forget(const N5nNetObject& target) {
    const std::lock_guard guard(lock);
    std::erase_if(tasks, [&](const N5nTask& task) { return task.target == &target; });
}

bool N5nTaskManager::ProcessTask(const N5nTask&) { return false; }
