/*
 * Turns the guns of a large hull toward enemies and fires them, or lets somebody steer them by
 * hand. Without a gunner, Update keeps one target for a while, has ChooseTarget look for another
 * when needed, and passes it to Attack, which turns the barrels through Aim and fires once they
 * point well enough. Both ways of steering change the same yaw and pitch, from which Pose, GetAim
 * and GetBarrel work. Guns without a cannon take place and direction from the first weapon's
 * mount, so the list of weapons must be filled before these are asked for.
 */
#include "stations/tower_guns.h"

#include "effects/drawing.h"
#include "engine/core/ini_cache.h"
#include "engine/render/node.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/physical_object.h"
#include "ships/ship.h"
#include "weaponry/turret.h"
#include "weaponry/weapon.h"
#include "world/location_object.h"

#include <algorithm>
#include <cmath>

namespace {

constexpr float Pi = std::numbers::pi_v<float>;

} // namespace

bool TowerGuns::Cannon::Read(Cannon& cannon, const N5String& file, int number) {
    const std::string key = "Cannon" + std::to_string(number);
    // This key decides whether the cannon exists: without it the others aren't even read.
    if (!IniGetFloat(cannon.towerMaxAngle, file, "Cannons", key + "TowerMaxAngle"))
        return false;
    IniGetFloat(cannon.barrelMaxAngle, file, "Cannons", key + "BarrelMaxAngle");
    IniGetN5String(cannon.tower, file, "Cannons", key + "Tower");
    IniGetN5String(cannon.barrel, file, "Cannons", key + "Barrel");
    IniGetInt(cannon.targetType, file, "Cannons", key + "TargetType");
    IniGetBool(cannon.mainCaliber, file, "Cannons", key + "MainCaliber");
    IniGetVector(cannon.position, file, "Cannons", key + "Position");
    IniGetVector(cannon.direction, file, "Cannons", key + "Direction");
    IniGetVector(cannon.up, file, "Cannons", key + "Up");
    return true;
}

TowerGuns::TowerGuns(LiveObject& owner, const Cannon* cannon, Manner manner)
    : owner(owner)
    , cannon(cannon ? *cannon : Cannon())
    , hasCannon(cannon != nullptr)
    , manner(manner) {
    // The parameter hides the member and may be null, hence this->. Up needn't be exactly square
    // to Direction, since Z is computed anew from X and Y, but it must not be parallel to it, or
    // the cross product is zero. The defaults, Direction (0, 0, 1) and Up (0, 1, 0), give Y = (1,
    // 0, 0) and Z = (0, 1, 0).
    rest.x = Normalized(this->cannon.direction);
    rest.y = Normalized(Cross(this->cannon.up, rest.x));
    rest.z = Cross(rest.x, rest.y);
    rest.t = this->cannon.position;
    yaw.haste = pitch.haste = 12; // it fires at whoever it follows, also when it turns as fast as it can
}

// ---- The model

void TowerGuns::BindModel(N5tNode* model) {
    const auto find = [model](const N5String& name) {
        return model && !name.IsEmpty() ? model->FindByName(name.CharPtr()) : nullptr;
    };
    tower.node = find(cannon.tower);
    barrels.node = find(cannon.barrel);
    // Barrels without a tower node are their own base, and barrelRest stays the identity. With
    // neither node the old rest is kept, so place and aim can still be computed.
    N5tNode* const base = tower.node ? tower.node : barrels.node;
    if (!base)
        return;
    rest = ComputeNodeWorldTransform(base);
    N5mMatrix intoTower;
    barrelRest = {};
    if (barrels.node && barrels.node != base)
        barrelRest = ComputeNodeWorldTransform(barrels.node) * N5mMatrix::Inverse(intoTower, rest);
}

// Who sits in a tower doesn't see it. Others of its type are drawn.
void TowerGuns::Pose() {
    barrels.Apply(N5mMatrix().RotationY(pitch.angle));
    tower.Apply(RotationZMatrix(yaw.angle));
    if (tower.node && manned)
        tower.node->enabled = 0;
}

// Has to follow each Pose once the model is drawn: a tower node left disabled would be missing
// wherever else the model is drawn.
void TowerGuns::Unpose() {
    if (tower.node)
        tower.node->enabled = 1;
    tower.Restore();
    barrels.Restore();
}

void TowerGuns::MountWeapons() {
    // With a node in the model, or without a cannon, the mounts are left as they are.
    if (!hasCannon || tower.node || barrels.node)
        return;
    const N5mMatrix aim = GetAim();
    N5mQuaternion turn;
    turn.FromMatrix(aim);
    for (Weapon* weapon : weapons)
        weapon->UpdateMount(aim.t, turn);
}

TVector<double> TowerGuns::GetPosition() const {
    const N5mVector place = hasCannon ? rest.t : weapons.front()->GetMount().origin;
    return owner.GetPosition() + Widen(ToWorld(owner.GetOrientation(), place));
}

float TowerGuns::GetRadius() const {
    constexpr float unknown = 70; // metres
    return !hasCannon ? 1 : tower.node ? tower.node->radius : unknown;
}

// ---- By hand

void TowerGuns::SetManned(bool on) {
    manned = on;
    // Done on getting in and on getting out, so neither the gunner nor Update goes on with the
    // other's target or fire.
    target = {};
    StopFiring();
}

void TowerGuns::TurnByHand(float right, float up) {
    constexpr float heavy = 50, heavyBarrels = 70; // metres: without a node
    const float size = tower.node ? tower.node->radius : heavyBarrels,
                barrelSize = barrels.node ? barrels.node->radius : heavy;
    // Large towers turn more slowly, as the step is divided by the radius: half a second to the
    // right is 70 * 0.5 / 35 = 1 radian for a radius of 35 metres, and half a radian for one of
    // 70. The remainder keeps the angle within half a turn to either side.
    yaw.angle = std::remainder(yaw.angle + 70 * right / size, 2 * Pi);
    if (!TurnsRound())
        yaw.angle = std::clamp(yaw.angle, -cannon.towerMaxAngle, cannon.towerMaxAngle);
    pitch.angle =
        std::clamp(pitch.angle + 40 * up / barrelSize, -cannon.barrelMaxAngle, cannon.barrelMaxAngle);
    // Otherwise the axes would go on with the speed from before when Aim takes over again.
    yaw.velocity = pitch.velocity = 0;
}

N5mMatrix TowerGuns::GetAim() const {
    // Read from left to right, from the barrels outward: pitch in the barrels' own frame, then
    // into the tower, its yaw, and at last into the model. Another order would raise the barrels
    // about the wrong axis.
    if (hasCannon)
        return N5mMatrix().RotationY(pitch.angle) * barrelRest * N5mMatrix().RotationZ(yaw.angle) * rest;
    const Weapon::Mount& mount = weapons.front()->GetMount();
    // The cross product with Z vanishes for a gun that points along Z, so Y serves as the helper
    // there.
    const bool vertical = std::abs(mount.direction.z) > 0.99f;
    N5mMatrix aim;
    aim.x = -mount.direction;
    aim.y = WithLength(Cross(vertical ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1}, aim.x), 1);
    aim.z = Cross(aim.x, aim.y);
    aim.t = mount.origin;
    return aim;
}

// The first weapon speaks for the whole tower here, while Update holds fire only when none is
// enabled.
bool TowerGuns::IsDestroyed() const { return !weapons.front()->IsEnabled(); }

// ---- Aiming

N5mVector TowerGuns::GetBarrel() const {
    if (!hasCannon)
        return weapons.front()->GetMount().direction;
    const float level = std::cos(pitch.angle);
    // With both angles at 0 this is -X, and a positive pitch raises it toward Z. Aim inverts this
    // formula, so the signs in the two must change together.
    N5mVector barrel{-level * std::cos(yaw.angle), -level * std::sin(yaw.angle), std::sin(pitch.angle)};
    return barrel.TransformDirection(barrel, rest);
}

// True when it looks there well enough to fire.
bool TowerGuns::Aim(const N5mVector& direction, float time) {
    // The direction must be of unit length, as the product is taken for a cosine: at 0.5 the gun
    // fires at what lies within 60 degrees.
    if (!hasCannon)
        return direction.DotWith(GetBarrel()) > manner.ahead;
    constexpr float closeEnough = 0.09f; // radians
    const N5mVector inTower{direction.DotWith(rest.x), direction.DotWith(rest.y), direction.DotWith(rest.z)};
    const bool turnsRound = TurnsRound();
    const float wanted = std::atan2(-inTower.y, -inTower.x);
    // A tower without an end goes the short way round. From yaw 3.0 to a wanted -3.0 the remainder
    // of -6.0 is about 0.28, so it turns on to 3.28 and not back through 0; the angle is folded
    // back after the turn.
    yaw.wanted = turnsRound ? yaw.angle + std::remainder(wanted - yaw.angle, 2 * Pi) : wanted;
    pitch.wanted = std::asin(std::clamp(inTower.z, -1.0f, 1.0f));
    yaw.Turn(time, turnsRound ? -100 * Pi : -cannon.towerMaxAngle,
             turnsRound ? 100 * Pi : cannon.towerMaxAngle);
    yaw.angle = std::remainder(yaw.angle, 2 * Pi);
    pitch.Turn(time, -cannon.barrelMaxAngle, cannon.barrelMaxAngle);
    // Rounding can bring the product slightly above 1, where acos gives no number.
    return std::acos(std::clamp(direction.DotWith(GetBarrel()), -1.0f, 1.0f)) < closeEnough;
}

// ---- Targets

bool TowerGuns::Takes(const LiveObject& object) const {
    enum Filter { Everything = 0, NoStations = 1, NoShips = 2, Neither = 3 };
    int filter = cannon.targetType;
    if (!hasCannon) {
        const dmWeaponInfo* const type = weapons.front()->GetInfo();
        const unsigned targets = type ? type->TargetType : 0;
        const bool ships = targets & dmWeaponInfo::Vantrels, stations = targets & dmWeaponInfo::Stations;
        // Turns the weapon's two flags into the numbers of TargetType. A weapon without a type
        // record has no flags and takes neither ships nor stations; objects of other kinds pass in
        // any case.
        filter = ships ? stations ? Everything : NoStations : stations ? NoShips : Neither;
    }
    const ObjectKind kind = object.GetDescription()->kind;
    const bool isStation = kind == ObjectKind::Station, isShip = kind == ObjectKind::Ship;
    return !(isStation && (filter == NoStations || filter == Neither)) &&
           !(isShip && (filter == NoShips || filter == Neither));
}

void TowerGuns::ChooseTarget() {
    const TVector<double> place = GetPosition();
    const N5mVector barrel = ToWorld(owner.GetOrientation(), GetBarrel());
    const float range = SafeRange * weapons.front()->GetRange();
    target = {};
    float least = 0;
    for (LiveObject* object : AllCollection<LiveObject>::Array) {
        if (object == &owner || !owner.Fights(*object) || !Takes(*object))
            continue;
        const N5mVector way = (object->GetPosition() - place).ToFloat();
        // The cost is the distance times 2 minus the cosine of the angle to the barrel: once the
        // distance straight ahead, twice to the side, three times behind. An enemy 300 metres
        // behind costs 900 and loses to one 800 metres ahead.
        const float distance = way.Length(), cost = 2 * distance - barrel.DotWith(way);
        if (distance >= range || (!target.IsNull() && cost >= least))
            continue;
        target = object;
        least = cost;
    }
    targetTime = 0;
    part = ShotTarget::WholeObject;
    const MultitargetObject* const parts = target.IsNull() ? nullptr : target->GetMultitarget();
    if (parts && parts->GetTargetCount() > 0)
        part = parts->FindTargetInDirection(place, barrel, MultitargetObject::AnyGroup);
}

void TowerGuns::StopFiring() {
    for (Weapon* weapon : weapons)
        weapon->StopFiring();
}

void TowerGuns::Update(float time) {
    constexpr float patience = 15, pause = 0.2f; // seconds with one target, and between two searches
    constexpr int plenty = 1000;
    // Comes before the test for a gunner, so ammunition is refilled for him too.
    for (Weapon* weapon : weapons)
        weapon->SetAmmo(plenty);
    if (manned)
        return;
    if (std::ranges::none_of(weapons, &Weapon::IsEnabled))
        return StopFiring();
    targetTime += time;
    waited += time;
    LiveObject* const object = target;
    // The time since the last search also runs during an attack. A target lost after more than 0.2
    // seconds is therefore replaced in the same call, while fruitless searches stay 0.2 seconds
    // apart.
    if (object && owner.Fights(*object) && targetTime < patience)
        return Attack(*object, time);
    StopFiring();
    if (waited < pause)
        return;
    waited = 0;
    ChooseTarget();
}

void TowerGuns::Attack(const LiveObject& object, float time) {
    TVector<double> aim = ShotTarget(const_cast<LiveObject*>(&object), part).ResolvePoint();
    const N5mVector way = (aim - GetPosition()).ToFloat();
    const float distance = way.Length();
    // Aim comes first in the condition, so the tower keeps turning after a target that is out of
    // range. The lower bound avoids a division by zero when the target is at the tower's own
    // place.
    if (!Aim(ToBody(owner.GetOrientation(), way) * (1 / std::max(distance, 0.001f)), time) ||
        distance >= SafeRange * weapons.front()->GetRange())
        return StopFiring();
    const float speed = weapons.front()->GetShotSpeed();
    // Leads the target by the flight time of the shot: at 600 metres and 300 metres per second
    // that is 2 seconds, so a velocity of 50 moves the point by 100 metres. Only the shots get
    // this point; the barrels were turned to where the target is now.
    if (const auto* moving = dynamic_cast<const PhysicalObject*>(&object); moving && speed != 0)
        aim += Widen(moving->GetVelocity() * (distance / speed));
    const bool isShip = dynamic_cast<const Ship*>(&object);
    aim += Widen(SignedRandomVector() * (isShip ? manner.missesShips : manner.missesOthers));
    for (Weapon* weapon : weapons) {
        weapon->SetTarget(target);
        weapon->Fire(ShotTarget(aim));
    }
}
