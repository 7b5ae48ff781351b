/*
 * Passes the owner's wishes, such as updates, drawing, firing, locking and power, on to the
 * weapons of the set, and sums up their range, shot speed, mounts and mass. Calls for one kind go
 * through ForEachOfKind; ranges, averages and locking go through ForActivated, which also leaves
 * out weapons that aren't activated. The selected weapon is kept as an index, which GetCurrent
 * checks against the count.
 */
#include "weaponry/weapons.h"

#include "objects/game_scene.h"
#include "objects/live_object.h"

#include <algorithm>

// ---- The weapons

int Weapons::IndexOf(const Weapon& weapon) const {
    // Compares addresses, so an equal weapon of another set isn't found.
    const auto found = std::ranges::find(weapons, &weapon, &std::unique_ptr<Weapon>::get);
    return found != weapons.end() ? static_cast<int>(found - weapons.begin()) : -1;
}

Weapon* Weapons::FindByDescription(int portNumber) const {
    // Weapons without a slot are passed over.
    for (const auto& weapon : weapons)
        if (const ShipWeapon* slot = weapon->GetSlot(); slot && slot->PortNumber == portNumber)
            return weapon.get();
    return nullptr;
}

// The index is 0 after Clear, so an empty set must be caught here.
Weapon* Weapons::GetCurrent() const { return current < Count() ? &(*this)[current] : nullptr; }

Weapon* Weapons::SelectWeapon(int index) {
    if (index < 0 || index >= Count())
        return nullptr;
    // Choosing the current weapon again doesn't interrupt its fire.
    if (index != current && GetCurrent())
        GetCurrent()->StopFiring();
    current = index;
    return GetCurrent();
}

// ---- Every frame

void Weapons::Update() {
    sinceFired += owner.game.clock.frameTime;
    for (const auto& weapon : weapons)
        weapon->Update();
}

void Weapons::DrawAll(DWORD flags, DrawExtra extra) {
    for (const auto& weapon : weapons)
        weapon->Draw(flags, extra);
}

void Weapons::DrawModels() {
    for (const auto& weapon : weapons)
        weapon->DrawModel();
}

void Weapons::BindToModel(N5tNode* model) {
    for (const auto& weapon : weapons)
        weapon->BindToModel(model);
}

// ---- Firing

void Weapons::Fire(const ShotTarget& target, Weapon::Kind kind, int specialIndex) {
    ForEachOfKind(kind, [&](Weapon& weapon) {
        // The index matters for special weapons alone. Activation isn't looked at here; the call
        // reaches all weapons of the kind.
        if (kind != Weapon::Special || weapon.specialIndex == specialIndex)
            weapon.Fire(target);
    });
}

void Weapons::StopKind(Weapon::Kind kind) {
    ForEachOfKind(kind, [](Weapon& weapon) { weapon.StopFiring(); });
}

void Weapons::StopSpecial(int specialIndex) {
    ForEachOfKind(Weapon::Special, [&](Weapon& weapon) {
        if (weapon.specialIndex == specialIndex)
            weapon.StopFiring();
    });
}

void Weapons::StopAll() {
    if (owner.IsLoading()) // on another thread, which makes them
        return;
    for (const auto& weapon : weapons)
        weapon->StopFiring();
}

void Weapons::SetTargetAll(LiveObject* target) {
    for (const auto& weapon : weapons)
        weapon->SetTarget(target);
}

bool Weapons::StartLockSecondary() {
    bool any = false;
    // The operator |= has no short cut, so StartLock is called on all of them even after one has
    // begun.
    ForActivated(Weapon::Secondary, [&](Weapon& weapon) { any |= weapon.StartLock(); });
    return any;
}

void Weapons::StopLockSecondary(bool force) {
    ForActivated(Weapon::Secondary, [force](Weapon& weapon) { weapon.StopLock(force); });
}

void Weapons::SetPowerFactor(float factor) {
    // Kept as well as passed on, because Add gives it to weapons that are loaded later.
    powerFactor = factor;
    for (const auto& weapon : weapons)
        weapon->SetPowerFactor(factor);
}

// ---- For pilots

float Weapons::GetMaxRange(Weapon::Kind kind) const {
    float range = 0;
    ForActivated(kind, [&](Weapon& weapon) { range = std::max(range, weapon.GetRange()); });
    return range;
}

namespace {

// A running mean for numbers and vectors. With no values Get returns the empty sum and avoids a
// division by zero.
template <class Value>
struct Mean {
    Value sum{};
    int count = 0;

    void Add(const Value& value) {
        sum = sum + value;
        ++count;
    }
    Value Get() const { return count > 0 ? sum * (1.0f / static_cast<float>(count)) : sum; }
};

} // namespace

float Weapons::GetAverageShotSpeed(Weapon::Kind kind) const {
    Mean<float> speed;
    ForActivated(kind, [&](Weapon& weapon) { speed.Add(weapon.GetShotSpeed()); });
    return speed.Get();
}

N5mVector Weapons::GetAverageOrigin(Weapon::Kind kind) const {
    Mean<N5mVector> origin;
    ForActivated(kind, [&](Weapon& weapon) { origin.Add(weapon.GetMount().origin); });
    return origin.Get();
}

// The mean isn't normalised: (1, 0, 0) and (0, 1, 0) give (0.5, 0.5, 0), which is about 0.71 long,
// and opposite directions cancel out.
N5mVector Weapons::GetAverageDirection(Weapon::Kind kind) const {
    Mean<N5mVector> direction;
    ForActivated(kind, [&](Weapon& weapon) { direction.Add(weapon.GetMount().direction); });
    return direction.Get();
}

// All weapons weigh, activated or not, so this doesn't go through ForActivated.
float Weapons::GetTotalMass() const {
    float mass = 0;
    for (const auto& weapon : weapons)
        mass += weapon->GetMass();
    return mass;
}
