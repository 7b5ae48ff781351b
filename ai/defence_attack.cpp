/*
 * Keeps a ship beside the one it protects and passes control to the inherited attack once there is
 * an attacker near enough to fight. A frame looks up the protected object, makes sure the ship has
 * a place, then either flies to that place or runs the base class's step. The base class keeps the
 * target but asks back here whom to take, so escorting and fighting share one choice. The task
 * completes when the protected object is neither present nor still to come.
 */
#include "ai/defence_attack.h"

#include "ai/ai_ship.h"
#include "ai/target_choice.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>

void DefenceAttack::Describe(TaskRecord& record) {
    DiscreteAttack::Describe(record);
    record("Protected", escorted);
    record.Rare("Displacement", place);
    // This also bounds what was just read: a negative number becomes 0, and Step then looks for a
    // place.
    place = std::clamp(place, 0, 1000);
}

std::string DefenceAttack::GetDebugText() const {
    return "/Defend" + (GetTarget() ? DiscreteAttack::GetDebugText() : std::string("\n"));
}

// Behind the last of those who escort the same.
void DefenceAttack::FindPlace() {
    // Gaps aren't filled: with places 1 and 3 taken, the next is 4. Tasks still at 0 don't count.
    int last = 0;
    for (const DiscreteAttack* attack : AllCollection<DiscreteAttack>::Array)
        if (const auto* other = dynamic_cast<const DefenceAttack*>(attack);
            other && other != this && other->escorted.GetObject() == escorted.GetObject())
            last = std::max(last, other->place);
    place = last + 1;
}

LiveObject* DefenceAttack::SelectTarget(bool& decided) {
    constexpr float reach = 10000; // metres
    // An empty answer counts too, so UpdateTarget drops the present target when no attacker is
    // found.
    decided = true;
    const TargetChoice choice(GetShip());
    LiveObject* const found =
        escorted.GetObject() ? choice.FindAttackerOf(*escorted.GetObject(), reach) : nullptr;
    return found ? found : choice.FindAttackerOf(GetShip(), reach);
}

bool DefenceAttack::Step() {
    constexpr float farthest = 20000, checkTime = 5; // metres, seconds
    Ship& ship = GetShip();
    LetGunnersFight();
    escorted.Resolve();
    const LiveObject* const friendly = escorted.GetObject();
    if (!friendly) {
        if (escorted.GetState() != ObjectRefEx::NotYetAlive) {
            ship.game.vm->PostEvent(MakeShipEvent("DefenceAttack", ship));
            status = Completed;
        }
        return false;
    }
    if (place == 0)
        FindPlace();
    // More than 20 km from the protected one the ship turns back, even if it still has a target.
    if (!GetTarget() || (ship.GetPosition() - friendly->GetPosition()).Length() > farthest) {
        Escort();
        return false;
    }
    sinceCheck += ship.game.clock.frameTime;
    if (sinceCheck > checkTime) {
        sinceCheck = 0;
        auto* const attacker = dynamic_cast<Ship*>(GetTarget());
        // Whoever attacks only the escort fails this test too, so an attacker of the protected one
        // can replace him at the next check.
        if (!attacker || !TargetChoice(ship).IsAttacking(*attacker, *friendly))
            UpdateTarget();
    }
    return DiscreteAttack::Step();
}

// Needs a protected object that exists; Step returns earlier without one.
TVector<double> DefenceAttack::GetPlace() const {
    const LiveObject& friendly = *escorted.GetObject();
    const auto number = static_cast<float>(place);
    // These are the axes of the protected one, so the place turns with it: number 2 is 400 m to
    // the side and 600 m ahead.
    const N5mVector offset = ToWorld(friendly.GetOrientation(), {200 * number, 0, 300 * number});
    TVector<double> point = friendly.GetPosition() + Widen(offset);
    constexpr float low = 700, higher = 500; // metres: escorts stay above the hills
    if (const auto* leader = dynamic_cast<const Ship*>(&friendly); leader && leader->altitude < low)
        point += Widen(leader->GetWayUp() * higher);
    return point;
}

void DefenceAttack::Escort() {
    constexpr float lookTime = 0.2f; // seconds between two looks for attackers
    Ship& ship = GetShip();
    sinceLook += ship.game.clock.frameTime;
    // A target found here is fought from the next frame on; this one still flies to the place.
    if (sinceLook > lookTime) {
        sinceLook = 0;
        UpdateTarget();
    }
    ship.GetWeapons().StopAll();

    const N5mVector offset = (GetPlace() - ship.GetPosition()).ToFloat();
    const auto* leader = dynamic_cast<const Ship*>(escorted.GetObject());
    const float itsSpeed = leader ? leader->GetSpeed() : 0;
    if (itsSpeed < 10 && offset.Length() < (leader ? 500 : 50))
        return owner->Decelerate(false);

    // To where the place will be in some seconds: once there, it flies as fast as the other, the same way.
    constexpr float soon = 3;
    // With a leader at 100 m/s and the escort exactly in place, the aim lies 300 m ahead. If all
    // of that is clear, the escort brakes above 100 m/s and speeds up otherwise.
    const N5mVector aim = leader ? offset + leader->GetVelocity() * soon : offset;
    const Way way = FlyToward(aim, aim.Length());
    TurnToward(way.heading);
    ship.preciseTurning = true;
    SetAfterburnerWanted(offset.Length() > 2000);
    const ShipEngine& orbital = ship.GetEngine(FwdOrbital);
    // Only the speed above the leader's has to be shed. Without any, the orbital engine is wanted
    // when more than 4000 m are clear.
    const float stopping = orbital.acceleration * std::max(orbital.current - itsSpeed, 0.0f);
    const bool hurries = stopping * ship.GetEnvironment().spaceFactor + 4000 < way.clearance;
    const bool isTooFast = ship.GetSpeed() * soon > way.clearance;
    ship.RequestEngine(FwdPlanetary, !isTooFast);
    ship.RequestEngine(RevPlanetary, isTooFast);
    ship.RequestEngine(FwdOrbital, hurries && !isTooFast);
    ship.RequestEngine(RevOrbital, !hurries);
}

std::unique_ptr<AIShipTask> MakeDefend(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<DefenceAttack>(priority, listener);
}
