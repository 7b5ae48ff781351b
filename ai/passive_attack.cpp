#include "ai/passive_attack.h"

#include "ai/ai_ship.h"
#include "ai/gunnery.h"
#include "ai/task_makers.h"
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
    if (owner)
        GetShip().GetWeapons().StopAll();
}

void PassiveAttack::Load(const dmShip& record, std::uint32_t index) {
    AIShipTask::Load(record, index);
    const N5cHandle& parameters = record.AI[index].Parameters;
    if (parameters.HasMember("Target"))
        target = ObjectRefEx(record.location->FindObject(parameters.Member("Target").GetString().View()));
    if (parameters.HasMember("MissAngle"))
        missAngle = static_cast<float>(parameters.Member("MissAngle").GetNumber());
}

void PassiveAttack::Save(dmShip& record, std::uint32_t index) const {
    AIShipTask::Save(record, index);
    const N5cHandle& parameters = record.AI[index].Parameters;
    if (const dmLocationObject* known = target.GetRecord())
        parameters.Member("Target").Set(known->Name);
    parameters.Member("MissAngle").Set(missAngle);
}

void PassiveAttack::Complete(const char* reason) {
    const N5cHandle event = MakeShipEvent("PassiveAttack", GetShip());
    if (reason)
        event.Member("reason").Set(reason);
    GetShip().game.vm->PostEvent(event);
    GetShip().GetWeapons().StopAll();
    status = Completed;
}

bool PassiveAttack::Step() {
    Ship& ship = GetShip();
    target.Resolve();
    LiveObject* const object = target.GetObject();
    if (!object) {
        if (target.GetState() != ObjectRefEx::NotYetAlive)
            Complete(nullptr);
        return false;
    }
    const N5mVector way = (object->GetPosition() - ship.GetPosition()).ToFloat();
    TurnToward(way);
    owner->Decelerate();
    constexpr float least = 15, lost = 1500; // seconds, metres
    sinceWeapons += ship.game.clock.frameTime;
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
