/*
 * Keeps a pilot's list of tasks and flies the ship by it. Each frame Update() first starts waiting
 * orders and drops completed tasks, then lets the active ones step by priority, and only then
 * steers and looks after air, meteors and idle drift. The list is loaded from the ship's record
 * and saved there; further lists wait in the record's queue. Tasks can listen to one another, so
 * they leave through TakeTask() wherever others stay behind.
 */
#include "ai/ai_ship.h"

#include "ai/wing.h"
#include "objects/game_scene.h"
#include "objects/meteor_shower.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "platform/log.h"
#include "ships/ship.h"
#include "weaponry/meteor_weapon.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

#include <algorithm>

AIShip::~AIShip() = default;

// ---- The list

AIShipTask* AIShip::GetTask(int index) const {
    return index >= 0 && index < GetTaskCount() ? tasks[static_cast<std::size_t>(index)].get() : nullptr;
}

// Suspended tasks don't count: only an active one keeps other refusable tasks out.
bool AIShip::HasActiveRefusableTask() const {
    return std::ranges::any_of(
        tasks, [](const auto& task) { return task->IsRefusable() && task->status == AIShipTask::Active; });
}

// Looks for the exact name in the list of the ship's type. A ship without a record or type refuses
// nothing.
bool AIShip::RefusesTask(std::string_view name) const {
    const dmShip* record = ship.GetShipRecord();
    const auto* type = record ? dynamic_cast<const dmShipInfo*>(record->typeRecord) : nullptr;
    return type && std::ranges::any_of(type->NotUsedManeurs,
                                       [name](const N5String& refused) { return refused == name; });
}

bool AIShip::IsIdle() const { return tasks.empty() || (tasks.size() == 1 && tasks[0]->IsLookout()); }

int AIShip::AddTask(std::unique_ptr<AIShipTask> task) {
    // A task that is turned away is destroyed here without Finish(), so its listener hears
    // nothing.
    if (!task || (task->IsRefusable() && (HasActiveRefusableTask() || RefusesTask(task->GetTypeName()))))
        return -1;
    comesToRestFor = 0;
    // Start() may already need the ship, which a task reaches through its owner.
    task->owner = this;
    tasks.push_back(std::move(task));
    // Taken before Start(), so that it still names this task if Start() appends another.
    const int index = GetTaskCount() - 1;
    tasks.back()->Start();
    // Only the first task of an empty list engages the autopilot, and none does during the first
    // LoadTasks().
    if (index == 0 && !isNew)
        ship.OnAutopilotEngaged();
    ship.OnTasksChanged();
    return index;
}

int AIShip::AddTask(std::string_view name, AIShipTaskEvents* listener) {
    std::unique_ptr<AIShipTask> task = CreateAIShipTask(name, 1, listener);
    const dmShip* const record = ship.GetShipRecord();
    if (!task)
        Log("%s: there is no pilots' task called '%s'", record ? record->Name.CharPtr() : "A ship",
            std::string(name).c_str());
    return AddTask(std::move(task));
}

// Drops the tasks without Finish(), so no listener is told. While the list stays empty,
// listChanged makes Update() brake the ship.
void AIShip::ClearTasks() {
    if (!tasks.empty()) {
        tasks.clear();
        listChanged = true;
        ship.OnAutopilotReleased();
    }
    if (ship.IsPlayer()) {
        ReleaseEngines();
        ship.OnTasksChanged();
    }
}

void AIShip::EndTasks() {
    if (!ship.IsPlayer() || tasks.empty())
        return ClearTasks();
    // Added before the others go, so the list is never empty and the autopilot isn't reported as
    // engaged again. Of A, B and Stop only Stop remains; being completed, it never steps, and
    // DropCompletedTasks() keeps it for as long as ComesToRest() holds.
    AddTask("Stop");
    tasks.back()->status = AIShipTask::Completed;
    tasks.erase(tasks.begin(), tasks.end() - 1);
}

// Tasks may append others to the record while they load: those have started them already.
void AIShip::LoadTasks(AIShipTaskEvents* listener) {
    const dmShip* record = ship.GetShipRecord();
    // Counted once, so entries that are appended during the loop aren't started twice.
    const std::uint32_t count = record ? record->AI.Count() : 0;
    count > 0 ? ClearTasks() : EndTasks();
    for (std::uint32_t i = 0; i < count; ++i)
        if (const int index = AddTask(record->AI[i].Type, listener); index >= 0)
            GetTask(index)->Load(*record, i);
    // Set only after the loop, since AddTask() reads it.
    isNew = false;
    ship.OnTasksChanged();
}

void AIShip::SaveTasks() {
    dmShip* const record = ship.GetShipRecord();
    if (!record)
        return;
    record->AI.Clear();
    for (const auto& task : tasks)
        task->Save(*record, record->AI.Add({}));
}

void AIShip::CancelAllTasks() {
    ship.SetAfterburner(false);
    const dmShip* record = ship.GetShipRecord();
    Wing* const wing = record ? Wing::FindOf(ship) : nullptr;
    // The first record of the wing stays in it; any other ship leaves.
    if (wing && wing->GetRecord(0) != record)
        wing->Remove(*record);
    ClearTasks();
    // Writes the empty list, else the next LoadTasks() would bring the cancelled tasks back.
    SaveTasks();
}

// Whoever listened to the others is told nothing any more: a task that goes can be one that does.
std::unique_ptr<AIShipTask> AIShip::TakeTask(std::size_t index) {
    std::unique_ptr<AIShipTask> task = std::move(tasks[index]);
    tasks.erase(tasks.begin() + static_cast<std::ptrdiff_t>(index));
    listChanged = true;
    // The caller destroys the task that is taken, so a listener pointer to it would be left
    // dangling.
    for (const auto& other : tasks)
        if (other->listener && dynamic_cast<AIShipTask*>(other->listener) == task.get())
            other->listener = nullptr;
    return task;
}

void AIShip::FinishAll() {
    // A larger task must not hear that its parts have ended and go on with its next step while the
    // whole list goes. Listeners that aren't tasks are still told.
    for (const auto& task : tasks)
        if (dynamic_cast<AIShipTask*>(task->listener))
            task->listener = nullptr;
    while (!tasks.empty())
        TakeTask(0)->Finish();
}

void AIShip::OnTaskFinished(AIShipTask&) { ReleaseEngines(); }

void AIShip::ReleaseEngines() {
    for (int channel = 0; channel < EngineChannelCount; ++channel)
        ship.RequestEngine(channel, false);
}

bool AIShip::IsAutopilotWorking() const { return ship.IsSystemWorking(AutopilotSystem); }

// ---- A frame

void AIShip::Update() {
    if (ship.IsExploded())
        return;
    const float time = ship.game.clock.frameTime;
    // Orders to the helm last one frame; the tasks give them again in StepTasks().
    helm.Release();
    ship.holdLevelRequest = false;
    if (tasks.empty())
        StartQueued();
    // The list has run empty and nobody has called ClearListChanged() since, so the brake is set
    // again each frame.
    if (listChanged && tasks.empty()) {
        orbitalThrottle.Brake();
        ship.SetEngineOn(RevOrbital, true);
        ship.SetEngineOn(FwdOrbital, false);
    }
    // Must come before DropCompletedTasks(), which then removes these tasks in the same frame.
    if (!IsAutopilotWorking())
        for (const auto& task : tasks)
            if (!task->KeepWithoutAutopilot())
                task->status = AIShipTask::Completed;
    DropCompletedTasks();
    if (!ship.IsPlayer())
        ReleaseEngines(); // tasks ask for them anew
    orbitalThrottle.Update(time);
    planetaryThrottle.Update(time);

    const float turning = ship.GetAngularVelocity().y;
    StepTasks(time);
    helm.Steer();
    // The input is what this frame's tasks and steering added to the turn: from 0.10 to 0.13 gives
    // 0.03.
    ship.SetTurnInput(ship.GetAngularVelocity().y - turning);
    // Asked again because a step may have ended the ship.
    if (ship.IsExploded() || (ship.IsPlayer() && !IsAutopilotWorking()))
        return;
    HeedAir();
    if (ship.IsPlayer())
        return;
    ShootAtMeteors();
    BrakeWhenIdle();
}

bool AIShip::StartQueued() {
    dmShip* const record = ship.GetShipRecord();
    if (!record || record->AIQueue.IsEmpty())
        return false;
    // The list leaves the queue before it is loaded, so it can't start a second time.
    record->AI = record->AIQueue.RemoveAt(0);
    LoadTasks();
    return true;
}

void AIShip::DropCompletedTasks() {
    // The index moves on only past a task that stays. After a removal the next task has slid into
    // the same place.
    for (std::size_t i = 0; i < tasks.size();) {
        if (tasks[i]->status != AIShipTask::Completed || ComesToRest()) {
            ++i;
            continue;
        }
        const std::unique_ptr<AIShipTask> task = TakeTask(i);
        // Both are noted before Finish(), whose listener may change things.
        const bool isPart = dynamic_cast<AIShipTask*>(task->listener); // of a larger one, which goes on
        const bool isReflex = task->GetTypeName() == std::string_view("AntiRocket");
        task->Finish();
        const dmShip* record = ship.GetShipRecord();
        // The end of a whole order brings on the next list and ends whatever still runs beside it.
        // A part or a dodged rocket doesn't, as the order itself isn't done.
        if (record && !record->AIQueue.IsEmpty() && !isPart && !isReflex) {
            FinishAll();
            StartQueued();
            return;
        }
        if (tasks.empty()) {
            ship.OnOrdersDone();
            ship.OnAutopilotReleased();
        }
        ship.OnTasksChanged();
        if (!ship.IsPlayer() || tasks.size() > 1)
            continue;
        if (!tasks.empty() && tasks[0]->IsLookout())
            tasks[0]->status = AIShipTask::Completed; // the player does that himself
        ReleaseEngines();
        SaveTasks(); // else the next ship that he gets would go on with them
    }
}

void AIShip::StepTasks(float time) {
    // A step may add or remove tasks, so the loop runs over a copy of the pointers. Each is looked
    // up in the list before it is used, as it may be gone by then. Added tasks wait for the next
    // frame.
    std::vector<AIShipTask*> order;
    for (const auto& task : tasks)
        order.push_back(task.get());
    // Equal priorities keep their order in the list: 1, 5, 1 runs as the second, the first, the
    // third.
    std::ranges::stable_sort(order, std::greater(), &AIShipTask::priority);
    for (AIShipTask* task : order) {
        if (std::ranges::find(tasks, task, &std::unique_ptr<AIShipTask>::get) == tasks.end() ||
            task->status != AIShipTask::Active)
            continue;
        task->KeepAfterburner();
        task->elapsed += time;
        // A step that gives true has the ship to itself: less urgent tasks get no turn in this
        // frame.
        if (task->Step())
            return;
    }
}

void AIShip::HeedAir() {
    constexpr float hot = 0.2f, dense = 0.3f;
    const bool isInAir = ship.GetEnvironment().airDensity > 0; // beside a star he would stay in its heat
    // A requested sprint goes before the heat.
    if (!tasks.empty() && isInAir && ship.GetAtmosphereHeat() > hot && ship.sprintRequest == 0) {
        Decelerate();
        ship.SetAfterburner(false);
    }
    // In dense air nobody hangs still: he would fall. But one may want down, or stand on a roof. Whoever was
    // held level as well could never turn to what is above him.
    const ShipEngine& down = ship.GetEngine(EngineDown);
    if (!ship.IsPlayer() && !down.on && !down.request && !ship.HasCollidable() &&
        ship.GetEnvironment().airDensity > dense && ship.altitude > 30 && ship.GetSpeed() < 5) {
        ship.holdLevelRequest |= !helm.TurnsToward();
        ship.SetEngineOn(EngineUp, true);
    }
}

void AIShip::BrakeWhenIdle() {
    constexpr float still = 1; // metres per second
    // Below this speed the reverse engines stay off, else they would push a ship that has all but
    // stopped backwards.
    if (!IsIdle() || ship.GetSpeed() <= still)
        return;
    for (const int channel : {FwdOrbital, FwdPlanetary})
        SetEngineOn(channel, false);
    for (const int channel : {RevOrbital, RevPlanetary})
        SetEngineOn(channel, true);
}

// Where meteors fly, whoever has a weapon against them clears his way all the time.
void AIShip::ShootAtMeteors() {
    const MeteorShower* const shower = ship.game.scenario ? ship.game.scenario->GetMeteors() : nullptr;
    const bool areThere = shower && shower->density > 0.0001f;
    Weapons& weapons = ship.GetWeapons();
    for (int i = 0; i < weapons.Count(); ++i) {
        auto* const weapon = dynamic_cast<MeteorWeapon*>(&weapons[i]);
        // An idle weapon is left alone without meteors, so one that was firing is switched off and
        // stopped once.
        if (!weapon || (!areThere && !weapon->IsActivated()))
            continue;
        weapon->SetActivated(areThere);
        constexpr float ahead = 1000; // metres
        // No single meteor is aimed at: the target is a point straight ahead of the nose.
        if (areThere)
            weapon->Fire(
                ShotTarget(ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {0, 0, ahead}))));
        else
            weapon->StopFiring();
    }
}

// ---- Hits

void AIShip::SetLevel(int newLevel) {
    level = newLevel;
    hitAnswerInterval = GetLevelData().weapon.DrawRepeatTime();
    // With an interval of 4 this is -4, so at game time 10 already 14 seconds count as passed.
    lastHitAnswer = -hitAnswerInterval; // the first hit is answered
}

const PilotLevel& AIShip::GetLevelData() const {
    const dmShip* record = ship.GetShipRecord();
    const auto* type = record ? dynamic_cast<const dmShipInfo*>(record->typeRecord) : nullptr;
    const std::vector<PilotLevel>& levels = LoadPilotLevels(type ? type->AITable.View() : std::string_view());
    // Bad levels are moved to the nearest good one: of four levels, -2 gives the first and 7 the
    // last. The table must hold at least one, or size() - 1 would wrap around.
    return levels[std::min(static_cast<std::size_t>(std::max(level, 0)), levels.size() - 1)];
}

void AIShip::OnHit() {
    if (ship.IsPlayer() || tasks.empty() || HasActiveRefusableTask() ||
        ship.GetPhysicalGroup() != PhysicalObject::NoGroup || RefusesTask("AntiRocket"))
        return;
    constexpr float lasts = 3, low = 200; // seconds, metres
    // Looks three seconds ahead: at 500 metres, sinking at 120 a second, 140 would be left, too
    // little to dodge.
    if (ship.altitude - lasts * ship.GetSinkingSpeed() < low)
        return; // he would dodge into the ground
    const ManeurTiming& timing = GetLevelData().weapon;
    constexpr float never = 500;
    const double now = ship.game.clock.gameTime;
    // A negative repeat time or an interval from 500 seconds up means that this pilot doesn't
    // answer hits.
    if (timing.repeatTime < 0 || hitAnswerInterval >= never || now - lastHitAnswer <= hitAnswerInterval)
        return;
    lastHitAnswer = now;
    // Drawn anew after each answer, so the pauses can differ.
    hitAnswerInterval = timing.DrawRepeatTime();
    AddTask("AntiRocket");
}
