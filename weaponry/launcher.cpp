#include "weaponry/launcher.h"

#include "effects/effect_scene.h"
#include "effects/mega_explosion.h"
#include "engine/core/random.h"
#include "engine/render/resource_cache.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "ships/ship.h"
#include "weaponry/splash.h"
#include "weaponry/weapons.h"

#include <algorithm>

void Launcher::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Weapon::Load(slot, type, withSound);
    pack.Load(type);
    range = type.MaxLength;
    speed = type.Speed;
    smoke = LoadEffectTexture(type.TextureName.CharPtr());
    if (!type.Model.IsEmpty())
        body = ResourceCache::Instance().AcquireModel(type.Model.CharPtr());
    if (withSound)
        sounds.Load(GetOwner(), type.Sound, 5);
}

Launcher::~Launcher() {
    if (body)
        ResourceCache::Instance().ReleaseModel(body);
}

TVector<double> Launcher::GetMuzzle() const {
    return GetOwner().GetPosition() + Widen(ToWorld(GetOwner().GetOrientation(), GetMuzzlePoint()));
}

// ---- Firing

bool Launcher::Fire(const ShotTarget& target) {
    if (!Weapon::Fire(target))
        return false;
    if (GetAmmo() <= 0) {
        GetOwner().OnWeaponEmpty(*this);
        SetStateFor(Empty, 0.6f);
        return false;
    }
    aim = target;
    if (!MayLaunch(target)) {
        SetStateFor(Refused, 0.6f);
        return true;
    }
    trigger = true;
    if (pack.IsReady())
        Launch();
    return true;
}

void Launcher::FireRemote(const ShotTarget& target) {
    aim = target;
    Launch();
}

void Launcher::Launch() {
    if (GetAmmo() <= 0 && !IsRemote()) {
        GetOwner().OnWeaponEmpty(*this);
        return SetStateFor(Empty, 0.6f);
    }
    if (missiles.size() >= GetMost())
        return SetStateFor(Refused, 0.6f);
    pack.TakeShot();
    NotifyFired();

    Missile missile;
    const N5mQuaternion& orientation = GetOwner().GetOrientation();
    missile.place = missile.lookedAt = missile.start = GetMuzzle();
    missile.direction = ToWorld(orientation, GetMount().direction);
    if (const auto* carrier = dynamic_cast<const PhysicalObject*>(&GetOwner()))
        missile.drift = carrier->GetVelocity();
    missile.target = aim;
    missile.phase = RandomNumber() % 3;
    if (smoke)
        missile.trail = std::make_unique<RocketTrace>(smoke);
    Begin(missile);
    missiles.push_back(std::move(missile));
    sounds.Play(GetMuzzle());

    OnFired(); // which counts it
    SetState(Reloading);
    SetStateFor(JustFired, 0.6f);
    if (GetAmmo() == 0 && !IsRemote())
        GetOwner().OnWeaponEmptied(*this);
}

// ---- On their way

bool Launcher::LookForHit(Missile& missile, const Collidable*& struck) {
    RayHit hit;
    hit.duration = std::exchange(missile.unseen, 0.0f);
    auto* self = dynamic_cast<Collidable*>(&GetOwner());
    if (!GetWeapons().TestShotCollision(missile.lookedAt, missile.place, hit, self, missile.target.object,
                                        AllCollisionKinds)) {
        const bool passed = HasPassedEnemy(missile);
        missile.lookedAt = missile.place;
        return passed;
    }
    missile.place = hit.point;
    struck = hit.collidable;
    GetWeapons().ApplyHit(*this, hit, missile.lookedAt, 1);
    return true;
}

// It is out of the list before its splash hits others: what explodes there may ask for it.
void Launcher::Explode(std::size_t index, const Collidable* struck) {
    Missile gone = std::move(missiles[index]);
    if (index + 1 < missiles.size())
        missiles[index] = std::move(missiles.back());
    missiles.pop_back();
    OnGone(gone);
    if (gone.trail && gone.trail->CountSegments() > 0)
        oldTrails.push_back(std::move(gone.trail));
    MegaExplosion::Start(GetOwner().game, gone.place, GetExplosionSize(), gone.drift, 2);
    SplashDamage(*this, gone.place, struck);
}

void Launcher::MoveMissiles(float time) {
    for (std::size_t i = 0; i < missiles.size();) {
        Missile& missile = missiles[i];
        missile.age += time;
        missile.unseen += time;
        const TVector<double> before = missile.place;
        const bool flies = Fly(missile, time);
        missile.travelled += static_cast<float>((missile.place - before).Length());
        const bool ends = !flies || missile.travelled > range;
        const bool looks = ends || LooksAlways(missile) ||
                           GetOwner().game.clock.ticks % 3 == static_cast<std::uint32_t>(missile.phase);
        const Collidable* struck = nullptr;
        if ((looks && LookForHit(missile, struck)) || ends)
            Explode(i, struck);
        else
            ++i;
    }
}

void Launcher::Update() {
    Weapon::Update();
    const float time = GetFrameTime();
    pack.Update(time);
    MoveMissiles(time);
    UpdateTrails(time);
    if (!pack.IsReady())
        return;
    if (!trigger) {
        pack.Rest();
        SetState(Idle);
    } else if (MayLaunch(aim)) {
        Launch();
    }
}

void Launcher::UpdateTrails(float time) {
    constexpr float clear = 100; // metres from the carrier
    for (const Missile& missile : missiles) {
        if (!missile.trail)
            continue;
        if (missile.travelled > clear)
            missile.trail->AddPoint(
                missile.place - Widen(missile.direction * 5),
                std::min({1.0f, missile.speed * 0.01f, (missile.travelled - clear) * 0.01f}));
        missile.trail->Update(time);
    }
    for (const auto& trail : oldTrails)
        trail->Update(time);
    std::erase_if(oldTrails, [](const auto& trail) { return trail->CountSegments() == 0; });
}

// ---- Drawing, in the owner's frame

void Launcher::Draw(const Missile& missile) const {
    const N5mQuaternion& orientation = GetOwner().GetOrientation();
    const N5mVector ahead = ToBody(orientation, missile.direction);
    const N5mVector side =
        WithLength(Cross(std::abs(ahead.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{1, 0, 0}, ahead), 1);
    const WorldPlace place({side, Cross(ahead, side), ahead,
                            ToBody(orientation, (missile.place - GetOwner().GetPosition()).ToFloat())});
    body->Draw();
}

void Launcher::Draw(DWORD, DrawExtra) {
    auto* ship = dynamic_cast<Ship*>(&GetOwner());
    for (const Missile& missile : missiles) {
        if (ship)
            ship->AddFlash(missile.place, 1, 4);
        if (body)
            Draw(missile);
    }
    N5mMatrix turn, back;
    N5mMatrix::Inverse(back, GetOwner().GetOrientation().ToMatrix(turn));
    const auto draw = [&](RocketTrace& trail) {
        trail.origin = GetOwner().GetPosition();
        trail.frame = back;
        trail.Render();
    };
    for (const Missile& missile : missiles)
        if (missile.trail)
            draw(*missile.trail);
    for (const auto& trail : oldTrails)
        draw(*trail);
}
