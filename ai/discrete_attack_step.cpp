#include "ai/ai_ship.h"
#include "ai/discrete_attack.h"
#include "ai/gunnery.h"
#include "ai/target_choice.h"
#include "engine/core/random.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "weaponry/laser.h"
#include "weaponry/rocket_proxy.h"

#include <algorithm>
#include <cmath>

// A frame of an attack: the target, the weapons, the moves, and what keeps the ship whole meanwhile.

namespace {

constexpr float Horizon = 5; // seconds for which a pilot looks ahead

bool FliesWithOrbitalEngine(const LiveObject& object) {
    const auto* ship = dynamic_cast<const DynamicShip*>(&object);
    return ship && ship->IsLoaded() && ship->GetEngine(FwdOrbital).GetThrustFraction() > 0.0001f;
}

N5mVector GetNose(const Ship& ship) { return ToWorld(ship.GetOrientation(), {0, 0, 1}); }

// A ship that stands still is hit more surely than one that flies. The part of the miss that is left.
float GetMissShare(const LiveObject& target) {
    constexpr float standing = 0.75f, fast = 100; // metres per second
    const auto* const ship = dynamic_cast<const Ship*>(&target);
    return ship ? std::lerp(standing, 1.0f, std::min(ship->GetSpeed() / fast, 1.0f)) : 1;
}

} // namespace

// Where the target is, as the pilot sees it.
struct DiscreteAttack::Aim {
    TVector<double> point; // that he aims at
    float radius = 0;      // of the target
    float range = 0;       // metres, for weapons
};

bool DiscreteAttack::Step() {
    Ship& ship = GetShip();
    const float time = ship.game.clock.frameTime;
    isSteered = false;
    LetGunnersFight();
    ship.GetWeapons().StopKind(Weapon::Secondary);
    if (IsTargetLost() && !FindNewTarget(time))
        return false;
    sincePlan += time;
    if (const AttackTable::Level* level = GetLevel(); level && sincePlan > level->RefreshTime) {
        maneurs->DropAll();
        sincePlan = 0;
        UpdateTarget();
        if (IsTargetLost())
            return false;
    }
    static const AttackTable::Level unskilled;
    const AttackTable::Level& level = GetLevel() ? *GetLevel() : unskilled;

    ChooseWeapons(time);
    ChooseTargetPoint();
    const Aim aim = LookAtTarget();
    LockMissiles(aim);
    Shoot(aim, level);
    maneurs->Step(GetTime());
    if (!isSteered)
        KeepCourse();
    if (situation.d < aim.radius + 2000)
        LimitSpeed(aim, level.SpeedLimit);
    KeepClearOfTarget(aim);
    KeepAboveGround();
    return false;
}

float DiscreteAttack::GetLeastSpeed() const { return 0.2f * GetShip().GetEngine(FwdPlanetary).maximum; }

// ---- Weapons

// From time to time he takes other ones.
void DiscreteAttack::ChooseWeapons(float time) {
    constexpr float least = 15; // seconds
    sinceWeapons += time;
    if (sinceWeapons <= least || (sinceWeapons - least) * 0.1f <= RandomFraction())
        return;
    sinceWeapons = 0;
    targetPoint = MultitargetObject::None;
    const ObjectKind kind = target->GetDescription()->kind;
    Weapons& weapons = GetShip().GetWeapons();
    weapons.ActivateRandomGroupWeak(target->IsShieldOn(), Weapon::Primary);
    weapons.ActivateGroupByMask(kind == ObjectKind::Station ? 2
                                : kind == ObjectKind::Ship  ? 1
                                                            : 4,
                                Weapon::Secondary);
}

void DiscreteAttack::ChooseTargetPoint() {
    const MultitargetObject* const parts = target->GetMultitarget();
    if (!parts || parts->GetTargetCount() == 0 || targetPoint != MultitargetObject::None)
        return;
    const int group =
        system.IsEmpty() ? MultitargetObject::AnyGroup : parts->GetTargetGroupByName(system.View());
    targetPoint = parts->FindTargetInDirection(GetShip().GetPosition(), GetNose(GetShip()), group);
}

TVector<double> DiscreteAttack::GetAimPoint() const {
    const MultitargetObject* const parts = target->GetMultitarget();
    return parts && targetPoint >= 0 && targetPoint < parts->GetTargetCount()
               ? parts->GetTargetPoint(targetPoint).position
               : target->GetPosition();
}

DiscreteAttack::Aim DiscreteAttack::LookAtTarget() {
    Ship& ship = GetShip();
    const Aim aim{GetAimPoint(), target->GetRadius(), ship.GetWeapons().GetMaxRange(Weapon::Primary)};
    const N5mVector way = (aim.point - ship.GetPosition()).ToFloat(), direction = WithLength(way, 1);
    const N5mVector fromTarget = ToBody(target->GetOrientation(), -direction);
    const N5mVector fromShip = ToBody(ship.GetOrientation(), direction);
    situation.d = std::max(way.Length() - aim.radius, 1.0f);
    situation.to = fromTarget.z;
    situation.so = fromShip.z;
    situation.wd = aim.range > situation.d;
    situation.inTargetView = IsInView(fromTarget);
    situation.inAiView = IsInView(fromShip);
    return aim;
}

void DiscreteAttack::LockMissiles(const Aim& aim) {
    Ship& ship = GetShip();
    Weapons& weapons = ship.GetWeapons();
    if (!situation.inAiView || 2 * weapons.GetMaxRange(Weapon::Secondary) <= situation.d - aim.radius ||
        target->IsStealthed())
        weapons.StopLockSecondary(false);
    else if (weapons.StartLockSecondary())
        target->OnUnderAttack(ship);
    weapons.SetTargetAll(target);
}

// Some beams take the power from a photon engine that runs. Chosen or not, they do it then.
bool DiscreteAttack::ShootAtEngine() {
    if (!FliesWithOrbitalEngine(*target))
        return false;
    Weapons& weapons = GetShip().GetWeapons();
    bool fired = false;
    for (int i = 0; i < weapons.Count(); ++i) {
        auto* const beam = dynamic_cast<AntiPhoton*>(&weapons[i]);
        if (!beam)
            continue;
        const bool chosen = beam->IsActivated();
        beam->SetActivated(true);
        fired |= beam->Fire(ShotTarget(target));
        beam->SetActivated(chosen);
    }
    return fired;
}

void DiscreteAttack::Shoot(const Aim& aim, const AttackTable::Level& level) {
    Weapons& weapons = GetShip().GetWeapons();
    const bool usesBeam = ShootAtEngine();
    const float away = situation.d - aim.radius;
    constexpr float close = 1000, ahead = 0.5f; // metres, a cosine
    const bool inSight = situation.so > fireCosine;
    const bool inRange = away < close || (0.8f * aim.range > away && !target->IsStealthed());
    if (inSight && inRange) {
        weapons.Fire(ShotTarget(PickPoint(aim, level)), Weapon::Primary);
        target->OnUnderAttack(GetShip());
    }
    constexpr float degrees = 0.017453292f;
    if (!usesBeam && (inSight ? inRange : situation.so > ahead))
        weapons.AutoFire(*target, targetPoint, std::atan(level.MissFactor * degrees), level.strategy);
    if (!inSight || !inRange)
        weapons.StopKind(Weapon::Primary);
}

// Ahead of what moves, and beside it by as much as he is a bad shot. Rockets are small enough as they are.
TVector<double> DiscreteAttack::PickPoint(const Aim& aim, const AttackTable::Level& level) const {
    N5mVector offset = GetLead(GetShip(), *target, situation.d);
    if (!dynamic_cast<const RocketProxy*>(target.Get()))
        offset += DrawMiss(level.MissFactor * GetMissShare(*target), situation.d);
    const MultitargetObject* const parts = target->GetMultitarget();
    if (parts && targetPoint >= 0 && targetPoint < parts->GetTargetCount())
        offset += DrawDirection() * (RandomFraction() * parts->GetTargetPoint(targetPoint).radius);
    return aim.point + Widen(offset);
}

// ---- The ship

// Straight on, unless something is in the way.
void DiscreteAttack::KeepCourse() {
    Ship& ship = GetShip();
    const N5mVector path = ship.GetVelocity() * Horizon;
    const float length = path.Length();
    if (length < 1)
        return;
    const Way way = FlyToward(path, length);
    if (length <= way.clearance + 1)
        return;
    owner->helm.Turn(way.heading, Helm::Collision);
    if (way.heading.DotWith(GetNose(ship)) > 0)
        SetAfterburnerWanted(false);
}

// Those who fly across the target's way go slowly, so that they can turn after it.
void DiscreteAttack::LimitSpeed(const Aim& aim, float speedLimit) {
    Ship& ship = GetShip();
    const auto* moving = dynamic_cast<const PhysicalObject*>(target.Get());
    const N5mVector course = moving ? moving->GetVelocity() : (aim.point - ship.GetPosition()).ToFloat();
    const float along = std::abs(WithLength(ship.GetVelocity(), 1).DotWith(WithLength(course, 1)));
    const float least = speedLimit + along * (1 - speedLimit);
    const float limit = least + (1 - least) * situation.d / (aim.radius + 2000);
    bool tooFast = false;
    for (const int channel : {FwdOrbital, FwdPlanetary}) {
        const float thrust = ship.GetEngine(channel).GetThrustFraction();
        if (thrust > 0.9f * limit)
            ship.RequestEngine(channel, false);
        tooFast |= thrust > limit;
    }
    if (tooFast)
        ship.Decelerate();
}

void DiscreteAttack::KeepClearOfTarget(const Aim& aim) {
    Ship& ship = GetShip();
    const N5mVector way = (target->GetPosition() - ship.GetPosition()).ToFloat();
    const auto* moving = dynamic_cast<const PhysicalObject*>(target.Get());
    const N5mVector closing = moving ? ship.GetVelocity() - moving->GetVelocity() : ship.GetVelocity();
    const float speed = closing.Length(), room = aim.radius + ship.GetRadius();
    constexpr float margin = 300, dodgeTime = 1; // metres, seconds
    const float reach = std::max(aim.radius + margin, speed * dodgeTime);
    if (way.Length() >= reach || speed < 1)
        return;
    const N5mVector course = WithLength(closing, 1);
    const float ahead = way.DotWith(course); // to where the two pass each other
    const N5mVector aside = course * ahead - way;
    if (ahead <= 0 || aside.Length() >= 2 * room || ahead - room > speed * Horizon)
        return;
    const N5mVector away =
        aside.Length() > 0.001f ? WithLength(aside, 1) : ToWorld(ship.GetOrientation(), {1, 0, 0});
    owner->helm.Turn(GetNose(ship) + away * std::min((2 * room - aside.Length()) / ahead, 1.0f),
                     Helm::Collision);
    if (ahead < speed * dodgeTime) { // too near for the nose alone
        constexpr float jolt = 50;   // metres per second
        ship.AddWorldForceAtPoint(away * (jolt * ship.GetMass()), {});
    } else if (ship.GetSpeed() > GetLeastSpeed()) {
        ship.Decelerate();
    } else {
        ship.Accelerate(false);
    }
    if (way.Length() < aim.radius && way.Length() > 0)
        ship.SetPosition(target->GetPosition() - Widen(WithLength(way, aim.radius)));
}

// He comes down as far as his target does, and a little above it may point his nose at it. Else whoever flies
// low, or stands on the ground, would be safe there.
void DiscreteAttack::KeepAboveGround() {
    Ship& ship = GetShip();
    TarnLocation* const place = ship.game.starSystem.get();
    const float air = ship.GetEnvironment().atmosphereFactor;
    float enough = (air + 1) * 800, least = air * 150 + 100; // metres
    if (place && target && ship.altitude < enough) {
        constexpr float lowest = 50, room = 250;
        const float height = place->SurfaceDistance(target->GetPosition(), nullptr);
        least = std::clamp(height, lowest, least);
        enough = std::min(least + room, enough);
    }
    owner->helm.StayAbove(least, enough);
    constexpr float rising = 40; // metres per second, also for those who dive
    const float rise =
        std::min(least - ship.altitude, (ship.GetSpeed() + rising) * ship.game.clock.frameTime);
    if (rise > 0)
        ship.SetPosition(ship.GetPosition() + Widen(ship.GetWayUp() * rise));
}
