#pragma once

#include "engine/core/frame_clock.h"
#include "engine/core/task.h"

#include <list>
#include <memory>
#include <string>
#include <vector>

class N5cVM;

// What every frame needs: the script machine, the clock and the tasks. The game object derives from it; there
// is one. Tasks belong to the main thread.
class N5aApplication {
public:
    N5aApplication();
    virtual ~N5aApplication();
    N5aApplication(const N5aApplication&) = delete;
    N5aApplication& operator=(const N5aApplication&) = delete;

    static N5aApplication* Instance();

    // Takes the task over. Those of equal priority keep the order in which they were added.
    void AddTask(N5aTask* task);
    // Removes and deletes; a task that isn't in the list is left alone. A task that is being updated or drawn
    // is deleted when that ends, every other at once.
    void RemoveTask(N5aTask* task);
    void DeleteAllTasks();

    // The first task of a class, in the order of the list.
    template <class Task>
    Task* FindTask() const {
        for (const Entry& entry : tasks)
            if (Task* found = dynamic_cast<Task*>(entry.task))
                return found;
        return nullptr;
    }

    // One frame: updates the tasks, then moves the clock on.
    void Tick() { Tick(N5aClockSeconds()); }
    void Tick(double now);

    // Draws the tasks whose mask shares a bit with passMask.
    void RenderTasks(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass,
                     std::uint32_t passMask);

    const std::unique_ptr<N5cVM> vm; // first in, last out: tasks hold script values

    FrameClock clock;
    std::string settingsPath = ".\\Setup.ini";

private:
    // An entry without a task is one that was removed during a walk; it goes when no walk is on.
    struct Entry {
        N5aTask* task;
        std::uint32_t priority;
    };
    class Walk;
    template <class Work>
    void Run(Entry& entry, Work work);
    void Delete(Entry& entry);

    std::list<Entry> tasks;
    std::vector<N5aTask*> running; // being updated or drawn, the innermost last
    int walks = 0;
};

// The application's game time in seconds; 0 without an application.
double N5aGameTime();
