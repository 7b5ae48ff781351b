/*
 * Drives and fights for a vehicle or a standing gun on a planet's ground. Each frame Update turns
 * the stored points with the location, lets FollowOrder drive and fight as the order says, and
 * then updates the weapons. The order, its point and its list of targets come from the record and
 * go back to it when saving. Vehicles also read each other's goal, heading and isThere to decide
 * who gives way, so these must be kept right even while one stands still.
 */
#include "stations/ground_materiel.h"

#include "engine/core/random.h"
#include "engine/render/node.h"
#include "objects/game_scene.h"
#include "objects/object_reference.h"
#include "objects/physics/body_frame.h"
#include "planets/ground.h"
#include "stations/ground_blast.h"
#include "world/ground_materiel.h"
#include "world/position.h"
#include "world/tower_info.h"

#include <algorithm>
#include <cmath>

GroundMateriel::GroundMateriel(GameScene& game)
    : ArtificialObject(game)
    , SolidBody(static_cast<ArtificialObject&>(*this)) {}

dmGroundMateriel* GroundMateriel::GetRecord() const {
    return dynamic_cast<dmGroundMateriel*>(GetDescription());
}

// Null without a record or with a type of another class. Update stops in that case, so the methods
// it calls use the result unchecked.
const dmGroundMaterielInfo* GroundMateriel::GetType() const {
    const dmGroundMateriel* const record = GetRecord();
    return record ? dynamic_cast<const dmGroundMaterielInfo*>(record->typeRecord) : nullptr;
}

void GroundMateriel::InitFromDescription(dmLocationObject* record) {
    ArtificialObject::InitFromDescription(record);
    if (const dmGroundMaterielInfo* type = GetType()) {
        turret.missFactor = type->MissFactor;
        turret.limits = {type->MinRotationLimit.y, type->MaxRotationLimit.y, type->MinRotationLimit.z,
                         type->MaxRotationLimit.z};
    }
    if (const dmGroundMateriel* vehicle = GetRecord())
        ResumeOrder(*vehicle);
    Load({});
}

void GroundMateriel::ResumeOrder(const dmGroundMateriel& record) {
    // A saved number outside the orders becomes the nearest one, so a negative one means Wait.
    order = static_cast<Order>(std::clamp(record.Order, int{Wait}, int{Attack}));
    orderPoint = record.OrderPoint;
    list.clear();
    for (const N5String& name : record.Targets)
        if (dmLocationObject* object = record.location ? record.location->FindObject(name) : nullptr)
            list.emplace_back(object);
}

void GroundMateriel::SaveToDescription() {
    ArtificialObject::SaveToDescription();
    dmGroundMateriel* const record = GetRecord();
    if (!record)
        return;
    // Only what the order uses is saved: a point for the driving orders, targets for Attack. The
    // rest is cleared, so nothing stale comes back on loading.
    const bool drives = order == Move || order == MoveAndFight;
    record->Order = order;
    record->OrderPoint = drives ? orderPoint : TVector<double>();
    record->Targets.Clear();
    for (const auto& object : list)
        if (order == Attack && object)
            record->Targets.Add(object->Name);
}

static bool IsPhotoRocket(const Weapon& weapon) {
    return weapon.GetInfo() && weapon.GetInfo()->Name == "PhotoRocket";
}

void GroundMateriel::OnLoaded() {
    if (!GetRecord())
        return;
    weapons.LoadGroundWeapons(*GetRecord());
    for (int i = 0; i < weapons.Count(); ++i) {
        weapons[i].nodeName = Turret::MountNode;
        // These rockets stay off until LaunchPhotoRocket turns one on for a single shot. If one is
        // the current weapon, the next gun takes its place: with a rocket at 0 and a gun at 1, 1
        // is selected. With nothing but rockets the selection stays.
        if (IsPhotoRocket(weapons[i]))
            weapons[i].SetActivated(false);
        else if (IsPhotoRocket(*weapons.GetCurrent())) // whose range says nothing about the guns
            weapons.SelectWeapon(i);
    }
}

// ---- Orders

void GroundMateriel::SetOrder(const TVector<double>& point, bool fights) {
    orderPoint = point;
    order = fights ? MoveAndFight : Move;
    // Time lost on the way to an earlier goal must not count against the new one.
    hindered = 0;
}

void GroundMateriel::ChooseTarget(const TArray<dmLocationObject*>& objects) {
    list.clear();
    for (dmLocationObject* object : objects)
        list.emplace_back(object);
    TakeNextFromList();
}

// Null also for an object that exists but is no longer whole.
static LiveObject* FindLiveObject(const dmLocationObject& record) {
    LiveObject* const object = FindObjectByDescription(record);
    return object && object->IsWhole() ? object : nullptr;
}

void GroundMateriel::TakeNextFromList() {
    // The list is cleared of what is gone before each choice. The chosen one stays in it, and so
    // is saved with the others until it's destroyed.
    std::erase_if(list, [](const auto& record) { return !record || !FindLiveObject(*record.Get()); });
    order = list.empty() ? Wait : Attack;
    // The last one is left for the end.
    const std::size_t others = std::max<std::size_t>(list.size(), 1) - 1;
    // With three left, others is 2 and a fraction of 0.7 gives index 1, so the last isn't chosen.
    // With one left the index is 0. The max above keeps an empty list from wrapping round below
    // zero.
    const auto next = static_cast<std::size_t>(RandomFraction() * static_cast<float>(others));
    SetTarget(list.empty() ? nullptr : FindLiveObject(*list[next].Get()));
}

void GroundMateriel::LaunchPhotoRocket() {
    // Cleared first and set again by a rocket that is still loading, so that Update tries again in
    // the next frame.
    owesPhoto = false;
    for (int i = 0; i < weapons.Count(); ++i) {
        Weapon& weapon = weapons[i];
        if (!IsPhotoRocket(weapon))
            continue;
        if (weapon.GetReadiness() < 1) { // a vehicle that has just come has to load it first
            owesPhoto = true;
            continue;
        }
        TVector<double> up;
        // Places are counted from the planet's centre, so the direction of the own place is
        // straight up.
        TVector<double>::GetNormalized(up, GetPosition());
        weapon.SetActivated(true);
        weapon.Fire(ShotTarget(GetPosition() + up * weapon.GetInfo()->MaxLength));
        weapon.StopFiring();
        weapon.SetActivated(false);
    }
}

// ---- A frame

void GroundMateriel::Update() {
    ArtificialObject::Update();
    orderPoint = TurnWithLocation(orderPoint);
    goal = TurnWithLocation(goal);
    dmGroundMateriel* const record = GetRecord();
    // Everything called below relies on the record and the type being there.
    if (!IsLoaded() || IsBusy() || IsBeingRemoved() || !record || !GetType())
        return;
    if (owesPhoto)
        LaunchPhotoRocket();
    FollowOrder(*record);
    weapons.Update(); // in slow frames shots would go to where the target was
}

void GroundMateriel::FollowOrder(dmGroundMateriel& record) {
    // Both are set anew each frame, and DriveTo changes them only if it really moves or still
    // wants to. A vehicle that isn't driving thus counts as arrived, with no heading.
    heading = {};
    isThere = true;
    const bool fights = order != Move && record.Hostility != Neutral && weapons.Count() > 0;
    if (!fights)
        weapons.StopAll();
    if (order == Move)
        return DriveTo(orderPoint);
    if (!fights) // who is told to attack doesn't even drive there
        return;
    constexpr double near = 200; // metres
    // This is the target of the frame before, as Fight chooses only after the driving.
    const LiveObject* const enemy = target;
    if (order == MoveAndFight)
        DriveTo(orderPoint);
    else if (enemy && (enemy->GetPosition() - GetPosition()).Length() > near)
        // Below whoever hovers it would turn with his every move. Far from the player it has no size.
        DriveTo(enemy->GetPosition(), std::max(GetRadius(), 1.0f));
    else
        record.ElapsedTime = 0;
    Fight(game.clock.frameTime);
}

void GroundMateriel::Fight(float time) {
    constexpr float patience = 3; // seconds, then it looks for a better one
    // A saved target is known only by name at first, and is looked up here until it's found.
    if (target.IsNull())
        target = FindSavedTarget(GetRecord()->TargetName);
    const bool isGone = target.IsNull() || !target->IsWhole();
    targetTime += time;
    // Under Attack it keeps its target until that is gone, whatever the distance or time.
    // Otherwise it looks again after three seconds, or as soon as the target is out of range or no
    // enemy.
    if (order == Attack) {
        if (isGone)
            TakeNextFromList();
    } else if (isGone || !IsEnemy(*target.Get()) || targetTime > patience ||
               (target->GetPosition() - GetPosition()).Length() > GetType()->EffectiveDistance) {
        FindTarget();
    }
    if (const LiveObject* enemy = target)
        turret.Attack(*enemy);
    else
        weapons.StopAll();
    turret.Turn(time);
}

void GroundMateriel::SetTarget(LiveObject* object) {
    // Setting the same object again restarts the time as well. The name goes into the record so
    // that Fight can find the target after loading.
    target = object;
    targetTime = 0;
    if (dmGroundMateriel* record = GetRecord())
        record->TargetName = object ? object->GetDescription()->Name : N5String();
}

// Either those on the ground or those above it.
bool GroundMateriel::IsEnemy(const LiveObject& object) const {
    const auto* placed = dynamic_cast<const ArtificialObject*>(&object);
    // An object that isn't an ArtificialObject counts as above the ground, so only types without
    // OnGroundTargets shoot at it.
    return Fights(object) && (placed && placed->IsOnGround()) == GetType()->OnGroundTargets;
}

void GroundMateriel::FindTarget() {
    SetTarget(turret.FindTarget(static_cast<float>(GetType()->EffectiveDistance),
                                [this](const LiveObject& object) { return IsEnemy(object); }));
}

// ---- Driving

void GroundMateriel::DriveTo(const TVector<double>& point, double nearness) {
    if (GetType()->Velocity <= 0) { // a gun that stands, perhaps on a roof
        // A gun that can't move drops a driving order at once, but keeps an order to attack.
        if (order != Attack)
            order = Wait;
        return;
    }
    dmGroundMateriel& record = *GetRecord();
    const float time = game.clock.frameTime;
    record.ElapsedTime += time;
    // Despite its name this is the seconds to full speed: with a velocity of 20 and a value of 4,
    // it drives at 5 after one second. The lower bound prevents a division by zero.
    const double acceleration = std::max(GetType()->Acceleration, 0.001);
    const double speed = GetType()->Velocity * std::min(record.ElapsedTime / acceleration, 1.0);
    // Over the ground: what the two places differ in their height doesn't count.
    TVector<double> there;
    TVector<double>::GetNormalized(there, point);
    there = there * GetPosition().Length();
    TVector<double> way = there - GetPosition();
    // The step is cut to what is left, so it can't overshoot the goal.
    const double left = way.Length(), step = std::min(speed * time, left);
    way = left > 0 ? way * (1 / left) : way;
    const GroundMateriel* other = FindInWay(way);
    constexpr float patience = 15; // seconds
    // It grows while someone is in the way and shrinks as fast when the way is free. Once over 15
    // it's held at 30, so the vehicle stays impatient for 15 seconds after the last hindrance.
    hindered = std::max(hindered + (other ? time : -time), 0.0f);
    if (other && hindered > patience)
        hindered = 2 * patience; // or it would turn back between the first one and the next
    const auto isBeside = [&](const TVector<double>& place) {
        return other && (there - place).Length() < GetRoom(*other);
    };
    // Those who want to go to the same place stand round it in the end; others go on through whom they can't
    // pass.
    const bool sharesGoal = other && isBeside(other->goal), isLate = hindered > patience;
    // The goal is taken if the other one has stopped beside it, or if it has stopped, wants the
    // same place and patience has run out.
    const bool isTaken =
        other && other->isThere && (isBeside(other->GetPosition()) || (sharesGoal && isLate));
    goal = there;
    if (left < nearness || isTaken) {
        // The next start accelerates from zero again. An attack goes on when the vehicle has come
        // near enough; only driving orders end here.
        record.ElapsedTime = 0;
        if (order == Move || order == MoveAndFight)
            order = Wait;
        return;
    }
    isThere = false;
    if (other && (sharesGoal || !isLate)) {
        constexpr double sameWay = 0.5; // as a cosine
        // Within 60 degrees of the own way it's driving ahead of this one. A vehicle that stands
        // has a zero heading and is never followed.
        const bool isBehind = other->heading.DotWith(way) > sameWay;
        constexpr int most = 4;
        // Each turn aside may bring another vehicle into the way, so the search is repeated along
        // the new one. If there is still someone after four turns, it waits.
        for (int i = 0; other && i < most; ++i, other = FindInWay(way))
            way = PassBy(*other);
        if (isBehind || other) {
            record.ElapsedTime = 0; // it lets the other one go first
            return;
        }
    }
    if (const ArtificialObject* const building = FindBuildingInWay(way, there))
        way = PassBy(*building);
    heading = way;
    // The step is straight, so it would leave the curved ground a little. Only latitude and
    // longitude are taken over from it.
    const SphericalPosition next = SphericalPosition::FromPoint(GetPosition() + way * step);
    place = {next.Latitude, next.Longitude, 0};
    UpdatePlacement(true);
    // It must follow the new placement, since it looks for the ground under the current position.
    StandOnGround(way.ToFloat(), time);
}

// Two vehicles without a size keep 40 metres between their middles.
double GroundMateriel::GetRoom(const GroundMateriel& other) const {
    const auto getSize = [](const GroundMateriel& vehicle) {
        constexpr float usual = 20; // metres: far from the player it has no size yet
        return vehicle.GetRadius() > 0 ? vehicle.GetRadius() : usual;
    };
    return getSize(*this) + getSize(other);
}

const GroundMateriel* GroundMateriel::FindInWay(const TVector<double>& way) const {
    constexpr double beside = 0.01; // as a cosine
    const GroundMateriel* nearest = nullptr;
    double distance = 0;
    for (const GroundMateriel* other : AllCollection<GroundMateriel>::Array) {
        const TVector<double> between = other->GetPosition() - GetPosition();
        const double length = between.Length();
        // Only what is close enough and ahead counts, which is anything less than about 89 degrees
        // aside. After PassBy the vehicle just passed is square to the way, and the small margin
        // keeps rounding from finding it again. One at the very same place has length 0 and is
        // skipped.
        if (other == this || length > GetRoom(*other) || between.DotWith(way) <= beside * length ||
            (nearest && length >= distance))
            continue;
        nearest = other;
        distance = length;
    }
    return nearest;
}

// None in which it is, or to which it drives. Those that nobody sees have no size.
const ArtificialObject* GroundMateriel::FindBuildingInWay(const TVector<double>& way,
                                                          const TVector<double>& there) const {
    constexpr double floating = 50; // metres
    for (const LiveObject* object : AllCollection<LiveObject>::Array) {
        const auto* const building = dynamic_cast<const ArtificialObject*>(object);
        if (!building || !dynamic_cast<const SolidBody*>(object) || !building->IsOnGround() ||
            dynamic_cast<const GroundMateriel*>(object) || building->place.altitude > floating)
            continue;
        const double size = building->GetRadius(), room = size + GetRadius();
        const TVector<double> between = building->GetPosition() - GetPosition();
        const double length = between.Length();
        // The building must be touched, ahead, and neither around the vehicle nor around its goal;
        // otherwise it could never drive into or out of one. The first that fits is taken, not the
        // nearest.
        if (length > size && length < room && between.DotWith(way) > 0 &&
            (building->GetPosition() - there).Length() > room)
            return building;
    }
    return nullptr;
}

// All pass on the same side.
TVector<double> GroundMateriel::PassBy(const LiveObject& other) const {
    // The result is level and square to the line between the two. For vehicles that meet head on
    // that line is reversed, so they swerve in opposite directions and part.
    return Widen(
        WithLength(Cross((other.GetPosition() - GetPosition()).ToFloat(), GetPosition().ToFloat()), 1));
}

// It turns into its way, and leans with the ground.
void GroundMateriel::StandOnGround(const N5mVector& ahead, float time) {
    RayHit hit;
    // The ray runs along the vertical: at 1,000,000 metres from the centre, from 100 metres above
    // to 100 below. If it meets nothing, straight up serves as the normal.
    if (!RayCastAll(GetPosition() * 1.0001, GetPosition() * 0.9999, hit, this,
                    CollidesAsGround | CollidesAsWater))
        TVector<double>::GetNormalized(hit.point, GetPosition()).ToFloat(hit.normal);
    N5mMatrix turn;
    turn.z = hit.normal;
    NormalizeFloatVector(turn.x, Cross(ahead, turn.z)); // its front is Y; its gun looks back at rest
    // The front is worked out again from the other two axes, because the way ahead is level and
    // the ground may slope.
    turn.y = Cross(turn.z, turn.x);
    N5mQuaternion goal, next;
    goal.FromMatrix(turn);
    N5mQuaternion::Slerp(next, GetOrientation(), goal, std::pow(0.5, 20 * time));
    SetOrientation(next.NormalizeInPlace());
}

// ---- Drawing and hits

void GroundMateriel::Render(DWORD flags, DrawExtra extra) {
    N5tNode* const model = GetModelNode();
    if (!model || IsInstantiating())
        return;
    // The turret's pose holds for this one drawing of the model and is undone right after it,
    // before the weapons are drawn.
    turret.Pose(*model);
    ArtificialObject::Render(flags, extra);
    turret.Unpose();
    if (!(flags & DrawWithCallback))
        weapons.DrawAll(flags, extra);
}

void GroundMateriel::OnHit(const WeaponHit& hit) {
    dmGroundMateriel* const record = GetRecord();
    if (!record || !IsHitBy(hit) || hit.attacker == this)
        return;
    record->Armor -= GetDamage(hit);
    // Unlike a gate's hull, armour of exactly 0 is the end: with 10 left, a hit of 10 is enough.
    // The blast starts where the shot struck, not in the vehicle's middle.
    if (record->Armor > 0)
        return;
    BlastGround(game, hit.point);
    EndObject(*this, hit.attacker);
}
