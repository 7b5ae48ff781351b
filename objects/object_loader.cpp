/*
 * A single worker thread takes loading and instantiating jobs from a queue in the order they came.
 * An object's atomic work state goes from Queued to Running to Idle, changed under the mutex, and
 * each change of the queue or end of a job wakes the waiters. The worker takes the load lock
 * before the mutex and doesn't hold the mutex during the work itself.
 */
#include "objects/object_loader.h"

#include "engine/script/vm.h"
#include "objects/object_loading.h"

#include <algorithm>

ObjectLoader& ObjectLoader::Instance() {
    GlobalLoadLock(); // outlives the thread
    static ObjectLoader loader;
    return loader;
}

// The thread is the last member and so is destroyed first, while the mutex and the queue it uses
// still exist.
ObjectLoader::~ObjectLoader() {
    const std::lock_guard guard(mutex);
    quitting = true;
    changed.notify_all();
}

void ObjectLoader::Add(Job job) {
    const std::lock_guard guard(mutex);
    *job.work = LiveObject::Queued;
    jobs.push_back(std::move(job));
    changed.notify_all();
}

void ObjectLoader::Run() {
    for (;;) {
        {
            std::unique_lock guard(mutex);
            changed.wait(guard, [this] { return quitting || !jobs.empty(); });
            if (quitting)
                return;
        }
        Thread::PassGate(); // here, where nobody waits for a lock of a suspended thread
        const MutexGuard load(GlobalLoadLock());
        Job job;
        // The queue may have changed since the wait, for Forget can remove the job while this
        // thread stands at the gate or the load lock.
        if (!Take(job))
            continue;
        if (job.work == &job.object->loading)
            job.object->LoadNow(job.file);
        else
            job.object->InstantiateNow();
        Finish(job);
    }
}

bool ObjectLoader::Take(Job& job) {
    const std::lock_guard guard(mutex);
    if (quitting || jobs.empty())
        return false;
    job = std::move(jobs.front());
    jobs.pop_front();
    current = job.object;
    *job.work = LiveObject::Running;
    return true;
}

// The object may be gone as soon as it is idle.
void ObjectLoader::Finish(const Job& job) {
    const std::lock_guard guard(mutex);
    current = nullptr;
    *job.work = LiveObject::Idle;
    changed.notify_all();
}

void ObjectLoader::Wait(const Work& work) {
    // A thread that holds the load lock would wait for itself.
    if (work == LiveObject::Idle || GlobalLoadLock().Depth() > 0)
        return;
    // A suspended worker would never finish, and one that needs the script machine couldn't while
    // this thread keeps it.
    Resume();
    const N5cVM::LetOthersIn others;
    std::unique_lock guard(mutex);
    changed.wait(guard, [&] { return work == LiveObject::Idle; });
}

void ObjectLoader::Forget(LiveObject& object) {
    if (!object.IsBusy())
        return;
    Resume();
    const N5cVM::LetOthersIn others;
    std::unique_lock guard(mutex);
    std::erase_if(jobs, [&](const Job& job) { return job.object == &object; });
    // A job already taken can't be withdrawn, so its end is awaited before the object may go.
    changed.wait(guard, [&] { return current != &object; });
}
