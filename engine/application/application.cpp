/*
 * Keeps the tasks in a list from high priority to low, and updates and draws them in that order.
 * Tasks may add or remove tasks, even themselves, during these calls: a removal only empties the
 * entry, and the outermost Walk erases it when it ends, so no loop loses its place. The stack of
 * running tasks puts off a deletion until the task's last call has returned.
 */
#include "engine/application/application.h"

#include "engine/script/vm.h"

#include <algorithm>

namespace {

N5aApplication* instance = nullptr;

} // namespace

// While a walk is on, entries stay where they are; the last one to end sweeps out those without a task.
class N5aApplication::Walk {
public:
    explicit Walk(N5aApplication& application)
        : application(application) {
        ++application.walks;
    }
    ~Walk() {
        if (--application.walks == 0)
            application.tasks.remove_if([](const Entry& entry) { return !entry.task; });
    }
    Walk(const Walk&) = delete;
    Walk& operator=(const Walk&) = delete;

private:
    N5aApplication& application;
};

N5aApplication::N5aApplication()
    : vm(std::make_unique<N5cVM>()) {
    instance = this;
}

N5aApplication::~N5aApplication() {
    // Comes first, so that Instance() and the game time still answer while tasks are destroyed.
    DeleteAllTasks();
    instance = nullptr;
}

N5aApplication* N5aApplication::Instance() { return instance; }

double N5aGameTime() { return instance ? instance->clock.gameTime : 0; }

void N5aApplication::AddTask(N5aTask* task) {
    // Goes in before the first lower priority: a 3 added to 5, 3, 1 lands behind the old 3. The
    // entry keeps its own copy, so a later change of the task's priority doesn't move it.
    const auto lower =
        std::ranges::find_if(tasks, [task](const Entry& entry) { return entry.priority < task->priority; });
    tasks.insert(lower, {task, task->priority});
    task->manager = this;
    task->OnAdded();
}

void N5aApplication::RemoveTask(N5aTask* task) {
    // Delete only empties the entry; outside other walks, the end of this one sweeps it out.
    const Walk walk(*this);
    const auto found = std::ranges::find(tasks, task, &Entry::task);
    if (found != tasks.end())
        Delete(*found);
}

void N5aApplication::DeleteAllTasks() {
    const Walk walk(*this);
    // A task may add others while it goes.
    const auto next = [this] {
        return std::ranges::find_if(tasks, [](const Entry& entry) { return entry.task; });
    };
    for (auto entry = next(); entry != tasks.end(); entry = next())
        Delete(*entry);
}

void N5aApplication::Delete(Entry& entry) {
    // Emptied before the delete, so that a destructor which removes its own task finds nothing to
    // delete again.
    N5aTask* task = std::exchange(entry.task, nullptr);
    if (std::ranges::count(running, task) == 0)
        delete task;
}

// Calls into the task, which may remove itself meanwhile: then it is deleted here.
template <class Work>
void N5aApplication::Run(Entry& entry, Work work) {
    N5aTask* task = entry.task;
    {
        running.push_back(task);
        const struct Pop {
            std::vector<N5aTask*>& running;
            ~Pop() { running.pop_back(); }
        } pop{running};
        work(*task);
    }
    // A task can be on the stack twice, as when its Update calls RenderTasks; only the outermost
    // call deletes it.
    if (!entry.task && std::ranges::count(running, task) == 0)
        delete task;
}

void N5aApplication::Tick(double now) {
    clock.BeginTick(now);
    {
        const Walk walk(*this);
        for (Entry& entry : tasks) {
            if (!entry.task)
                continue;
            // Deleting destroys the task, while Leaving only drops it from the list and the object
            // lives on.
            if (entry.task->flags & N5aTask::Deleting)
                Delete(entry);
            else if (entry.task->flags & N5aTask::Leaving)
                entry.task = nullptr;
            else
                Run(entry, [](N5aTask& task) {
                    if (task.flags & N5aTask::Updating)
                        task.Update();
                    if (task.flags & N5aTask::ClearsFrameWord)
                        task.frameWord = 0;
                });
        }
    }
    // Comes after the updates, so tasks see the frame time and game time of the tick before.
    clock.EndTick();
}

void N5aApplication::RenderTasks(const N5mMatrix& view, const N5mMatrix& projection, std::uint32_t pass,
                                 std::uint32_t passMask) {
    const Walk walk(*this);
    for (Entry& entry : tasks)
        if (entry.task && entry.task->renderMask & passMask)
            Run(entry, [&](N5aTask& task) { task.Render(view, projection, pass); });
}
