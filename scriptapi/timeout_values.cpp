/*
 * Makes the script values for timeouts and timers. Both hold a weak reference, so the object
 * behind a value may be gone before the value is. Copies of a timeout value refer to the same
 * timeout and leave it running when they go, whereas a timer value puts a task of its own into the
 * mission and finishes it in its destructor. Both are saved as script expressions.
 */
#include "scriptapi/timeout_values.h"

#include "engine/script/live_members.h"
#include "engine/script/storage.h"
#include "mission/mission.h"
#include "mission/timeouts.h"
#include "world/write_values.h"

namespace {

// ---- Timeouts

using TimeoutOwner = WeakReference<STimeout>;

// What has ended can still be read.
template <auto Function, int Ended>
ScriptResult ReadTimeout(TimeoutOwner& owner, N5cHandle& value) {
    // A timeout that is gone reads as its Ended number, which is 0 for the interval and -1 for the
    // seed.
    value = ScriptNumber(owner ? static_cast<double>(Function(*owner)) : Ended);
    return ScriptResult::Success;
}

ScriptResult ClearTimeout(TimeoutOwner& owner, N5cList&, N5cHandle&) {
    if (owner)
        owner->Clear();
    return ScriptResult::Success;
}

constexpr ScriptMember<TimeoutOwner> TimeoutMembers[] = {
    {.name = "clear", .call = ClearTimeout},
    {.name = "interval",
     .read = ReadTimeout<[](STimeout& timeout) { return timeout.interval; }, 0>,
     .write =
         WriteLive<[](STimeout& timeout, const N5cHandle& value) { timeout.interval = value.GetFloat(); }>},
    {.name = "seed", .read = ReadTimeout<[](STimeout& timeout) { return timeout.id; }, -1>},
    {.name = "recursive",
     .read = ReadTimeout<[](STimeout& timeout) { return timeout.recursive; }, 0>,
     .write = WriteLive<[](STimeout& timeout, const N5cHandle& value) {
         timeout.recursive = value.GetNumber() != 0;
     }>},
};

class N5cTimeout final : public N5cBoundObject<TimeoutOwner>, public N5cStorable {
public:
    explicit N5cTimeout(TimeoutOwner timeout)
        : N5cBoundObject(std::move(timeout), TimeoutMembers) {}
    N5cHandle Clone() override { return N5cHandle::New<N5cTimeout>(owner); }
    void Store(Storage& storage) override {
        // A finished timeout may still exist, so both are tested. One with id 7 that still runs
        // becomes scenario.findTimeout(7).
        storage.WriteText(
            owner && !owner->IsFinished() ? "scenario.findTimeout(" + std::to_string(owner->id) + ")" : "0");
    }
};

// ---- Timers

using TimerOwner = WeakReference<ScriptTimer>;

ScriptResult ClearTimer(TimerOwner& owner, N5cList&, N5cHandle&) {
    if (owner)
        owner->time = 0;
    return ScriptResult::Success;
}

constexpr ScriptMember<TimerOwner> TimerMembers[] = {
    {.name = "clear", .call = ClearTimer},
    {.name = "time", .read = ReadLive<[](ScriptTimer& timer) { return ScriptNumber(timer.time); }>},
};

class N5cTimer final : public N5cBoundObject<TimerOwner>, public N5cStorable {
public:
    // In the initializers `mission` is the parameter, not the member. The base is built before the
    // members, so Begin is static and gets all it needs passed in.
    N5cTimer(Mission* mission, double time)
        : N5cBoundObject(Begin(mission, time), TimerMembers)
        , mission(mission) {}
    ~N5cTimer() override {
        if (owner)
            owner->Finish();
    }

    ScriptResult ToNumber(double& number) override {
        if (!owner)
            return ScriptResult::NotSupported;
        number = owner->time;
        return ScriptResult::Success;
    }
    // Borrows the operators of a number by handing the work to a temporary one with the present
    // time.
    ScriptResult BinaryOp(ScriptWord word, N5cResource* right, N5cHandle& result) override {
        return owner ? ScriptNumber(owner->time)->BinaryOp(word, right, result) : ScriptResult::NotSupported;
    }
    // A clone can't share the task, since the first destructor would end it for both. It starts
    // its own with the present time: a timer at 3.5 gives a second one at 3.5.
    N5cHandle Clone() override { return N5cHandle::New<N5cTimer>(mission.Get(), owner ? owner->time : 0); }
    void Store(Storage& storage) override {
        storage.WriteText(owner ? N5String::Format("scenario.timer(%g)", Finite(owner->time)).CharPtr()
                                : "nil");
    }

private:
    // The mission's task list takes over the timer and only a weak reference is kept. For a clone
    // made after the mission has gone, the value is without a task from the start.
    static TimerOwner Begin(Mission* mission, double time) {
        if (!mission)
            return {};
        return static_cast<ScriptTimer*>(&mission->tasks.Insert(std::make_unique<ScriptTimer>(time)));
    }

    const WeakReference<Mission> mission;
};

} // namespace

N5cHandle MakeTimeoutValue(STimeout& timeout) { return N5cHandle::New<N5cTimeout>(&timeout); }
N5cHandle MakeTimerValue(Mission& mission, double time) { return N5cHandle::New<N5cTimer>(&mission, time); }
