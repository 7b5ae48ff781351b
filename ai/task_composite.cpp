#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "engine/script/table.h"
#include "ships/ship.h"
#include "world/ship.h"

#include <algorithm>

namespace {

// "Composite": a list of tasks, one after the other. The one that runs is a task of the pilot like any other.
class TaskComposite final : public AIShipTask, public AIShipTaskEvents {
public:
    using AIShipTask::AIShipTask;

    const char* GetTypeName() const override { return "Composite"; }

    bool Step() override {
        if (!awaited.IsEmpty() && !FindRunning())
            StartNext();
        awaited = {};
        return false;
    }

    void OnTaskFinished(AIShipTask& task) override {
        if (&task == running)
            StartNext();
    }

    void Load(const dmShip& record, std::uint32_t index) override {
        AIShipTask::Load(record, index);
        const N5cHandle parameters = record.AI[index].Parameters;
        if (parameters.HasMember("Tasks"))
            list = N5cHandle(parameters.Member("Tasks")->Value(), true);
        if (parameters.HasMember("Current"))
            current = static_cast<std::uint32_t>(
                std::clamp<double>(parameters.Member("Current").GetNumber(), 0, list.Count()));
        if (status != Active)
            return;
        if (parameters.HasMember("InProgress"))
            awaited = parameters.Member("InProgress").GetString();
        else
            StartNext();
    }

    void Save(dmShip& record, std::uint32_t index) override {
        AIShipTask::Save(record, index);
        const N5cHandle& parameters = record.AI[index].Parameters;
        parameters.Member("Tasks").Set(list ? list : N5cHandle::New<N5cTable>());
        parameters.Member("Current").Set(current);
        if (running || !awaited.IsEmpty())
            parameters.Member("InProgress").Set(running ? N5String(running->GetTypeName()) : awaited);
    }

private:
    // Entries that nobody can do are left out.
    void StartNext() {
        running = nullptr;
        while (current < list.Count())
            if (Start(list.ValueAt(current++)))
                return;
        status = Completed;
        Post("CompositeTask");
    }

    bool Start(const N5cHandle& entry) {
        dmShip* const record = GetShip().GetShipRecord();
        if (!record || !entry.HasMember("Type"))
            return false;
        const N5String type = entry.Member("Type").GetString();
        const int index = owner->AddTask(type, this);
        if (index < 0)
            return false;
        running = owner->GetTask(index);
        // The record lists what was ordered; for a moment this, too.
        const std::uint32_t element =
            record->AI.Add({type, entry.HasMember("Table") ? entry.Member("Table") : N5cHandle()});
        running->Load(*record, element);
        record->AI.RemoveAt(element);
        return true;
    }

    // After a saved game, whose tasks come one after the other: what this one has started stands behind it.
    bool FindRunning() {
        bool isBehind = false;
        for (int i = 0; i < owner->GetTaskCount(); ++i) {
            AIShipTask* const task = owner->GetTask(i);
            if (isBehind && awaited == task->GetTypeName() && !dynamic_cast<AIShipTask*>(task->listener)) {
                running = task;
                running->listener = this;
                return true;
            }
            isBehind |= task == this;
        }
        return false;
    }

    N5cHandle list;
    std::uint32_t current = 0; // the next one to start
    AIShipTask* running = nullptr;
    N5String awaited; // the type of the one that ran when the game was saved
};

} // namespace

std::unique_ptr<AIShipTask> MakeComposite(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskComposite>(priority, listener);
}
