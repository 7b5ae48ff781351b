/*
 * Gives scripts the mission as an object with texts, tasks and a gauge. The values handed out hold
 * a weak reference to the mission, and a task value adds only a place in the mission's list, so
 * the task is looked up again at each read or write. A write goes through WriteTask to a setter,
 * which changes the task and, where it matters, tells the mission the news. Adding, removing and
 * clearing change that same list and so decide which task a place stands for.
 */
#include "scriptapi/mission_value.h"

#include "engine/script/live_members.h"
#include "game/running_game.h"
#include "mission/mission.h"
#include "platform/log.h"

namespace {

using MissionOwner = WeakReference<Mission>;

// ---- One task: a place in the list, whatever stands there

struct TaskOwner {
    MissionOwner mission;
    // Not checked when the value is made: Get decides at each use whether a task stands there.
    std::int32_t index;

    MissionTask* Get() const {
        // As unsigned, -1 becomes 4294967295, so the one comparison below refuses negative places
        // as well as those past the end.
        const auto position = static_cast<std::uint32_t>(index);
        return mission && position < mission->goals.size() ? &mission->goals[position] : nullptr;
    }
};

template <auto Function>
ScriptResult ReadTask(TaskOwner& owner, N5cHandle& value) {
    MissionTask* const task = owner.Get();
    if (!task)
        return ScriptResult::InvalidIndex;
    value = Function(*task);
    return ScriptResult::Success;
}

template <auto Function>
ScriptResult WriteTask(TaskOwner& owner, N5cResource& value) {
    MissionTask* const task = owner.Get();
    if (!task)
        return ScriptResult::InvalidAssignment;
    // The setter gets the mission too, since some changes have to be told to it.
    Function(*owner.mission, *task, N5cHandle(&value, true));
    return ScriptResult::Success;
}

// Indexed by MissionTask's state, so the order must be that of its values.
constexpr const char* StateNames[] = {"active", "done", "failed"};

void SetState(Mission& mission, MissionTask& task, const N5cHandle& value) {
    const N5String state = value.GetString();
    // A text that is neither 'done' nor 'failed' makes the task active: 'finished' gives Active,
    // and the test below then logs it because it differs from 'active'.
    task.state = state == StateNames[MissionTask::Done]     ? MissionTask::Done
                 : state == StateNames[MissionTask::Failed] ? MissionTask::Failed
                                                            : MissionTask::Active;
    if (state != StateNames[task.state])
        Log("No task is ever '%s': it is 'active', 'done' or 'failed'", state.CharPtr());
    // The former state isn't compared, so setting 'done' twice tells the news twice.
    if (task.state != MissionTask::Active)
        mission.Tell(task.state == MissionTask::Done ? Mission::News::Done : Mission::News::Failed);
}

void SetVisible(Mission& mission, MissionTask& task, const N5cHandle& value) {
    task.visible = value.GetNumber() != 0;
    // Hiding a task is silent, while showing one counts as added even if it was visible before.
    if (task.visible)
        mission.Tell(Mission::News::Added);
}

constexpr ScriptMember<TaskOwner> TaskMembers[] = {
    {.name = "state",
     .read = ReadTask<[](MissionTask& task) { return ScriptText(StateNames[task.state]); }>,
     .write = WriteTask<SetState>},
    {.name = "visible",
     .read = ReadTask<[](MissionTask& task) { return ScriptNumber(task.visible); }>,
     .write = WriteTask<SetVisible>},
    {.name = "primary",
     .read = ReadTask<[](MissionTask& task) { return ScriptNumber(task.primary); }>,
     .write = WriteTask<[](Mission&, MissionTask& task, const N5cHandle& value) {
         task.primary = value.GetNumber() != 0;
     }>},
};

// ---- All of them

N5cHandle AddTask(Mission& mission, const CallArguments& arguments) {
    MissionTask task{arguments.Text(0), arguments.Flag(1, true), arguments.Flag(2, true)};
    if (task.visible)
        mission.Tell(Mission::News::Added);
    // A true fourth argument, or a game that isn't under way, keeps the list of tasks from being
    // requested.
    if (!arguments.Flag(3) && mission.game.inGame)
        mission.game.requests.showMissionTasks = true;
    mission.goals.push_back(std::move(task));
    // The new task's place, counted from 0, by which a script reaches it. It holds until a task
    // before it is removed.
    return ScriptNumber(static_cast<double>(mission.goals.size() - 1));
}

N5cHandle RemoveTask(Mission& mission, const CallArguments& arguments) {
    const std::int32_t index = arguments.Integer(0);
    // A call without an argument must not remove a task, whatever Integer gives then. Later tasks
    // move up: after remove(0), the task from place 1 stands at 0, and values that a script still
    // holds for place 1 mean the one behind it.
    if (arguments.Has(0) && static_cast<std::uint32_t>(index) < mission.goals.size())
        mission.goals.erase(mission.goals.begin() + index);
    return {};
}

constexpr ScriptMember<MissionOwner> TasksMembers[] = {
    {.name = "add", .call = CallLive<AddTask>},
    {.name = "remove", .call = CallLive<RemoveTask>},
    {.name = "clear", .call = CallLive<[](Mission& mission, const CallArguments&) {
                          mission.goals.clear();
                          return N5cHandle();
                      }>},
};

class N5cMissionTasks final : public N5cBoundObject<MissionOwner> {
public:
    explicit N5cMissionTasks(MissionOwner mission)
        : N5cBoundObject(std::move(mission), TasksMembers) {}

    ScriptResult GetMember(N5cResource& key, N5cHandle& value, bool create) override {
        // The names of the functions come first; any other key is taken for a number.
        if (Find(key))
            return N5cBoundObject::GetMember(key, value, create);
        const std::int32_t index = WholeNumber(N5cHandle(&key, true).GetNumber());
        // Made even where no task stands; reading its members then gives InvalidIndex, and writing
        // them InvalidAssignment.
        value = N5cHandle::New<N5cBoundObject<TaskOwner>>(TaskOwner{owner, index}, TaskMembers);
        return ScriptResult::Success;
    }
    N5cHandle Clone() override { return N5cHandle::New<N5cMissionTasks>(owner); }
};

// ---- The mission

constexpr ScriptMember<MissionOwner> MissionMembers[] = {
    {.name = "title",
     .read = ReadLive<[](Mission& mission) { return ScriptText(mission.title); }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) { mission.title = value.GetString(); }>},
    {.name = "description",
     .read = ReadLive<[](Mission& mission) { return ScriptText(mission.description); }>,
     .write = WriteLive<[](Mission& mission, const N5cHandle& value) {
         mission.description = value.GetString();
     }>},
    {.name = "tasks",
     .read = ReadLive<[](Mission& mission) { return N5cHandle::New<N5cMissionTasks>(&mission); }>},
    {.name = "showGauge", .call = CallLive<[](Mission& mission, const CallArguments& arguments) {
                              // Without a second argument the gauge gets nullopt, which the
                              // mission can tell from a value of 0.
                              mission.ShowGauge(arguments.Text(0), arguments.Has(1)
                                                                       ? std::optional(arguments.Float(1))
                                                                       : std::nullopt);
                              return N5cHandle();
                          }>},
};

} // namespace

N5cHandle MakeMissionValue(Mission& mission) {
    return N5cHandle::New<N5cBoundObject<MissionOwner>>(&mission, MissionMembers);
}
