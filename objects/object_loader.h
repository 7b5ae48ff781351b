#pragma once

#include "objects/live_object.h"
#include "platform/threads.h"

#include <condition_variable>
#include <deque>

// The thread that loads and instantiates objects, one after the other.
class ObjectLoader {
public:
    using Work = std::atomic<LiveObject::Work>; // one of an object's two

    static ObjectLoader& Instance();

    void Load(LiveObject& object, const N5String& file) { Add({&object, &object.loading, file}); }
    void Instantiate(LiveObject& object) { Add({&object, &object.instantiating, {}}); }
    void Wait(const Work& work);
    void Forget(LiveObject& object); // one that is about to go

    void Suspend() { thread.Suspend(); }
    void Resume() { thread.Resume(); }

private:
    struct Job {
        LiveObject* object;
        Work* work;
        N5String file;
    };

    ObjectLoader() = default;
    ~ObjectLoader();

    void Add(Job job);
    void Run();
    bool Take(Job& job);
    void Finish(const Job& job);

    std::mutex mutex; // guards what follows
    std::condition_variable changed;
    std::deque<Job> jobs;
    LiveObject* current = nullptr;
    bool quitting = false;

    Thread thread{[this] { Run(); }};
};
