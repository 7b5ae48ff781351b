/*
 * Drives a mine from waiting to explosion. Each frame Update checks the target and then chooses:
 * Search looks for one, Approach counts the time it stays in reach and later flies, and Detonate
 * ends it when the target is lost in flight. Approach calls Launch once, which clears the waiting
 * state and fixes the direction. The target's name, the time and the armour stand in the record,
 * the rest in the mine itself.
 */
#include "stations/space_mine.h"

#include "effects/mega_explosion.h"
#include "engine/core/random.h"
#include "engine/render/node.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/physics/model_tests.h"
#include "stations/cruiser.h"
#include "weaponry/turret.h"
#include "world/space_mine.h"

#include <algorithm>

void SpaceMine::Update() {
    ArtificialObject::Update();
    auto* const record = dynamic_cast<dmSpaceMine*>(GetDescription());
    const auto* const type = record ? dynamic_cast<const dmSpaceMineInfo*>(record->typeRecord) : nullptr;
    if (!type || IsBeingRemoved())
        return;
    if (target.IsNull()) {
        target = FindSavedTarget(record->TargetName);
        // Decides by which rule MayHit judges the target from now on: a named one that the mine
        // fights anyway must stay one that it fights, any other has the wider rule.
        foundEnemy = !target.IsNull() && Fights(*target.Get());
    }
    if (!target.IsNull() && !MayHit(*target.Get()))
        target = {};
    const bool reaches =
        !target.IsNull() && (target->GetPosition() - GetPosition()).Length() <= type->EffectiveDistance;
    // A waiting mine needs its target in reach. A flying one keeps it at any distance here, and
    // Approach decides whether it has got too far away.
    if (reaches || (!target.IsNull() && !waits))
        Approach(*record, *type);
    else if (waits)
        Search(*record, *type);
    else
        Detonate(GetPosition()); // the target has gone while it flew
}

void SpaceMine::Search(dmSpaceMine& record, const dmSpaceMineInfo& type) {
    target = {};
    // The count starts afresh when the target leaves: with a ResponseTime of 3, two seconds
    // nearby, a retreat and a return mean three more seconds.
    record.ElapsedTime = 0;
    record.TargetName = {};
    // The loop doesn't stop at a match, so of several cruisers in reach the last one in the list
    // is taken, not the nearest.
    for (LiveObject* object : AllCollection<LiveObject>::Array) {
        if (!dynamic_cast<Cruiser*>(object) || !Fights(*object) ||
            (object->GetPosition() - GetPosition()).Length() >= type.EffectiveDistance)
            continue;
        target = object;
        foundEnemy = true;
        record.TargetName = object->GetDescription()->Name;
    }
}

// One that is on no side waits for the player's friends.
bool SpaceMine::Fights(const LiveObject& other) const {
    const dmLocationObject *own = GetDescription(), *its = other.GetDescription();
    return own && own->Hostility == Neutral ? its && its->Hostility == Friend && other.IsWhole()
                                            : ArtificialObject::Fights(other);
}

// Whom its record names needn't be an enemy, but is never one of its own side.
bool SpaceMine::MayHit(const LiveObject& other) const {
    // Whatever isn't Friend counts as Enemy here. A neutral mine may therefore hit a friend or a
    // neutral object that its record names, but no enemy.
    const int ownSide = GetDescription()->Hostility == Friend ? Friend : Enemy;
    return foundEnemy ? Fights(other)
                      : !other.IsBeingRemoved() && other.GetDescription()->Hostility != ownSide;
}

// To one of the parts that can be aimed at, when there are any.
void SpaceMine::Launch() {
    TVector<double> goal = target->GetPosition();
    const MultitargetObject* const parts = target->GetMultitarget();
    if (const int count = parts ? parts->GetTargetCount() : 0; count > 0)
        goal = parts->GetTargetPoint(RandomNumber() % count).position;
    // The direction is set once. The mine doesn't follow a target that moves away afterwards.
    TVector<double>::GetNormalized(direction, goal - GetPosition());
    LeaveSurface();
    waits = false;
}

double SpaceMine::MeasureDistance() const {
    const TVector<double> place = GetPosition();
    N5tNode* const model = target->GetModelNode();
    auto* const body = dynamic_cast<Collidable*>(target.Get());
    RayHit hit;
    // The segment runs to the middle of the model, and the hull is where it meets the body on the
    // way. Without a model, a body or a hit, the distance to the target's position has to do.
    if (model && body &&
        body->TestSegment(place, GetModelCentre(*target.Get(), *model), hit, AllCollisionKinds))
        return (hit.point - place).Length();
    return (target->GetPosition() - place).Length();
}

void SpaceMine::Approach(dmSpaceMine& record, const dmSpaceMineInfo& type) {
    const float time = game.clock.frameTime;
    record.ElapsedTime += time;
    if (record.ElapsedTime <= type.ResponseTime)
        return;
    if (waits)
        Launch();
    // The time includes the wait before the launch: with a ResponseTime of 2 and an Acceleration
    // of 8 the mine sets off at about a quarter of its Velocity and has all of it at 8. The lower
    // bound of 0.001 prevents a division by zero.
    const double speed =
        type.Velocity * std::min(record.ElapsedTime / std::max(type.Acceleration, 0.001), 1.0);
    SetPosition(GetPosition() + direction * (speed * time));
    const double distance = MeasureDistance();
    // GetRadius is twice the object's own here: with an own radius of 5 and a DetonationDistance
    // of 20, the mine touches below 30.
    const bool touches = distance < GetRadius() + type.DetonationDistance;
    if (!touches && distance <= type.EffectiveDistance)
        return;
    // A mine that has missed and got out of reach explodes as well, but without damage to its
    // target. The cruiser gets the place of the hit in its own frame.
    if (auto* cruiser = touches ? dynamic_cast<Cruiser*>(target.Get()) : nullptr)
        cruiser->ApplyHit(
            ToBody(cruiser->GetOrientation(), (GetPosition() - cruiser->GetPosition()).ToFloat()),
            type.Damage, 0);
    Detonate(GetPosition());
}

void SpaceMine::Detonate(const TVector<double>& place) {
    // No "ObjectDestroyed" is posted from here; OnHit does that beforehand for a mine that was
    // shot.
    MegaExplosion::Start(game, place, 200, {}, MegaExplosion::OfCharge);
    ScheduleRemoval();
    LeaveList();
    LeaveSolver();
}

void SpaceMine::OnHit(const WeaponHit& hit) {
    auto* const record = dynamic_cast<dmSpaceMine*>(GetDescription());
    if (!record || !IsHitBy(hit))
        return;
    // The armour is worn down in the record itself, and the mine is gone when exactly 0 is left.
    record->Armor -= GetDamage(hit);
    if (record->Armor > 0)
        return;
    PostObjectDestroyed(*record, hit.attacker);
    Detonate(hit.point);
}
