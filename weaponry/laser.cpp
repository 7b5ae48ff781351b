/*
 * Traces a beam that hits at once, keeps it lit for a while and draws it in the owner's frame.
 * Fire aims and holds the trigger; Shine checks energy and goal, and StartBeam makes the first
 * trace. While the beam shines, Update turns it and traces it again each frame, then begins the
 * pause and waits for the next shot. Only a beam's first hit goes to ApplyHit; later traces just
 * renew the length that is drawn and given to OnShine. StarDevourerWeapon and AntiPhoton change
 * only the scale, the blast and what the beam does to ships near it.
 */
#include "weaponry/laser.h"

#include "effects/drawing.h"
#include "engine/core/ini_cache.h"
#include "objects/flight/dynamic_ship.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "weaponry/light_quads.h"
#include "weaponry/weapons.h"

#include <algorithm>
#include <cmath>

void Laser::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Weapon::Load(slot, type, withSound);
    pack.Load(type);
    pack.MakeReady();
    range = type.MaxLength;
    beam = LoadEffectTexture(type.Model.CharPtr());
    flash = LoadEffectTexture(type.TextureName.CharPtr());
    // The flash's texture serves for the beam too when the type gives none for it.
    if (!beam)
        beam = flash;
    if (withSound)
        sounds.Load(GetOwner(), type.Sound);
    const std::string& settings = GetOwner().game.settingsPath;
    int lock = 1;
    float degrees = 20;
    IniGetInt(lock, settings, "Weapons", "LaserLock");
    IniGetFloat(degrees, settings, "Weapons", "LaserLockAngle");
    follows = lock != 0;
    // To radians: 20 degrees become 0.349.
    followAngle = degrees * 0.017453292f;
}

// Only the short way from the owner to the mount is a float; the sum is made in doubles and stays
// exact far from the centre.
TVector<double> Laser::GetMuzzle() const {
    return GetOwner().GetPosition() + Widen(ToWorld(GetOwner().GetOrientation(), GetMount().origin));
}

N5mVector Laser::GetDirection() const { return ToWorld(GetOwner().GetOrientation(), direction); }

void Laser::AimAt(const TVector<double>& place) {
    const N5mVector towards = ToBody(GetOwner().GetOrientation(), (place - GetMuzzle()).ToFloat());
    // A place right at the muzzle gives no direction, so the last one stays.
    if (towards.LengthSquared() > 0)
        NormalizeFloatVector(direction, towards);
}

bool Laser::Fire(const ShotTarget& target) {
    if (!Weapon::Fire(target))
        return false;
    // A shining beam is turned by Follow alone, which measures its limit from the direction at the
    // shot.
    if (GetState() != Shining)
        AimAt(target.ResolvePoint());
    trigger = true;
    if (GetState() == Idle && pack.IsReady())
        Shine();
    return true;
}

// One that shone during a pause is over.
void Laser::FireRemote(const ShotTarget& target) {
    if (GetOwner().game.clock.StandsStill())
        return;
    // Goes round Shine: no energy is checked or drained and NotifyFired isn't called. The pack
    // must still take the shot, as Update ends the beam by the time since then.
    AimAt(target.ResolvePoint());
    pack.TakeShot();
    StartBeam();
}

void Laser::Shine() {
    if (!HasEnergy(1)) {
        GetOwner().OnPowerSystemCharge();
        return SetStateFor(WithoutEnergy, 0.6f);
    }
    // Costs neither shot nor energy. Update tries again while the trigger is held.
    if (!PickGoal())
        return SetState(WithoutGoal);
    pack.TakeShot();
    DrainEnergy(1);
    NotifyFired();
    StartBeam();
}

void Laser::StartBeam() {
    SetState(Shining);
    firedDirection = direction;
    firedWay = GetDirection();
    // Has to be cleared before Trace, or the new beam would do no damage.
    hasHit = false;
    struck = {};
    Trace();
    sounds.Play(GetMuzzle());
}

void Laser::Trace() {
    const TVector<double> muzzle = GetMuzzle();
    const N5mVector ahead = GetDirection();
    RayHit hit;
    auto* self = dynamic_cast<Collidable*>(&GetOwner());
    length = range;
    if (GetWeapons().TestShotCollision(muzzle, muzzle + Widen(ahead * range), hit, self, GetTarget(),
                                       AllCollisionKinds)) {
        length = static_cast<float>((hit.point - muzzle).Length());
        if (!std::exchange(hasHit, true)) {
            if (auto* object = dynamic_cast<LiveObject*>(hit.collidable)) {
                // Kept in the object's own frame, so that Follow finds the same spot after it has
                // moved and turned. Anything that is no LiveObject leaves struck empty, and the
                // beam then follows nothing.
                struck = object;
                struckPlace = ToBody(object->GetOrientation(), (hit.point - object->GetPosition()).ToFloat());
            }
            GetWeapons().ApplyHit(*this, hit, muzzle, GetHitStrength(length));
        }
    }
    OnShine(muzzle, ahead, length);
}

// As far as it may turn from where it was fired.
void Laser::Follow() {
    if (!TurnsWithOwner()) {
        // The way in the location stays fixed, so it is put into the owner's frame anew as he
        // turns.
        direction = ToBody(GetOwner().GetOrientation(), firedWay);
        return;
    }
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    const LiveObject* object = struck;
    if (!follows || !hasHit || !object || !ship || !ship->IsPlayer())
        return;
    AimAt(object->GetPosition() + Widen(ToWorld(object->GetOrientation(), struckPlace)));
    // Rounding can bring the product of two unit vectors just above 1, where acos gives no number.
    const float angle = std::acos(std::clamp(direction.DotWith(firedDirection), -1.0f, 1.0f));
    if (angle <= followAngle)
        return;
    // Turns the shot's direction towards the target by the limit only: with 20 degrees allowed and
    // a target 35 degrees off, the beam stays at 20.
    const N5mVector axis = Cross(firedDirection, direction);
    if (axis.LengthSquared() > 0)
        N5mQuaternion()
            .SetAxisAngle(WithLength(axis, 1), followAngle)
            .RotateVector(direction, firedDirection);
}

void Laser::Update() {
    Weapon::Update();
    pack.Update(GetFrameTime());
    switch (GetState()) {
    case Idle:
        return pack.Rest();
    case Waiting:
    case WithoutGoal:
        if (!trigger)
            return SetState(Idle);
        if (pack.IsReady())
            Shine();
        return;
    case Shining:
        // Before Trace, which uses the new direction.
        Follow();
        Trace();
        if (pack.GetTimeSinceShot() > GetShineTime()) {
            pack.BeginPause(GetShineTime());
            SetState(trigger ? Waiting : Idle);
        }
        return;
    default: // it comes back by itself
        return;
    }
}

void Laser::Draw(DWORD, DrawExtra) {
    if (GetState() != Shining)
        return;
    const float part = std::min(pack.GetTimeSinceShot() / std::max(GetShineTime(), 0.001f), 1.0f);
    // Full for the first half, then it fades: 0.31 at three quarters, 0 at the end.
    const float strength = std::min(std::pow(2 - 2 * part, 1.7f), 1.0f);
    // Grows from about 3.3 to 6 times the scale.
    const float size = ((std::pow(part + 0.0001f, 0.7f) * 0.9f + 0.1f) + 1) * 3 * scale;
    const N5mVector muzzle = GetMount().origin;
    LightQuads light;
    constexpr float ripples = 100, speed = 5; // along the beam; a second
    const float start = -speed * pack.GetTimeSinceShot();
    light.AddLine(muzzle, muzzle + direction * length, scale, strength, {start, start + ripples});
    light.Draw(beam);
    const bool isAway = light.AddMuzzle(muzzle, size, strength);
    light.Draw(flash);
    DrawBlast(part);
    if (auto* ship = dynamic_cast<DynamicShip*>(&GetOwner()); ship && isAway)
        ship->AddFlash(GetFlashPlace(), 1, 4);
}

// ---- The others

void StarDevourerWeapon::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Laser::Load(slot, type, withSound);
    scale = type.ShotScale.x;
    blast.Load("Resources\\Weapons\\StarDevourerShot");
}

void StarDevourerWeapon::DrawBlast(float part) const { blast.Draw(GetMount(), 18 * scale, 4 * scale, part); }

void AntiPhoton::OnShine(const TVector<double>& muzzle, const N5mVector& ahead, float length) {
    for (std::uint32_t i = 0; i < AllCollection<DynamicShip>::Array.Count(); ++i) {
        DynamicShip& ship = *AllCollection<DynamicShip>::Array[i];
        const N5mVector way = (ship.GetPosition() - muzzle).ToFloat();
        const float along = way.DotWith(ahead);
        const float aside = (way - ahead * along).LengthSquared();
        const float reach = length + ship.GetRadius(); // the beam ends at the hull of whom it hits
        // Within half the distance ahead: 400 along the beam, ships less than 200 aside are
        // caught. Squaring loses the sign, so those behind need the test of their own.
        if (&ship != &GetOwner() && along > 0 && along < reach && 4 * aside < along * along && GetInfo())
            ship.StartPowerDrop(GetDamageFactor(), GetInfo()->ArmourDamageFactor);
    }
}
