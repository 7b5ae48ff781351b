/*
 * Turns a braking ship toward one target and fires its primary weapons with a deliberate error.
 * Step looks the target up, steers, now and then changes the group of weapons, and then either
 * gives the target up or calls Shoot. Weapons are stopped on completion and again on destruction,
 * so none goes on firing after the task.
 */
#include "ai/passive_attack.h"

#include "ai/ai_ship.h"
#include "ai/gunnery.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "engine/core/random.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "weaponry/weapons.h"
#include "world/location.h"
#include "world/ship.h"

PassiveAttack::~PassiveAttack() {
    // Without an owner there is no ship whose weapons could be stopped.
    if (owner)
        GetShip().GetWeapons().StopAll();
}

void PassiveAttack::Describe(TaskRecord& record) {
    AIShipTask::Describe(record);
    record("Target", target);
    record("MissAngle", missAngle);
}

void PassiveAttack::Complete(const char* reason) {
    Post("PassiveAttack", reason);
    GetShip().GetWeapons().StopAll();
    status = Completed;
}

bool PassiveAttack::Step() {
    Ship& ship = GetShip();
    target.Resolve();
    LiveObject* const object = target.GetObject();
    if (!object) {
        // A target that is not yet alive is waited for; in any other state without an object the
        // task ends.
        if (target.GetState() != ObjectRefEx::NotYetAlive)
            Complete(nullptr);
        return false;
    }
    const N5mVector way = (object->GetPosition() - ship.GetPosition()).ToFloat();
    TurnToward(way);
    owner->Decelerate();
    constexpr float least = 15, lost = 1500; // seconds, metres
    sinceWeapons += ship.game.clock.frameTime;
    // The chance in each step grows by a tenth per second after the fifteenth: 5 percent at 15.5
    // s, certain past 25 s.
    if (sinceWeapons > least && (sinceWeapons - least) * 0.1f > RandomFraction()) {
        ship.GetWeapons().ActivateRandomGroup(Weapon::Primary);
        sinceWeapons = 0;
    }
    if (object->IsStealthed() && way.Length() > lost)
        Complete("LostTarget");
    else
        Shoot(*object, way);
    return false;
}

void PassiveAttack::Shoot(const LiveObject& object, const N5mVector& way) {
    Ship& ship = GetShip();
    Weapons& weapons = ship.GetWeapons();
    weapons.SetTargetAll(target.GetObject());
    const float distance = way.Length();
    // Measured to the target's edge and with a fifth of the range in reserve: range 1000 m and
    // radius 50 m let it fire below 850 m.
    if (!IsInView(ToBody(ship.GetOrientation(), way)) ||
        0.8f * weapons.GetMaxRange(Weapon::Primary) <= distance - object.GetRadius())
        return weapons.StopAll();
    const N5mVector offset = GetLead(ship, object, distance) + DrawMiss(missAngle, distance);
    weapons.Fire(ShotTarget(object.GetPosition() + Widen(offset)), Weapon::Primary);
    target.GetObject()->OnUnderAttack(ship);
}

std::unique_ptr<AIShipTask> MakePassiveAttack(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<PassiveAttack>(priority, listener);
}
