/*
 * Holds what pilots' tasks have in common: access to the ship through the owner, the afterburner,
 * events for scripts and the record. Load() and Save() both go through Describe(), so one
 * description serves both directions.
 */
#include "ai/ai_ship_task.h"

#include "ai/ai_ship.h"
#include "ai/task_record.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/physics/physical_object.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "world/ship.h"

namespace {

// Indexed by the status, so the order must match the enum.
constexpr const char* StatusNames[] = {"Active", "Suspended", "Completed"};
constexpr float FullAfterburner = 0.9f; // enough to begin with

} // namespace

Ship& AIShipTask::GetShip() const { return owner->ship; }

void AIShipTask::Finish() {
    if (listener)
        listener->OnTaskFinished(*this);
}

void AIShipTask::SetAfterburnerWanted(bool wanted) {
    afterburnerWanted = wanted;
    // Below this charge the wish is only remembered, and KeepAfterburner() switches on later. A
    // task that isn't in a list yet has no owner.
    if (owner && (!wanted || owner->ship.afterburnerCharge > FullAfterburner))
        owner->ship.SetAfterburner(wanted);
}

// Between the two limits nothing changes: at a charge of 0.5 a burning one burns on down to 0.01,
// and one that is off waits for 0.9.
void AIShipTask::KeepAfterburner() {
    constexpr float empty = 0.01f;
    Ship& ship = owner->ship;
    if (afterburnerWanted && ship.afterburnerCharge < empty)
        ship.SetAfterburner(false);
    else if (afterburnerWanted && ship.afterburnerCharge > FullAfterburner)
        ship.SetAfterburner(true);
}

void AIShipTask::Post(const char* event, const char* reason) const {
    const N5cHandle posted = MakeShipEvent(event, GetShip());
    if (reason)
        posted.Member("reason").Set(reason);
    GetShip().game.vm->PostEvent(posted);
}

bool AIShipTask::Skips(Collidable& collidable) {
    const int group = GetShip().GetPhysicalGroup();
    const auto* body = dynamic_cast<PhysicalObject*>(&collidable);
    const auto* object = dynamic_cast<LiveObject*>(&collidable);
    return (group != PhysicalObject::NoGroup && body && body->GetPhysicalGroup() == group) ||
           (object && FilterTaskObject(*object));
}

void AIShipTask::Load(const dmShip& record, std::uint32_t index) {
    TaskRecord from(TaskRecord::Read, record, record.AI[index].Parameters);
    Describe(from);
}

void AIShipTask::Save(dmShip& record, std::uint32_t index) {
    dmShip::AI_Element& element = record.AI[index];
    // A fresh table, so that no old parameters stay behind.
    element = {GetTypeName(), N5cHandle::New<N5cTable>()};
    TaskRecord into(TaskRecord::Write, record, element.Parameters);
    Describe(into);
}

void AIShipTask::Describe(TaskRecord& record) {
    N5String state = StatusNames[status];
    record("Status", state);
    // An unknown state counts as completed.
    status = state == "Active" ? Active : state == "Suspended" ? Suspended : Completed;
    double order = priority; // -1 is the highest
    record.Within("Priority", order, -1e15, 1e15);
    // Goes through a signed integer because a negative double can't be converted straight to an
    // unsigned one: -1 becomes 4294967295, which sorts before all others. The limits keep the
    // value within 64 bits.
    priority = static_cast<std::uint32_t>(static_cast<std::int64_t>(order));
}
