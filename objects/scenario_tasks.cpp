/*
 * Runs a mission's tasks in the order of their list, each when its interval is over. Insert and
 * Remove may be called from a running task, so they correct the loop's index along with the list.
 */
#include "objects/scenario_tasks.h"

#include "engine/script/exception.h"

#include <algorithm>

ScenarioTask& ScenarioTasks::Insert(std::unique_ptr<ScenarioTask> task, std::size_t position) {
    ScenarioTask& added = *task;
    // Dated back: a task of age 20 that is put in at 100 starts at 80.
    added.start = now - added.age;
    position = std::min(position, tasks.size());
    tasks.insert(tasks.begin() + static_cast<std::ptrdiff_t>(position), std::move(task));
    // The running task has moved up by one and would otherwise run twice.
    if (running >= position)
        ++running;
    return added;
}

void ScenarioTasks::Remove(ScenarioTask& task) {
    const auto found = std::ranges::find(tasks, &task, &std::unique_ptr<ScenarioTask>::get);
    if (found == tasks.end())
        return;
    // The tasks behind have moved down; without this the next one would be skipped.
    if (found - tasks.begin() < static_cast<std::ptrdiff_t>(running))
        --running;
    tasks.erase(found);
}

void ScenarioTasks::Update(double time) {
    now = time;
    std::erase_if(tasks, [](const auto& task) { return task->IsFinished(); });
    for (running = 0; running < tasks.size(); ++running) {
        ScenarioTask& task = *tasks[running];
        task.age = now - task.start;
        if (task.IsFinished() ||
            (task.interval > 0 && task.age - task.lastRun <= static_cast<double>(task.interval)))
            continue;
        const double passed = task.age - task.lastRun;
        // Set before the call, so a task that throws still waits for its next interval.
        task.lastRun = task.age;
        try {
            task.Update(static_cast<float>(passed));
        } catch (const N5cException&) {
        }
    }
    running = 0;
}
