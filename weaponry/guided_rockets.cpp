/*
 * Locks on to targets and steers missiles towards them. While locking is on, Update adds up the
 * time that FindRefusal may demand before a shot; Begin points the new missile at its target, and
 * Fly turns it further in each step. A target is told of this launcher once a missile is close,
 * and has to be told again when the last such missile leaves it, so whatever changes or ends a
 * missile's target goes through LeaveTarget first. Evading and decoying both end in Retarget.
 */
#include "engine/core/random.h"
#include "objects/flight/dynamic_ship.h"
#include "weaponry/rockets.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>

// Whatever has no record takes no side.
static int SideOf(const LiveObject& object) {
    const dmLocationObject* record = object.GetDescription();
    return record ? record->Hostility : +Neutral;
}

void GuidedRocketLauncher::Load(ShipWeapon& slot, const dmWeaponInfo& type, bool sounds) {
    Launcher::Load(slot, type, sounds);
    constexpr float degrees = 0.017453292f;
    turnRate = type.Maneuverability * degrees;
    // Kept as a cosine to be compared with dot products: 60 degrees give 0.5, and a larger value
    // means a narrower cone.
    cone = std::cos(type.MaxAngle * degrees);
    lockTime = type.LockTime;
}

GuidedRocketLauncher::~GuidedRocketLauncher() {
    // A target that knows this launcher must forget it before it is gone. Several missiles may
    // share a target, which is then told more than once.
    for (const Missile& missile : missiles)
        if (LiveObject* target = missile.target.object)
            target->RemoveGuidedMissile(*this);
}

float GuidedRocketLauncher::GetLockTime() const {
    const dmLocationObject* record = GetOwner().GetDescription();
    return record && record->HasSuperWeapon() ? lockTime / 2 : lockTime;
}

bool GuidedRocketLauncher::StartLock() {
    if (!IsEnabled())
        return false;
    locking = true;
    // Locking is on even without ammunition, but Update adds no time until there is some.
    return GetAmmo() > 0;
}

void GuidedRocketLauncher::StopLock(bool force) {
    const bool wasLocked = lock > 0;
    locking = false;
    // An unfinished lock that isn't forced keeps its time, and the next StartLock goes on from
    // there. A finished or forced one falls back to 0.
    if (!force && GetLockTime() > lock)
        return;
    lock = 0;
    if (wasLocked)
        GetOwner().OnMissileLockReleased(*this);
}

bool GuidedRocketLauncher::IsLocked() const {
    // Owners other than a DynamicShip need no lock. For a ship the time has to be exceeded, not
    // just reached.
    return !dynamic_cast<const DynamicShip*>(&GetOwner()) || lock > GetLockTime();
}

float GuidedRocketLauncher::GetLockProgress() const {
    return GetLockTime() > 0.0001f ? std::min(lock / GetLockTime(), 1.0f) : 1;
}

void GuidedRocketLauncher::Update() {
    // Comes before the launcher's own update, which thus finds the lock of this frame.
    if (locking && GetAmmo() > 0) {
        lock += GetFrameTime();
        if (IsLocked())
            GetOwner().OnTargetLocked(); // whose voice says so now and then
    }
    Launcher::Update();
}

// The nearest to its nose of those whom the owner fights, and of all rockets that come from others. Whoever
// takes no side fires at his like.
LiveObject* GuidedRocketLauncher::FindTarget(const TVector<double>& place, const N5mVector& direction) const {
    const LiveObject& owner = GetOwner();
    const auto isWanted = [&](const LiveObject& object) {
        return &object != &owner && !object.IsUntargetable() &&
               (SideOf(owner) != Neutral
                    ? owner.Fights(object)
                    : object.GetDescription() && SideOf(object) == Neutral && object.IsWhole());
    };
    LiveObject* best = nullptr;
    // Starting from the edge of the cone, a candidate has to be straighter ahead than the best so
    // far. Of two at 0.7 and 0.9 the second wins, even if it is farther away.
    float straightest = cone;
    for (std::uint32_t i = 0; i < AllCollection<LiveObject>::Array.Count(); ++i) {
        LiveObject& object = *AllCollection<LiveObject>::Array[i];
        const auto* rocket = dynamic_cast<const RocketProxy*>(&object);
        // Rockets are judged only by whose they are; the question of sides is for everything else.
        if (rocket ? rocket->IsOf(GetWeapons()) : !isWanted(object))
            continue;
        // A tenth less than the range in FindRefusal, so a target found here has some room to move
        // away before it is too far.
        if ((object.GetPosition() - place).Length() >= 0.9 * range)
            continue;
        const float straight = WithLength(direction, 1).DotWith(Towards(place, object.GetPosition()));
        if (straight > straightest) {
            best = &object;
            straightest = straight;
        }
    }
    return best;
}

// Only when it is told to fire: an order ends with its target.
ShotTarget GuidedRocketLauncher::ChooseTarget(const ShotTarget& wanted) const {
    const TVector<double> from = GetOwner().GetPosition();
    // Without an object, the wanted point still gives the direction to search in.
    return wanted.object ? wanted : ShotTarget(FindTarget(from, (wanted.point - from).ToFloat()));
}

Launcher::Refusal GuidedRocketLauncher::FindRefusal() {
    const TVector<double> from = GetOwner().GetPosition();
    LiveObject* const object = aim.object;
    const TVector<double> place = aim.ResolvePoint();
    if (!object || (place - from).Length() >= range) {
        GetOwner().OnNoTarget();
        return object ? Refusal::TooFar : Refusal::NoTarget;
    }
    // A lock is asked for only while the pack is at its end; at other times shots go on without
    // one.
    if (pack.IsAtEnd() && !IsLocked())
        return Refusal::NoLock;
    if (!IsOpponent(*object))
        return Refusal::NoEnemy;
    const N5mVector nose = ToWorld(GetOwner().GetOrientation(), {0, 0, 1});
    // The whole half space before the nose will do: 89 degrees off passes, 91 doesn't.
    return Towards(GetMuzzle(), place).DotWith(nose) > 0 ? Refusal::None : Refusal::Behind;
}

// Whoever takes no side may fire at everybody, and so may a player who is an enemy himself.
bool GuidedRocketLauncher::IsOpponent(const LiveObject& object) const {
    const auto* ship = dynamic_cast<const DynamicShip*>(&GetOwner());
    const int side = SideOf(GetOwner());
    // What has no record may be fired at by everybody, which lets rockets without one be targets.
    return !object.GetDescription() || side == Neutral || (side == Enemy && ship && ship->IsPlayer()) ||
           GetOwner().Fights(object);
}

void GuidedRocketLauncher::Begin(Missile& missile) {
    // Has to come before the next line: the push of 10 goes along the direction in which it
    // leaves, not towards the target.
    missile.drift += missile.direction * 10;
    missile.direction = Towards(missile.place, missile.target.ResolvePoint());
}

// Those whom it is about to hit can do something about it. The player hears of it at once.
void GuidedRocketLauncher::WarnTarget(Missile& missile, float away) {
    LiveObject& target = *missile.target.object;
    const auto* ship = dynamic_cast<const DynamicShip*>(&target);
    // Close means less than three seconds away at its present speed: at 200, anything nearer than
    // 600.
    missile.isClose = missile.speed * 3 > away || (ship && ship->IsPlayer());
    if (missile.isClose)
        target.AddGuidedMissile(*this, turnRate);
    else
        LeaveTarget(missile);
}

// A target knows the launcher, as long as any missile of it is close.
void GuidedRocketLauncher::LeaveTarget(const Missile& missile) {
    LiveObject* const target = missile.target.object;
    // The missile itself is left out, since its own mark may still be set when it leaves.
    const bool isHunted = std::ranges::any_of(missiles, [&](const Missile& other) {
        return &other != &missile && other.isClose && other.target.object == target;
    });
    if (target && !isHunted)
        target->RemoveGuidedMissile(*this);
}

void GuidedRocketLauncher::OnGone(Missile& missile) {
    LeaveTarget(missile);
    if (canBeShot)
        TellScripts("RocketDestroyed");
}

void GuidedRocketLauncher::Retarget(Missile& missile, LiveObject* target) {
    // Must run while the missile still holds its old target, or that one would never be told.
    LeaveTarget(missile);
    // Without a new target it holds only a point and no object, so Fly lets it go straight on
    // until its blind time is over.
    missile.target = target ? ShotTarget(target) : ShotTarget(missile.place);
    missile.seeksEnemy = target && GetOwner().Fights(*target);
    missile.isClose = false;
    missile.blind = 0;
}

bool GuidedRocketLauncher::Fly(Missile& missile, float time) {
    constexpr float longestBlind = 1.5f, near = 200, acceleration = 200;
    missile.speed = std::min(missile.speed + acceleration * time, speed);
    LiveObject* const target = missile.target.object;
    if (!target) {
        missile.blind += time;
        // Time without a target adds up, and after more than 1.5 seconds of it the missile ends.
        if (missile.blind > longestBlind)
            return false;
    } else {
        const TVector<double> place = missile.target.ResolvePoint();
        const auto away = static_cast<float>((place - missile.place).Length());
        const N5mVector wanted = Towards(missile.place, place);
        // Rounding can bring the product slightly above 1, for which acos has no result.
        const float angle = std::acos(std::clamp(wanted.DotWith(missile.direction), -1.0f, 1.0f));
        const N5mVector axis = Cross(missile.direction, wanted);
        // Far away it turns by no more than its rate allows: at 1 radian per second and a step of
        // 0.02 seconds, by 0.02 radians. Within 200, or when the rest of the angle is smaller than
        // that, it points straight at the target, so it doesn't circle around it. Exactly opposite
        // directions give no axis to turn about and are also set at once.
        if (away > near && turnRate * time < angle && axis.LengthSquared() > 0)
            N5mQuaternion()
                .SetAxisAngle(WithLength(axis, 1), turnRate * time)
                .RotateVector(missile.direction, missile.direction);
        else
            missile.direction = wanted;
        WarnTarget(missile, away);
        if (target->IsExploded())
            return false;
    }
    missile.place += Widen((missile.direction * speed + missile.drift) * time);
    return true;
}

// Next to its target it turns in each frame.
bool GuidedRocketLauncher::LooksAlways(const Missile& missile) const {
    const LiveObject* const target = missile.target.object;
    // About the last second of flight at full speed, measured to the target's surface rather than
    // its centre.
    return target && (target->GetPosition() - missile.place).Length() < speed + target->GetRadius();
}

void GuidedRocketLauncher::OnTargetEvaded(LiveObject& target) {
    // Each missile searches from its own place and along its own direction, so they may part;
    // those that find nobody fly on blind.
    for (Missile& missile : missiles)
        if (missile.target.object == &target)
            Retarget(missile, FindTarget(missile.place, missile.direction));
}

void GuidedRocketLauncher::OnTargetDecoyed(LiveObject& target, LiveObject* decoy, float probability) {
    // Each missile draws its own number: with a probability of 0.8 about four in five follow the
    // decoy, and the others keep their target.
    for (Missile& missile : missiles)
        if (missile.target.object == &target && RandomFraction() <= probability)
            Retarget(missile, decoy);
}
