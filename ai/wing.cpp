/*
 * Keeps a group of ships together behind the leader, who has place 0 in members. Update runs with
 * the frame's time: it ties records to ships that have appeared, empties the places of lost ones
 * and promotes an heir when the leader is lost. With a formation, members get a WingMember task
 * and an idle leader waits for them; without one, members that run out of tasks are reported to
 * scripts and may then copy the leader's. Whoever goes leaves an empty place, so the others keep
 * their numbers and offsets.
 */
#include "ai/wing.h"

#include "ai/ai_ship.h"
#include "ai/wing_member.h"
#include "engine/script/storage.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/object_reference.h"
#include "objects/object_value.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>

Wing::Wing(GameScene& game, std::uint32_t wanted)
    : id([wanted] {
        // The lowest number that no unfinished wing has: with 1 and 2 taken it is 3. A wanted
        // number other than 0 is taken as it is.
        std::uint32_t free = 1;
        while (Find(free))
            ++free;
        return wanted != 0 ? wanted : free;
    }())
    , game(game) {}

Wing::~Wing() { Disband(); }

namespace {

// Finished wings are passed over, so a disbanded one is no longer found by its number, a member or
// its leader.
template <class Fits>
Wing* FindWing(Fits fits) {
    for (Wing* wing : AllCollection<Wing>::Array)
        if (!wing->IsFinished() && fits(*wing))
            return wing;
    return nullptr;
}

// For whoever is elsewhere: he does it when the player comes there.
void WriteTasks(dmShip& record, std::initializer_list<const char*> types) {
    record.AI.Clear();
    for (const char* type : types)
        record.AI.Add({type, N5cHandle::New<N5cTable>()});
}

} // namespace

Wing* Wing::Find(std::uint32_t id) {
    return FindWing([id](const Wing& wing) { return wing.id == id; });
}
Wing* Wing::FindOf(const Ship& ship) {
    const dmShip* record = ship.GetShipRecord();
    return record ? FindWing([record](const Wing& wing) { return wing.Has(*record); }) : nullptr;
}
Wing* Wing::FindLedBy(const Ship& leader) {
    return FindWing([&leader](const Wing& wing) { return wing.GetLeader() == &leader; });
}

// ---- Members

int Wing::IndexOf(const dmShip& record) const {
    const auto found =
        std::ranges::find(members, &record, [](const Member& member) { return member.record.Get(); });
    return found != members.end() ? static_cast<int>(found - members.begin()) : -1;
}

// Null for an emptied place and for one past the end, so callers may ask for place 0 of an empty
// wing.
dmShip* Wing::GetRecord(std::size_t place) const {
    return place < members.size() ? members[place].record.Get() : nullptr;
}

Ship* Wing::GetShip(std::size_t place) const {
    return place < members.size() ? static_cast<Ship*>(members[place].ship.Get()) : nullptr;
}

Ship* Wing::GetLeader() const { return GetShip(0); }

void Wing::Append(dmShip* record) { members.push_back({record, {}, 0}); }

void Wing::Add(dmShip& record) {
    if (Has(record))
        return;
    // The first gap is filled before the list grows, so a newcomer takes over the number and
    // offset of the one who left.
    const auto free = std::ranges::find_if(members, [](const Member& member) { return !member.record; });
    if (free == members.end())
        return Append(&record);
    *free = {&record, {}, 0};
}

// A ship that has just come into the player's location.
void Wing::FindShip(std::size_t place) {
    // The place must have a record. An exploded ship isn't tied to it.
    auto* const ship = dynamic_cast<Ship*>(FindObjectByDescription(*members[place].record));
    if (!ship || ship->IsExploded())
        return;
    members[place].ship = ship;
    spacing = std::max(spacing, ship->GetRadius());
    Greet(place);
}

void Wing::Greet(std::size_t place) {
    if (formation == None)
        return ReportInactive(place);
    if (!GetLeader())
        return;
    // A leader who appears concerns all the others, anyone else just himself: in a wing of 4,
    // place 0 gives 1 to 3, and place 2 gives only 2.
    const std::size_t first = place == 0 ? 1 : place, end = place == 0 ? members.size() : place + 1;
    for (std::size_t i = first; i < end; ++i)
        if (const WingMember* task = FindTask(i); !task || task->GetLeaderRecord() != GetRecord(0))
            AssignTask(i); // who was elsewhere may still wait for the last leader
}

const WingMember* Wing::FindTask(std::size_t place) const {
    Ship* const ship = GetShip(place);
    // A WingMember task of another wing doesn't count: its group has to be this wing's.
    for (int i = 0; ship && i < ship->GetAI().GetTaskCount(); ++i)
        if (const auto* task = dynamic_cast<const WingMember*>(ship->GetAI().GetTask(i));
            task && task->GetGroup() == WingMember::GetGroupOf(*this))
            return task;
    return nullptr;
}

void Wing::AssignTask(std::size_t place) {
    Ship* const ship = GetShip(place);
    if (!ship || !GetLeader())
        return;
    // The follow task replaces whatever the ship had to do. Offsets count from the first ship
    // behind the leader, so place 1 gets offset 0.
    ship->GetAI().ClearTasks();
    ship->GetAI().AddTask(
        std::make_unique<WingMember>(*this, *GetLeader(), GetOffset(static_cast<int>(place) - 1)));
}

void Wing::AssignAll() {
    if (formation != None && GetLeader())
        for (std::size_t i = 1; i < members.size(); ++i)
            AssignTask(i);
}

// A record that isn't in the wing has place -1 and changes nothing. A leader goes out because
// PromoteNext puts the heir in his place.
void Wing::Remove(const dmShip& record) {
    const int place = IndexOf(record);
    if (place > 0)
        Leave(static_cast<std::size_t>(place));
    else if (place == 0 && FindHeir() > 0) // else scripts would hear that its leader is lost
        PromoteNext();
}

void Wing::Leave(std::size_t place) {
    // Only in a formation are his tasks the wing's to end; otherwise they are his own and stay.
    if (formation != None) {
        if (dmShip* record = GetRecord(place))
            record->AI.Clear();
        if (Ship* ship = GetShip(place))
            ship->GetAI().EndTasks();
    }
    members[place] = {};
}

void Wing::SetLeader(dmShip& record) {
    Add(record);
    const int place = IndexOf(record);
    if (place <= 0)
        return;
    // The old leader takes the new one's place, and AssignAll then gives him the offset that
    // belongs to it.
    std::swap(members[0], members[static_cast<std::size_t>(place)]);
    record.AI.Clear();
    Ship* const leader = GetLeader();
    // After the swap, FindTask(0) looks at the new leader. His follow task ends only if it is all
    // he has, so that other tasks go on.
    if (leader && leader->GetAI().GetTaskCount() == 1 && FindTask(0))
        leader->GetAI().EndTasks();
    AssignAll();
}

// ---- Flying

void Wing::SetFormation(Formation newFormation) {
    if (members.empty())
        return;
    // The old value decides about ships that are elsewhere: their records hold follow tasks to be
    // cleared only if there was a formation.
    const bool hadFormation = std::exchange(formation, newFormation) != None;
    if (formation != None)
        return AssignAll();
    if (Ship* leader = GetLeader())
        leader->SetPhysicalGroup(PhysicalObject::NoGroup);
    for (std::size_t i = 1; i < members.size(); ++i)
        if (Ship* ship = GetShip(i)) {
            ship->GetAI().EndTasks();
            if (ship->GetAI().IsIdle()) // the player may have to brake first
                ReportInactive(i);
        } else if (dmShip* record = GetRecord(i); record && hadFormation) {
            WriteTasks(*record, {});
        }
}

bool Wing::IsGrouped() const {
    if (formation == None)
        return false;
    for (std::size_t i = 1; i < members.size(); ++i) {
        if (!GetRecord(i))
            continue;
        // A member who is elsewhere has a record but no ship, so no task is found and the wing
        // isn't grouped. A task found means that GetShip(i) isn't null.
        const WingMember* const task = FindTask(i);
        if (!task || !GetShip(i)->IsLoaded() || !task->IsInPlace())
            return false;
    }
    return true;
}

void Wing::Disband() {
    if (finished)
        return;
    // Marked as finished first, so that the destructor's call after an earlier one does nothing.
    Finish();
    ForgetReferences(); // of script values
    ReleaseLeader();
    if (formation != None)
        for (std::size_t i = 0; i < members.size(); ++i) {
            Ship* const ship = GetShip(i);
            if (ship && ship->IsPlayer() && ship->GetAI().IsIdle())
                continue; // he flies himself
            // Written to the record for everyone, then loaded at once by those who are here. The
            // leader must have been released before this, or he would break up with his physics
            // off.
            if (dmShip* record = GetRecord(i))
                WriteTasks(*record, {"BreakUp", "AvoidCollision"});
            if (ship)
                ship->GetAI().LoadTasks();
        }
    members.clear();
}

// ---- Leaders

void Wing::LoseLeader() {
    // Built before PromoteNext, which overwrites place 0 and with it the record that the event
    // names.
    const N5cHandle event = MakeEvent("WingLeaderDestroyed");
    if (dmShip* record = GetRecord(0))
        event.Member("leader").Set(MakeObjectValue(record));
    game.vm->PostEvent(event);
    PromoteNext();
}

// Place 0 can't be its own heir, so 0 means nobody. With a leader, a gap and a third ship the
// answer is 2.
std::size_t Wing::FindHeir() const {
    std::size_t next = 1;
    while (next < members.size() && !GetRecord(next))
        ++next;
    return next < members.size() ? next : 0;
}

// The next member leads on: it does what the old leader had to do.
void Wing::PromoteNext() {
    if (Ship* leader = GetLeader())
        leader->SetPhysicalGroup(PhysicalObject::NoGroup);
    const std::size_t next = FindHeir();
    if (next == 0) {
        members[0] = {};
        return;
    }
    // Has to come before the heir moves, as the tasks are read from the record at place 0.
    // AssignAll comes last, so that the others follow the new leader.
    CopyLeadersTasks(next);
    members[0] = std::exchange(members[next], {});
    AssignAll();
}

// The place must have a record. Its own tasks are lost, even if the leader has none to give.
void Wing::CopyLeadersTasks(std::size_t place) {
    if (Ship* leader = GetLeader())
        leader->GetAI().SaveTasks(); // with how far he has got
    dmShip& record = *GetRecord(place);
    record.AI.Clear();
    if (const dmShip* leader = GetRecord(0))
        for (const dmShip::AI_Element& task : leader->AI)
            record.AI.Add(task);
    if (Ship* ship = GetShip(place))
        ship->GetAI().LoadTasks();
}

void Wing::ReportInactive(std::size_t place) {
    if (!GetShip(place))
        return;
    // Starts the countdown in KeepMembersBusy: 2 becomes 1 in one pass, and in the next the
    // leader's tasks are copied if the ship is still without any.
    members[place].patience = 2;
    const N5cHandle event = MakeEvent("WingShipInactive");
    event.Member("ship").Set(MakeObjectValue(GetRecord(place)));
    game.vm->PostEvent(event);
}

// Without a formation, those who have run out of tasks wait for new ones for a moment.
void Wing::KeepMembersBusy() {
    // Update calls this only when the leader's ship is here. A leader without tasks is reported
    // once and then stays at a patience of 1, since only places above 0 copy.
    const AIShip& leader = GetLeader()->GetAI();
    for (std::size_t i = 0; i < members.size(); ++i) {
        Ship* const ship = GetShip(i);
        int& patience = members[i].patience;
        if (!ship || ship->GetAI().GetTaskCount() > 0)
            patience = 0;
        else if (patience == 0)
            ReportInactive(i);
        else if (patience > 1)
            --patience;
        else if (i > 0 && leader.GetTaskCount() > 0 && ship->IsSystemWorking(AutopilotSystem) &&
                 !(leader.IsIdle() && ship->IsPlayer())) // he looks out himself
            CopyLeadersTasks(i);
    }
}

// A leader with nothing else to do stands still while the others come.
void Wing::WaitForMembers(float time) {
    constexpr float patience = 5; // seconds
    Ship& leader = *GetLeader();
    const bool isFree = leader.GetAI().IsIdle();
    if (leader.IsPlayer())
        return;
    if (isFree)
        for (const int channel : {RevOrbital, RevPlanetary})
            leader.RequestEngine(channel, true);
    // Counts while the wing isn't grouped, even if the leader is busy: one who falls idle after
    // more than 5 seconds is held at once. Until then the reverse engines brake him.
    idle += time;
    if (idle <= patience || !isFree)
        return;
    for (int channel = 0; channel < EngineChannelCount; ++channel)
        if (channel != EngineUp)
            leader.GetEngine(channel).current = leader.GetEngine(channel).delayTimer = 0;
    leader.planetaryThrust = leader.photonThrust = 0;
    leader.SetPhysicsEnabled(false);
    held = &leader;
}

void Wing::ReleaseLeader() {
    // It is held, not GetLeader, that names the ship whose physics was switched off: another may
    // lead by now.
    if (auto* leader = static_cast<Ship*>(held.Get()); leader && !leader->IsExploded())
        leader->SetPhysicsEnabled(true);
    held = {};
}

void Wing::Update(float time) {
    // The leader is let go in each frame and held again below if he still has to wait, so no hold
    // outlasts its reason.
    ReleaseLeader();
    for (std::size_t i = 0; i < members.size(); ++i) {
        const dmShip* const record = GetRecord(i);
        if (record && !GetShip(i))
            FindShip(i);
        const bool isLost = !record || (GetShip(i) && GetShip(i)->IsExploded());
        if (isLost && i == 0)
            LoseLeader();
        else if (isLost)
            members[i] = {};
    }
    // Asked anew after the loop, because LoseLeader may have put another ship at place 0, or none.
    if (formation == None && GetLeader())
        KeepMembersBusy();
    if (formation != None && GetLeader() && !IsGrouped())
        WaitForMembers(time);
    else
        idle = 0;
}

// ---- Scripts

N5cHandle Wing::MakeEvent(const char* type) const {
    const N5cHandle event = ::MakeEvent(type);
    // Without a maker the event goes out with no wing in it.
    if (wingValueMaker)
        event.Member("wing").Set(wingValueMaker(const_cast<Wing&>(*this)));
    return event;
}

void Wing::Store(Storage& storage) const {
    // Writes a script that builds the wing again under the same number. Members A, a gap and B
    // give findObject of A, 0 and findObject of B, so the 0 keeps B at place 2. A ship that is
    // ending is written as a gap too.
    storage.WriteText("{\nvar w = scenario.wing({");
    for (std::size_t i = 0; i < members.size(); ++i) {
        storage.WriteText(i > 0 ? ", " : "");
        if (const dmShip* record = GetRecord(i); record && !(record->flags & dmLocationObject::Ending))
            storage.WriteText("scenario.findObject(")
                .WriteQuoted(record->Name.View(), '"', true)
                .WriteText(")");
        else
            storage.WriteText("0");
    }
    storage.Printf("},%u,true);w.regroup('%s');\n}\n", id, GetFormationName(formation));
}
