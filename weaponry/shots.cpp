/*
 * Turns the trigger of a gun into shots and carries them to their end. Fire and StopFiring set and
 * clear the trigger; Update first moves the shots under way, then lets a ready pack shoot. A shot
 * fired here pays with energy and ammunition before AddShot puts it into the list, while one told
 * of by another machine goes to AddShot without paying. Shots are tested for hits along the
 * stretch since their last look, and leave the list when they hit something or reach the range.
 */
#include "weaponry/shots.h"

#include "effects/drawing.h"
#include "effects/mega_explosion.h"
#include "engine/core/random.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "weaponry/light_quads.h"
#include "weaponry/splash.h"
#include "weaponry/weapons.h"

#include <algorithm>

void Maser::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Weapon::Load(slot, type, withSound);
    pack.Load(type);
    range = type.MaxLength;
    speed = type.Speed;
    shotScale = type.ShotScale;
    // Both start as the same texture, so LoadLook must come later: it replaces only the picture,
    // and only when the type's own one loads.
    flash = picture = LoadEffectTexture(type.TextureName.CharPtr());
    LoadLook(type);
    if (withSound)
        sounds.Load(GetOwner(), type.Sound);
}

void Maser::LoadLook(const dmWeaponInfo& type) {
    if (IDirect3DTexture9* const own = LoadEffectTexture(type.Model.CharPtr()))
        picture = own;
}

TVector<double> Maser::GetMuzzle() const {
    return GetOwner().GetPosition() + Widen(ToWorld(GetOwner().GetOrientation(), GetMount().origin));
}

// ---- Firing

bool Maser::Fire(const ShotTarget& target) {
    if (!Weapon::Fire(target))
        return false;
    aim = target;
    trigger = true;
    return true;
}

bool Maser::StopFiring() {
    if (trigger)
        SetState(Idle);
    return std::exchange(trigger, false);
}

// In a pause they would wait at the muzzle, and leave it all at once.
void Maser::FireRemote(const ShotTarget& target) {
    aim = target;
    if (!GetOwner().game.clock.StandsStill())
        AddShot();
}

void Maser::Shoot() {
    // Asked before anything is paid: AddShot would refuse the shot too, but the energy and the
    // cartridge would be gone.
    if (shots.size() >= MostShots)
        return;
    if (!HasEnergy(1)) {
        pack.MissShot();
        GetOwner().OnPowerSystemCharge();
        return SetStateFor(Empty, 0.6f);
    }
    // Energy is checked first, so that a gun without power doesn't lose a cartridge.
    if (!TakeAmmo()) {
        pack.MissShot();
        return ComplainEmpty(Empty);
    }
    pack.TakeShot();
    SetState(Firing);
    // Firing is set first, because SetStateFor remembers it as the state to go back to after 0.6
    // seconds. Shots that follow sooner don't prolong that time.
    SetStateFor(JustFired, 0.6f);
    DrainEnergy(1);
    NotifyFired();
    AddShot();
    if (UsesAmmo() && GetAmmo() == 0)
        GetOwner().OnWeaponEmptied(*this);
}

void Maser::AddShot() {
    if (shots.size() >= MostShots)
        return;
    const TVector<double> muzzle = GetMuzzle();
    const N5mVector way = (aim.ResolvePoint() - muzzle).ToFloat();
    Shot shot;
    shot.place = shot.lookedAt = muzzle;
    // An aim exactly at the muzzle gives no direction; the shot then flies along the mount.
    shot.direction = way.LengthSquared() > 0 ? WithLength(way, 1)
                                             : ToWorld(GetOwner().GetOrientation(), GetMount().direction);
    shot.phase = RandomNumber() % 5;
    shots.push_back(shot);
    flashTime = GetFlashTime();
    sounds.Play(muzzle);
}

// ---- On their way

// Who flies high sees no shots that end on the ground.
static CollisionKinds GetShotKinds() {
    constexpr float high = 200; // metres
    const DynamicShip* const player = FindPlayerDynamicShip();
    return player && player->altitude > high ? AllCollisionKinds & ~CollidesAsGround : AllCollisionKinds;
}

// The test runs from lookedAt to place, so no part of the way is left out between two looks. Only
// a miss moves lookedAt on; after a hit it still tells ApplyHit where the shot came from.
bool Maser::LookForHit(Shot& shot) {
    RayHit hit;
    hit.duration = std::exchange(shot.unseen, 0.0f);
    auto* self = dynamic_cast<Collidable*>(&GetOwner());
    if (!GetWeapons().TestShotCollision(shot.lookedAt, shot.place, hit, self, GetTarget(), GetShotKinds())) {
        shot.lookedAt = shot.place;
        return false;
    }
    GetWeapons().ApplyHit(*this, hit, shot.lookedAt, 1);
    OnShotHit(shot, hit);
    return true;
}

// It leaves the gun slowly enough to be seen.
float Maser::GetWay(float travelled, float time) const {
    constexpr float longest = 1.0f / 60; // seconds: long frames give the same way as short ones
    const float before = travelled;
    while (time > 0 && travelled < range) {
        // The speed rises from a tenth at the muzzle to the whole after about 9 metres. At 600
        // metres per second, steps of 1/60 second take the shot 1, 2, 4 and 8 metres, 15 in all;
        // from there the time that is left makes one step.
        const float part = std::min(0.1f * travelled + 0.1f, 1.0f);
        const float step = part < 1 ? std::min(time, longest) : time;
        travelled += speed * part * step;
        time -= step;
    }
    return std::min(travelled, range) - before;
}

bool Maser::Move(Shot& shot, float time) {
    const float way = GetWay(shot.travelled, time);
    shot.travelled += way;
    shot.unseen += time;
    shot.place += Widen(shot.direction * way);
    if (const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner()); ship && ship->IsPlayer())
        shot.place += Widen(ship->GetVelocity() * time);
    // A shot looks in one tick of five, at its random phase, which spreads the cost of the tests.
    // At the end of the range a look is forced, or the final stretch would go untested.
    const bool ends = shot.travelled >= range;
    const bool looks =
        ends || LooksAlways() || GetOwner().game.clock.ticks % 5 == static_cast<std::uint32_t>(shot.phase);
    return !(looks && LookForHit(shot)) && !ends;
}

void Maser::Update() {
    Weapon::Update();
    const float time = GetFrameTime();
    pack.Update(time);
    flashTime = std::max(flashTime - time, 0.0f);
    // A hit may end the weapon's owner, but not before the frame's end.
    for (std::size_t i = 0; i < shots.size();) {
        if (Move(shots[i], time)) {
            ++i;
            continue;
        }
        // The last shot takes the free place and i stays, since that one hasn't moved yet in this
        // frame.
        shots[i] = shots.back();
        shots.pop_back();
    }
    // New ones leave the muzzle in the next frame.
    if (!trigger)
        pack.Rest();
    else if (pack.IsReady())
        Shoot();
}

void Maser::Draw(DWORD, DrawExtra) {
    if (shots.empty() && flashTime <= 0)
        return;
    const N5mQuaternion& orientation = GetOwner().GetOrientation();
    LightQuads light;
    for (const Shot& shot : shots) {
        const N5mVector head = ToBody(orientation, (shot.place - GetOwner().GetPosition()).ToFloat());
        // A young shot's line is no longer than its way, or it would reach back behind the muzzle:
        // after 15 metres it is 15 long, not 70.
        const float length = std::min(shotScale.x, shot.travelled);
        light.AddLine(head - ToBody(orientation, shot.direction) * length, head, shotScale.y, 1);
    }
    light.Draw(picture);
    for (const Shot& shot : shots)
        DrawBody(shot);
    if (const float ball = GetBallSize(); ball > 0) { // from behind, lines are hardly seen
        for (const Shot& shot : shots)
            light.AddSpot(ToBody(orientation, (shot.place - GetOwner().GetPosition()).ToFloat()), ball, 1);
        light.Draw(flash);
    }
    if (flashTime <= 0)
        return;
    const float left = flashTime / GetFlashTime();
    const Flash seen = GetFlash(left);
    light.AddMuzzle(GetMount().origin, seen.size, seen.strength);
    light.Draw(flash);
    DrawBlast(left);
}

// ---- The others

void MainCalliber::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Maser::Load(slot, type, withSound);
    blast.Load("Resources\\Weapons\\MainCalliberShot");
}

void MainCalliber::DrawBlast(float left) const {
    constexpr float end = 0.7f;
    // The blast takes the first 0.7 of the flash: when left is 0.65, it is half through.
    if (const float part = 1 - left; part < end)
        blast.Draw(GetMount(), 0.4f * shotScale.x, 0.5f * shotScale.y, part / end);
}

void MainCalliber::OnShotHit(const Shot&, const RayHit& hit) {
    if (const dmWeaponInfo* type = GetInfo())
        MegaExplosion::Start(GetOwner().game, hit.point,
                             std::max(type->AreaDamageMinRadius, type->AreaDamageMaxRadius),
                             hit.surfaceVelocity, MegaExplosion::OfCharge);
    const auto* self = dynamic_cast<const Collidable*>(&GetOwner());
    // What was hit has already had its damage from ApplyHit in LookForHit, so the splash spares
    // it, and the gun's owner too.
    SplashDamage(*this, hit.point,
                 [&](const Collidable& near) { return &near == hit.collidable || &near == self; });
}

void MachineGun::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Maser::Load(slot, type, withSound);
    pack.LoadBelt(type);
}

bool MachineGun::TakeAmmo() {
    if (GetAmmo() <= 0)
        return false;
    SetAmmo(GetAmmo() - 1);
    return true;
}
