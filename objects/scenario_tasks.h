#pragma once

#include "engine/core/weak.h"

#include <cstddef>
#include <memory>
#include <vector>

class Storage;

// What a mission does while time goes by. All times are seconds of the mission's clock.
class ScenarioTask : public WeakTarget {
public:
    explicit ScenarioTask(float interval = 0)
        : interval(interval) {}
    virtual ~ScenarioTask() = default;

    // Every frame, or once in each interval; `time` has passed since the last call.
    virtual void Update(float time) = 0;

    // Writes the script text that makes the task again. Nothing for those that a saved game does without.
    virtual void Store(Storage& /*storage*/) const {}

    void Finish() { finished = true; }
    bool IsFinished() const { return finished; }

    double GetTimeSinceRun() const { return age - lastRun; }
    void SetAge(double newAge) {
        start += age - newAge;
        age = newAge;
    }

    float interval; // 0: every frame

protected:
    bool finished = false;

private:
    friend class ScenarioTasks;
    double start = 0, age = 0, lastRun = 0;
};

// The first task stays first; of the others the newest runs first, unless it is given another position. A task
// may add tasks and remove others while it runs; it ends itself with Finish and goes with the next update.
class ScenarioTasks {
public:
    ScenarioTask& Insert(std::unique_ptr<ScenarioTask> task, std::size_t position = 1);
    void Remove(ScenarioTask& task);

    // An error of a script that a task runs ends here; the machine has shown it.
    void Update(double now);

    std::size_t GetCount() const { return tasks.size(); }
    ScenarioTask& At(std::size_t index) const { return *tasks[index]; }

    // The first running task of a class that fits.
    template <class Task, class Test>
    Task* Find(Test fits) const {
        for (const auto& task : tasks)
            if (auto* found = dynamic_cast<Task*>(task.get()); found && !found->IsFinished() && fits(*found))
                return found;
        return nullptr;
    }

private:
    std::vector<std::unique_ptr<ScenarioTask>> tasks;
    std::size_t running = 0; // its position, during an update
    double now = 0;
};
