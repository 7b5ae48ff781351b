#include "ai/ai_ship.h"

#include "app/game_app.h"
#include "ships/ship.h"
#include "world/ship.h"

#include <algorithm>

AIShip::~AIShip() = default;

AIShipTask* AIShip::GetTask(int index) const {
    return index >= 0 && index < GetTaskCount() ? tasks[static_cast<std::size_t>(index)].get() : nullptr;
}

int AIShip::AddTask(std::unique_ptr<AIShipTask> task) {
    const auto isActiveReflex = [](const auto& other) {
        return other->IsRefusable() && other->status == AIShipTask::Active;
    };
    if (!task || (task->IsRefusable() && std::ranges::any_of(tasks, isActiveReflex)))
        return -1;
    task->owner = this;
    tasks.push_back(std::move(task));
    tasks.back()->Start();
    if (tasks.size() == 1)
        ship.OnAutopilotEngaged();
    ship.OnTasksChanged();
    return GetTaskCount() - 1;
}

void AIShip::ClearTasks() {
    if (tasks.empty())
        return;
    tasks.clear();
    ship.OnAutopilotReleased();
    ship.OnTasksChanged();
}

void AIShip::LoadTasks(AIShipTaskEvents* listener) {
    ClearTasks();
    const dmShip* record = ship.GetShipRecord();
    const std::uint32_t count = record ? record->AI.Count() : 0;
    for (std::uint32_t i = 0; i < count; ++i)
        if (const int index = AddTask(CreateAIShipTask(record->AI[i].Type, 1, listener)); index >= 0)
            GetTask(index)->Load(*record, i);
}

void AIShip::SaveTasks() {
    dmShip* const record = ship.GetShipRecord();
    if (!record)
        return;
    record->AI.Clear();
    for (const auto& task : tasks)
        task->Save(*record, record->AI.Add({}));
}

void AIShip::Update() {
    if (ship.IsExploded())
        return;
    DropCompletedTasks();
    if (!ship.IsPlayer())
        for (int channel = 0; channel < EngineChannelCount; ++channel)
            ship.RequestEngine(channel, false);
    StepTasks();
}

void AIShip::DropCompletedTasks() {
    for (std::size_t i = 0; i < tasks.size();) {
        if (tasks[i]->status != AIShipTask::Completed) {
            ++i;
            continue;
        }
        const std::unique_ptr<AIShipTask> task = std::move(tasks[i]);
        tasks.erase(tasks.begin() + static_cast<std::ptrdiff_t>(i));
        task->Finish();
        if (tasks.empty())
            ship.OnAutopilotReleased();
        ship.OnTasksChanged();
    }
}

void AIShip::StepTasks() {
    std::vector<AIShipTask*> order;
    for (const auto& task : tasks)
        order.push_back(task.get());
    std::ranges::stable_sort(order, std::greater(), &AIShipTask::priority);
    for (AIShipTask* task : order) {
        if (std::ranges::find(tasks, task, &std::unique_ptr<AIShipTask>::get) == tasks.end() ||
            task->status != AIShipTask::Active)
            continue;
        task->elapsed += ship.game.clock.frameTime;
        if (task->Step())
            return;
    }
}
