/*
 * Makes the value behind `ship.ai`. Its functions build tasks with MakePilotTask and put them into
 * the record's list AI or its queue AIQueue; Give and AddTask then pass changes of the list on to
 * the AIShip, if FindPilot finds one. SetTask replaces the list, AddTask extends it, and
 * EnqueueTask leaves it as it is.
 */
#include "ai/ai_ship.h"
#include "engine/script/table.h"
#include "mission/mission.h"
#include "scriptapi/pilot_orders.h"
#include "scriptapi/ship_value.h"
#include "ships/ship.h"

#include <algorithm>

// `ship.ai`: what a pilot is to do stands in the ship's record. One who flies is told at once.

namespace {

using Record = dmLocationObject;
using TaskList = TArray<dmShipTask>;

AIShip* FindPilot(const Record& record) {
    Ship* const ship = FindShip(record);
    return ship ? &ship->GetAI() : nullptr;
}

// Puts the lookout before the task: 'Fly' becomes AvoidCollision and Fly. AvoidCollision itself
// isn't doubled, and Crash goes without it.
TaskList MakeTaskList(const dmShipTask& task) {
    TaskList list;
    if (task.Type != "AvoidCollision" && task.Type != "Crash")
        list.Add({"AvoidCollision", {}});
    list.Add(task);
    return list;
}

// Those who fly in a wing finish that first.
bool IsBoundToWing(const dmShip& record) {
    const auto binds = [](std::string_view type) { return type == "WingMember" || type == "BreakUp"; };
    // For one who flies, his live tasks decide and the record isn't asked. The record counts just
    // for a ship that isn't there.
    if (const AIShip* pilot = FindPilot(record)) {
        for (int i = 0; i < pilot->GetTaskCount(); ++i)
            if (binds(pilot->GetTask(i)->GetTypeName()))
                return true;
        return false;
    }
    return std::ranges::any_of(record.AI, [&](const dmShipTask& task) { return binds(task.Type.View()); });
}

// The record must be written first, since LoadTasks is given no list of its own.
void Give(dmShip& record, TaskList tasks) {
    record.AI = std::move(tasks);
    if (AIShip* pilot = FindPilot(record))
        pilot->LoadTasks();
}

ScriptResult AddTask(ObjectReference& owner, N5cList& list, N5cHandle&) {
    if (!owner)
        return ScriptResult::InvalidCall;
    auto& record = static_cast<dmShip&>(*owner);
    record.AI.Add(MakePilotTask(list));
    // The pilot loads his task by its place in the record, so this index has to be taken after the
    // new entry was added: with two tasks before, it is 2.
    const std::uint32_t last = record.AI.Count() - 1;
    if (AIShip* pilot = FindPilot(record))
        if (const int index = pilot->AddTask(record.AI[last].Type); index >= 0)
            pilot->GetTask(index)->Load(record, last);
    return ScriptResult::Success;
}

ScriptResult EnqueueTask(ObjectReference& owner, N5cList& list, N5cHandle&) {
    if (!owner)
        return ScriptResult::InvalidCall;
    static_cast<dmShip&>(*owner).AIQueue.Add(MakeTaskList(MakePilotTask(list)));
    return ScriptResult::Success;
}

ScriptResult SetTask(ObjectReference& owner, N5cList& list, N5cHandle& result) {
    if (!owner)
        return ScriptResult::InvalidCall;
    auto& record = static_cast<dmShip&>(*owner);
    // Comes before anything is cleared, so a wing keeps its present tasks and its queue, and the
    // new order waits behind them.
    if (IsBoundToWing(record))
        return EnqueueTask(owner, list, result);
    // MakePilotTask may throw. Made here, a wrong order leaves the queue and the tasks untouched.
    const dmShipTask task = MakePilotTask(list);
    record.AIQueue.Clear();
    task.Type == "Leave" ? LeaveForGood(record) : Give(record, MakeTaskList(task));
    return ScriptResult::Success;
}

N5cHandle ClearTasks(Record& record, const CallArguments&) {
    static_cast<dmShip&>(record).AIQueue.Clear();
    Give(static_cast<dmShip&>(record), {});
    return {};
}

// What he does besides looking where he flies; '' for nothing, and far from the player.
N5cHandle GetOrder(Record& record) {
    const AIShip* const pilot = FindPilot(record);
    for (int i = 0; pilot && i < pilot->GetTaskCount(); ++i)
        if (const AIShipTask& task = *pilot->GetTask(i); !task.IsLookout())
            return ScriptText(task.GetTypeName());
    return ScriptText("");
}

// "count" reads the record and includes the lookout, so it is 2 after setTask('Fly', point)
// outside a wing.
constexpr ObjectMember PilotMembers[] = {
    {.name = "setTask", .call = SetTask},
    {.name = "addTask", .call = AddTask},
    {.name = "enqueueTask", .call = EnqueueTask},
    {.name = "clear", .call = CallLive<ClearTasks>},
    {.name = "order", .read = ReadLive<GetOrder>},
    {.name = "count",
     .read = ReadLive<[](Record& record) { return ScriptNumber(static_cast<dmShip&>(record).AI.Count()); }>},
};

} // namespace

// A ship that isn't alive is taken out of the running mission at once; one that flies gets an
// urgent task to leave.
void LeaveForGood(dmShip& record) {
    if (!FindShip(record)) {
        if (Mission* mission = GetRunningMission())
            mission->objects.Remove(record, false);
        return;
    }
    constexpr int mostUrgent = 10;
    dmShipTask leave{"Leave", N5cHandle::New<N5cTable>()};
    leave.Parameters.Member("Priority").Set(mostUrgent);
    Give(record, MakeTaskList(leave));
}

// The record must be a dmShip, because the members cast to it without a check.
N5cHandle MakePilotValue(Record& record) {
    return N5cHandle::New<N5cBoundObject<ObjectReference>>(&record, PilotMembers);
}
