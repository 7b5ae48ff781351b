#include "weaponry/rockets.h"

#include "engine/core/random.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "universe/location.h"
#include "weaponry/weapons.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

namespace {

N5mVector Unit(const N5mVector& vector) {
    return vector.LengthSquared() > 0 ? WithLength(vector, 1) : vector;
}

N5mVector Towards(const TVector<double>& from, const TVector<double>& to) {
    return Unit((to - from).ToFloat());
}

int SideOf(const StaticObject& object) {
    const dmLocationObject* record = object.GetDescription();
    return record ? record->Hostility : +Neutral;
}

bool IsGone(const StaticObject& object) {
    const auto* ship = dynamic_cast<const Ship*>(&object);
    return ship && ship->IsExploded();
}

} // namespace

// ---- Rockets

void RocketLauncher::Begin(Missile& missile) {
    const auto scatter = [] { return 0.1f * (2 * RandomFraction() - 1); };
    const TVector<double> end = missile.target.ResolvePoint();
    missile.departure = missile.direction;
    missile.arrival =
        WithLength(Towards(GetOwner().GetPosition(), end) + N5mVector{scatter(), scatter(), scatter()}, 1);
    // Where nobody sees them, they fly to where their target was.
    missile.isStraight = GetWeapons().collisionMode == Weapons::MeetTargetOnly;
    if (missile.isStraight)
        missile.direction = Towards(missile.place, end);
}

bool RocketLauncher::Fly(Missile& missile, float time) {
    if (missile.isStraight) {
        missile.speed = speed;
        missile.place += Widen(missile.direction * (speed * time));
        return true;
    }
    constexpr float longest = 0.005f; // seconds: so all frame rates give the same way
    const int steps = std::max(static_cast<int>(std::ceil(time / longest)), 1);
    for (int i = 0; i < steps; ++i)
        FlyCurve(missile, time / static_cast<float>(steps));
    return true;
}

// From the muzzle to the target, wherever that is by now. It leaves along the barrel and arrives from ahead.
void RocketLauncher::FlyCurve(Missile& missile, float time) {
    missile.speed = speed * (0.1f + 0.9f * std::sqrt(std::min(missile.curve, 1.0f)));
    const float way = (missile.speed + missile.drift.Length()) * time;
    if (missile.curve >= 1) {
        missile.direction = missile.arrival;
        missile.place += Widen(missile.direction * way);
        return;
    }
    const TVector<double> end = missile.target.ResolvePoint();
    const TVector<double> first = Widen(missile.departure * 50), last = Widen(missile.arrival * 1800);
    const auto at = [&](double t) {
        const double t2 = t * t, t3 = t2 * t;
        return missile.start * (2 * t3 - 3 * t2 + 1) + end * (3 * t2 - 2 * t3) + first * (t3 - 2 * t2 + t) +
               last * (t3 - t2);
    };
    constexpr double probe = 0.0005;
    const double length = (at(missile.curve + probe) - at(missile.curve)).Length() / probe;
    missile.curve += static_cast<float>(length > 1 ? way / length : 1);
    const TVector<double> next = missile.curve >= 1 ? end : at(missile.curve);
    if (!(next == missile.place))
        missile.direction = Towards(missile.place, next);
    missile.place = next;
}

// The fuse: it explodes in the moment in which it is as near to somebody of another side as it will get.
bool RocketLauncher::HasPassedEnemy(Missile& missile) const {
    const dmWeaponInfo* const type = GetInfo();
    const dmLocationObject* const own = GetOwner().GetDescription();
    const TVector<double> way = missile.place - missile.lookedAt;
    const double length = way.Length();
    if (!type || !own || missile.travelled <= type->AreaDamageMaxRadius || length <= 0)
        return false;
    const float fuse = (type->AreaDamageMinRadius + type->AreaDamageMaxRadius) * 2 / 3;
    const TVector<double> ahead = way * (1 / length);
    for (const StaticObject* object : AllCollection<StaticObject>::Array) {
        const dmLocationObject* const record = object->GetDescription();
        if (object == &GetOwner() || !record || record->Hostility == own->Hostility)
            continue;
        const TVector<double> offset = object->GetPosition() - missile.lookedAt;
        const double passed = offset.DotWith(ahead);
        if (passed < 0 || passed >= length || (offset - ahead * passed).Length() >= fuse)
            continue;
        missile.place = missile.lookedAt + ahead * passed;
        return true;
    }
    return false;
}

// ---- Guided missiles

void GuidedRocketLauncher::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) {
    Launcher::Load(slot, type, sounds);
    constexpr float degrees = 0.017453292f;
    turnRate = type.Maneuverability * degrees;
    cone = std::cos(type.MaxAngle * degrees);
    lockTime = type.LockTime;
}

GuidedRocketLauncher::~GuidedRocketLauncher() {
    for (Missile& missile : missiles)
        OnGone(missile);
}

// Next to its target it turns in each frame.
bool GuidedRocketLauncher::LooksAlways(const Missile& missile) const {
    const StaticObject* const target = missile.target.object;
    return target && (target->GetPosition() - missile.place).Length() < speed + target->GetRadius();
}

float GuidedRocketLauncher::GetLockTime() const {
    const dmLocationObject* record = GetOwner().GetDescription();
    return record && record->HasSuperWeapon() ? lockTime / 2 : lockTime;
}

bool GuidedRocketLauncher::StartLock() {
    if (!IsEnabled())
        return false;
    locking = true;
    return GetAmmo() > 0;
}

void GuidedRocketLauncher::StopLock(bool force) {
    const bool wasLocked = lock > 0;
    locking = false;
    if (!force && GetLockTime() > lock)
        return;
    lock = 0;
    if (wasLocked)
        GetOwner().OnMissileLockReleased(*this);
}

bool GuidedRocketLauncher::IsLocked() const {
    return !dynamic_cast<const Ship*>(&GetOwner()) || lock > GetLockTime();
}

float GuidedRocketLauncher::GetLockProgress() const {
    return GetLockTime() > 0.0001f ? std::min(lock / GetLockTime(), 1.0f) : 1;
}

void GuidedRocketLauncher::Update() {
    if (locking && GetAmmo() > 0) {
        const bool before = IsLocked();
        lock += GetFrameTime();
        if (!before && IsLocked())
            GetOwner().OnTargetLocked();
    }
    Launcher::Update();
}

// The nearest to its nose of those whom the owner fights.
StaticObject* GuidedRocketLauncher::FindTarget(const TVector<double>& place,
                                               const N5mVector& direction) const {
    const int own = SideOf(GetOwner()), wanted = own == Friend ? Enemy : own == Enemy ? Friend : Neutral;
    StaticObject* best = nullptr;
    float straightest = cone;
    for (std::uint32_t i = 0; i < AllCollection<StaticObject>::Array.Count(); ++i) {
        StaticObject& object = *AllCollection<StaticObject>::Array[i];
        if (&object == &GetOwner() || !object.GetDescription() || SideOf(object) != wanted ||
            object.IsUntargetable() || IsGone(object))
            continue;
        if ((object.GetPosition() - place).Length() >= 0.9 * range)
            continue;
        const float straight = Unit(direction).DotWith(Towards(place, object.GetPosition()));
        if (straight > straightest) {
            best = &object;
            straightest = straight;
        }
    }
    return best;
}

bool GuidedRocketLauncher::MayLaunch(const ShotTarget& target) {
    const TVector<double> from = GetOwner().GetPosition();
    if (!target.object)
        aim = ShotTarget(FindTarget(from, (target.ResolvePoint() - from).ToFloat()));
    StaticObject* const object = aim.object;
    if (!object || (object->GetPosition() - from).Length() >= range) {
        GetOwner().OnNoTarget();
        return false;
    }
    if (pack.IsAtEnd() && !IsLocked())
        return false;
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    const int own = SideOf(GetOwner()), its = SideOf(*object);
    if ((own == Friend && its != Enemy) || (own == Enemy && its != Friend && !(ship && ship->IsPlayer())))
        return false;
    return Towards(GetMuzzle(), object->GetPosition())
               .DotWith(ToWorld(GetOwner().GetOrientation(), {0, 0, 1})) > 0;
}

void GuidedRocketLauncher::Begin(Missile& missile) {
    missile.drift += missile.direction * 10;
    missile.direction = Towards(missile.place, missile.target.ResolvePoint());
}

void GuidedRocketLauncher::OnGone(Missile& missile) {
    if (StaticObject* target = missile.target.object)
        target->RemoveGuidedMissile(*this);
}

void GuidedRocketLauncher::Retarget(Missile& missile, StaticObject* target) {
    OnGone(missile);
    missile.target = target ? ShotTarget(target) : ShotTarget(missile.place);
    missile.blind = 0;
}

bool GuidedRocketLauncher::Fly(Missile& missile, float time) {
    constexpr float longestBlind = 1.5f, near = 200, acceleration = 200;
    missile.speed = std::min(missile.speed + acceleration * time, speed);
    StaticObject* const target = missile.target.object;
    if (!target) {
        missile.blind += time;
        if (missile.blind > longestBlind)
            return false;
    } else {
        const TVector<double> place = missile.target.ResolvePoint();
        const auto away = static_cast<float>((place - missile.place).Length());
        const N5mVector wanted = Towards(missile.place, place);
        const float angle = std::acos(std::clamp(wanted.DotWith(missile.direction), -1.0f, 1.0f));
        const N5mVector axis = Cross(missile.direction, wanted);
        if (away > near && turnRate * time < angle && axis.LengthSquared() > 0)
            N5mQuaternion()
                .SetAxisAngle(WithLength(axis, 1), turnRate * time)
                .RotateVector(missile.direction, missile.direction);
        else
            missile.direction = wanted;
        // Those whom it is about to hit can do something about it. The player hears of it at once.
        const auto* ship = dynamic_cast<const DynamicShip*>(target);
        if (missile.speed * 3 > away || (ship && ship->IsPlayer()))
            target->AddGuidedMissile(*this, away / std::max(missile.speed, 1.0f), turnRate);
        else
            target->RemoveGuidedMissile(*this);
        if (IsGone(*target))
            return false;
    }
    missile.place += Widen((missile.direction * speed + missile.drift) * time);
    return true;
}

void GuidedRocketLauncher::OnTargetEvaded(StaticObject& target) {
    for (Missile& missile : missiles)
        if (missile.target.object == &target)
            Retarget(missile, FindTarget(missile.place, missile.direction));
}

void GuidedRocketLauncher::OnTargetDecoyed(StaticObject& target, StaticObject* decoy, float probability) {
    for (Missile& missile : missiles)
        if (missile.target.object == &target && RandomFraction() <= probability)
            Retarget(missile, decoy);
}

// ---- Torpedoes

void Torpedo::Begin(Missile& missile) {
    missile.arrival = ToWorld(GetOwner().GetOrientation(), {0, -1, 0}); // where it is dropped to
    missile.direction = aimed ? aimedDirection : ToWorld(GetOwner().GetOrientation(), {0, 0, 1});
    if (aimed)
        missile.drift = {};
}

bool Torpedo::Fly(Missile& missile, float time) {
    constexpr float unpowered = 1, dropSpeed = 7.5f, dropTime = 2.5f; // seconds, metres per second
    if (missile.age > unpowered)
        missile.speed = std::min(missile.speed + 4 * speed * time, speed);
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    if (ship && ship->IsPlayer() && GetOwner().game.starSystem)
        missile.drift += GetOwner().game.starSystem->Gravity(missile.place) * time;
    const N5mVector drop = missile.arrival * (dropSpeed * std::max(1 - missile.age / dropTime, 0.0f));
    missile.place += Widen((missile.direction * missile.speed + drop + missile.drift) * time);
    return true;
}

float Torpedo::GetExplosionSize() const {
    return GetInfo() ? std::max({GetInfo()->AreaDamageMinRadius, GetInfo()->AreaDamageMaxRadius, 20.0f}) : 20;
}

// ---- Bombs

void Bombs::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) {
    Launcher::Load(slot, type, sounds);
    airResistance = type.AirResistance;
    highest = type.MaxLength < 1 ? 15000 : type.MaxLength;
    range = 1e9f; // they end on the ground
}

bool Bombs::MayLaunch(const ShotTarget&) {
    const TarnLocation* place = GetOwner().game.starSystem.get();
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    return place && place->Gravity(GetOwner().GetPosition()).LengthSquared() >= 0.01f &&
           !(ship && ship->altitude > highest);
}

void Bombs::Begin(Missile& missile) { missile.speed = 0; }

void Bombs::Fall(TVector<double>& place, N5mVector& velocity, float time) const {
    const TarnLocation& location = *GetOwner().game.starSystem;
    const N5mVector gravity = location.Gravity(place);
    const float air = std::min(location.AtmosphereDensity(place).Length(), 1.0f);
    velocity += gravity * time;
    N5mVector down;
    N5mVector::ProjectOnto(down, gravity, velocity);
    constexpr float across = 0.1f;
    velocity -= down * (airResistance * air * time) + (velocity - down) * (across * air * time);
    place += Widen(velocity * time);
}

bool Bombs::Fly(Missile& missile, float time) {
    Fall(missile.place, missile.drift, time);
    missile.direction = Unit(missile.drift);
    return true;
}

bool Bombs::CanHitPoint(const TVector<double>& target) const {
    if (!GetOwner().game.starSystem || !GetInfo())
        return false;
    TVector<double> place = GetMuzzle();
    const auto* carrier = dynamic_cast<const PhysicalObject*>(&GetOwner());
    N5mVector velocity = carrier ? carrier->GetVelocity() : N5mVector();
    const double ground = target.Length();
    constexpr float step = 0.25f, longest = 100; // seconds
    for (float time = 0; time < longest && place.Length() > ground; time += step)
        Fall(place, velocity, step);
    return (place - target).Length() < std::max(GetInfo()->AreaDamageMaxRadius / 2, step * velocity.Length());
}

float Bombs::GetExplosionSize() const {
    return GetInfo() ? std::max((GetInfo()->AreaDamageMinRadius + GetInfo()->AreaDamageMaxRadius) / 2, 10.0f)
                     : 10;
}

void CassetteBombs::Update() {
    Bombs::Update();
    TarnLocation* const location = GetOwner().game.starSystem.get();
    const dmWeaponInfo* type = GetInfo();
    if (!location || !type)
        return;
    const std::size_t count = missiles.size(); // those that come now are open already
    for (std::size_t i = 0; i < count; ++i) {
        if (missiles[i].blind != 0 ||
            location->SurfaceDistance(missiles[i].place, nullptr) >= type->ExplosionHeight)
            continue;
        missiles[i].blind = 1; // it has opened
        for (int part = 0; part < type->PartCount && missiles.size() < GetMost(); ++part) {
            Missile bomblet;
            const auto scatter = [&] { return type->ExplosionStrength * (2 * RandomFraction() - 1); };
            bomblet.place = bomblet.lookedAt = missiles[i].place;
            bomblet.drift = missiles[i].drift + N5mVector{scatter(), scatter(), scatter()};
            bomblet.phase = RandomNumber() % 3;
            bomblet.blind = 1;
            missiles.push_back(std::move(bomblet));
        }
    }
}

// ---- Decoys

struct CounterMissiles::Decoy final : StaticObject {
    explicit Decoy(GameScene& game)
        : StaticObject(game, nullptr, 100) {}
    N5mVector velocity;
    float age = 0;
};

CounterMissiles::CounterMissiles() = default;
CounterMissiles::~CounterMissiles() = default;

void CounterMissiles::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool withSound) {
    Weapon::Load(slot, type, withSound);
    pack.Load(type);
    lifetime = type.MaxLength;
    speed = type.Speed;
    if (withSound)
        sounds.Load(GetOwner(), type.Sound, 3);
}

bool CounterMissiles::Fire(const ShotTarget& target) {
    if (!Weapon::Fire(target))
        return false;
    if (GetAmmo() <= 0) {
        GetOwner().OnWeaponEmpty(*this);
        SetStateFor(Empty, 0.6f);
        return false;
    }
    trigger = true;
    if (pack.IsReady())
        Launch();
    return true;
}

bool CounterMissiles::StopFiring() {
    SetState(Idle);
    return std::exchange(trigger, false);
}

void CounterMissiles::Launch() {
    constexpr std::size_t most = 50;
    if (GetAmmo() <= 0 || decoys.size() >= most)
        return SetStateFor(GetAmmo() <= 0 ? Empty : Refused, 0.6f);
    pack.TakeShot();
    StaticObject& owner = GetOwner();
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
    owner.NotifyGuidedMissiles(decoy.get(), 0.8f);
    decoys.push_back(std::move(decoy));
    if (GetAmmo() == 0)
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
        decoy->velocity *= std::pow(0.999f, 250 * time);
        decoy->SetPosition(decoy->GetPosition() + Widen(decoy->velocity * time));
    }
    std::erase_if(decoys, [&](const auto& decoy) { return decoy->age > lifetime; });
}

void CounterMissiles::Draw(DWORD, DrawExtra) {
    if (auto* ship = dynamic_cast<Ship*>(&GetOwner()))
        for (const auto& decoy : decoys)
            ship->AddFlash(decoy->GetPosition(), 1, 4);
}
