/*
 * Decides for computer pilots whether their activated secondary weapons fire, and which group is
 * activated. AutoFire asks IsWorthFiring, which rules out shots that would pass the target and
 * weighs the rest by the factors of a strategy. The group methods pick one weapon, partly by
 * chance, and then switch the whole kind so that its group is active. That choice has to come
 * first, as weapons that aren't activated don't count in the decision.
 */
#include "engine/core/random.h"
#include "objects/multitarget_object.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "weaponry/weapons.h"

#include <algorithm>
#include <cmath>

// When computer pilots fire their secondary weapons, and which ones they choose.

namespace {

N5mVector GetVelocity(const LiveObject& object) {
    const auto* moving = dynamic_cast<const PhysicalObject*>(&object);
    return moving ? moving->GetVelocity() : N5mVector{};
}

N5mVector Along(const N5mVector& vector, const N5mVector& axis) {
    N5mVector part;
    return N5mVector::ProjectOnto(part, axis, vector);
}

bool FlipCoin() { return RandomNumber() % 2 == 0; }

} // namespace

void Weapons::AutoFire(LiveObject& target, int part, float aim, const WeaponStrategy& strategy) {
    if (!IsWorthFiring(target, part, aim, strategy))
        return StopKind(Weapon::Secondary);
    Fire(ShotTarget(&target, part), Weapon::Secondary);
    // Set back with the order, whether or not a shot has left, so the strategy's refreshTime term
    // begins again from nothing.
    sinceFired = 0;
}

bool Weapons::IsWorthFiring(LiveObject& target, int part, float aim, const WeaponStrategy& strategy) const {
    int count = 0;
    bool offAxis = true;
    float slowest = 0;
    for (const auto& weapon : weapons) {
        if (weapon->kind != Weapon::Secondary || !weapon->IsActivated())
            continue;
        // A single weapon that has to be pointed is enough to demand aim for all of them.
        offAxis &= weapon->CanFireOffAxis();
        // The first weapon sets the value and the later ones can only lower it; otherwise the 0 at
        // the start would always win.
        slowest = count++ > 0 ? std::min(slowest, weapon->GetShotSpeed()) : weapon->GetShotSpeed();
    }
    if (count == 0)
        return false;

    TVector<double> place = target.GetPosition();
    float radius = target.GetRadius();
    const MultitargetObject* const parts = target.GetMultitarget();
    // A part outside of the range, such as -1, means the object as a whole.
    if (parts && part >= 0 && part < parts->GetTargetCount()) {
        constexpr float least = 20; // metres: pilots don't take small parts for hard to hit
        const MultitargetObject::TargetPoint point = parts->GetTargetPoint(part);
        place = point.position;
        radius = std::max(point.radius, least);
    }

    const N5mQuaternion& orientation = owner.GetOrientation();
    const N5mVector toOwner = (owner.GetPosition() - place).ToFloat();
    const N5mVector toMuzzle = toOwner + ToWorld(orientation, GetAverageOrigin(Weapon::Secondary));
    const N5mVector ahead = ToWorld(orientation, GetAverageDirection(Weapon::Secondary));
    // The cross product with the weapons' direction, at length 1, is the distance at which their
    // line passes the target: with a radius of 20, a line that passes at 30 isn't worth a shot.
    if (!offAxis && Cross(toMuzzle, ahead).Length() > radius)
        return false;

    const N5mVector motion = GetVelocity(target) - GetVelocity(owner);
    // The signs of the strategy's factors decide what speaks for a shot and what against it. The
    // speed along the line to the owner enters as a length, so coming nearer and flying away count
    // alike.
    const float score = strategy.distance * toOwner.Length() + strategy.missAngle * aim +
                        strategy.speed * Along(motion, toOwner).Length() + strategy.size * radius +
                        strategy.refreshTime * sinceFired + strategy.weaponSpeed * slowest;
    constexpr float fastestAcross = 90; // metres per second
    // However high the score, a target that moves across the line to the muzzle at 90 or more
    // isn't fired at.
    return score > strategy.step && (motion - Along(motion, toMuzzle)).Length() < fastestAcross;
}

// ---- Groups

Weapon* Weapons::PickRandom(Weapon::Kind kind, const std::function<bool(Weapon&)>& accepts) const {
    // Each weapon that is accepted has one chance in two, and the first one is taken if every coin
    // fails. Of three, the first is thus picked in 5 of 8 cases, the second in 2, the third in 1.
    // Null means that none was accepted.
    Weapon* first = nullptr;
    for (const auto& weapon : weapons) {
        if (weapon->kind != kind || !accepts(*weapon))
            continue;
        if (FlipCoin())
            return weapon.get();
        if (!first)
            first = weapon.get();
    }
    return first;
}

// Switches the others of the kind off as well. Group 0 changes nothing.
void Weapons::ActivateGroup(Weapon::Kind kind, int group) {
    if (group != 0)
        ForEachOfKind(kind, [group](Weapon& weapon) { weapon.SetActivated(weapon.group == group); });
}

void Weapons::ActivateRandomGroup(Weapon::Kind kind) {
    if (const Weapon* picked = PickRandom(kind, [](Weapon&) { return true; }))
        ActivateGroup(kind, picked->group);
}

void Weapons::ActivateRandomGroupWeak(bool preferWeak, Weapon::Kind kind) {
    const Weapon* picked = nullptr;
    if (preferWeak)
        picked = PickRandom(kind, [](Weapon& weapon) {
            const dmWeaponInfo* info = weapon.GetInfo();
            return weapon.IsEnabled() && info && info->ShieldDamageFactor < 1;
        });
    // Without a wish for weak ones, or if none is enabled, the first weapon of the kind decides,
    // with no chance in it.
    for (std::size_t i = 0; !picked && i < weapons.size(); ++i)
        if (weapons[i]->kind == kind)
            picked = weapons[i].get();
    if (picked)
        ActivateGroup(kind, picked->group);
}

void Weapons::ActivateGroupByMask(unsigned targets, Weapon::Kind kind) {
    const Weapon* picked = PickRandom(kind, [targets](Weapon& weapon) {
        const dmWeaponInfo* info = weapon.GetInfo();
        return info && info->TargetType & targets;
    });
    // If no weapon suits the targets, the whole kind is switched off. One of group 0 is activated
    // alone, because that number doesn't tie weapons together.
    ForEachOfKind(kind, [picked](Weapon& weapon) {
        weapon.SetActivated(picked &&
                            (picked->group != 0 ? weapon.group == picked->group : &weapon == picked));
    });
}
