/*
 * Throws out decoys and tells the guided missiles that hunt the owner about each of them. Fire
 * sets a trigger, and while it is set Update launches another decoy whenever the pack is ready,
 * until StopFiring clears it. The weapon owns its decoys: it moves, slows and ages them, and
 * destroys them when their lifetime is over.
 */
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "weaponry/rockets.h"
#include "weaponry/weapons.h"

#include <algorithm>
#include <cmath>

struct CounterMissiles::Decoy final : LiveObject {
    explicit Decoy(GameScene& game)
        : LiveObject(game, nullptr, 100) {}
    N5mVector velocity;
    float age = 0;
};

// Constructor and destructor stand here because Decoy is complete only in this place, and
// destroying the owned decoys needs that.
CounterMissiles::CounterMissiles() = default;
CounterMissiles::~CounterMissiles() = default;

void CounterMissiles::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Weapon::Load(slot, type, withSound);
    pack.Load(type);
    lifetime = type.MaxLength;
    speed = type.Speed;
    if (withSound)
        sounds.Load(GetOwner(), type.Sound, 3, {300, 3000});
}

bool CounterMissiles::Fire(const ShotTarget& target) {
    if (!Weapon::Fire(target))
        return false;
    if (GetAmmo() <= 0) {
        ComplainEmpty(Empty);
        return false;
    }
    trigger = true;
    if (pack.IsReady())
        Launch();
    // True even if the pack wasn't ready: the trigger stays set, and Update launches later.
    return true;
}

bool CounterMissiles::StopFiring() {
    SetState(Idle);
    // Tells whether it was firing until now.
    return std::exchange(trigger, false);
}

void CounterMissiles::Launch() {
    constexpr std::size_t most = 50;
    if (GetAmmo() <= 0 && !IsRemote()) {
        return ComplainEmpty(Empty);
    }
    if (decoys.size() >= most)
        return SetStateFor(Refused, 0.6f);
    pack.TakeShot();
    LiveObject& owner = GetOwner();
    owner.OnSnareShot();
    NotifyFired();
    auto decoy = std::make_unique<Decoy>(owner.game);
    decoy->SetPosition(owner.GetPosition() + Widen(ToWorld(owner.GetOrientation(), GetMount().origin)));
    if (const auto* carrier = dynamic_cast<const PhysicalObject*>(&owner))
        decoy->velocity = carrier->GetVelocity();
    decoy->velocity += {0, 0, speed};
    sounds.Play(decoy->GetPosition());
    OnFired();
    SetState(Reloading);
    SetStateFor(JustFired, 0.6f);
    // Needs the decoy before it is moved into the list, since the local pointer is empty after
    // that.
    owner.NotifyGuidedMissiles(decoy.get(), 0.8f);
    decoys.push_back(std::move(decoy));
    if (GetAmmo() == 0 && !IsRemote())
        owner.OnWeaponEmptied(*this);
}

void CounterMissiles::Update() {
    Weapon::Update();
    const float time = GetFrameTime();
    pack.Update(time);
    if (trigger && pack.IsReady())
        Launch();
    for (const auto& decoy : decoys) {
        decoy->age += time;
        // As a power of the time, the slowing doesn't depend on the frame rate: after one second
        // about 0.78 of the velocity is left, in one step or in many.
        decoy->velocity *= std::pow(0.999f, 250 * time);
        decoy->SetPosition(decoy->GetPosition() + Widen(decoy->velocity * time));
    }
    std::erase_if(decoys, [&](const auto& decoy) { return decoy->age > lifetime; });
}

void CounterMissiles::Draw(DWORD, DrawExtra) {
    if (auto* ship = dynamic_cast<DynamicShip*>(&GetOwner()))
        for (const auto& decoy : decoys)
            ship->AddFlash(decoy->GetPosition(), 1, 4);
}
