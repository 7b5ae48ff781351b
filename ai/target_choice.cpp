/*
 * Picks a target by scoring positions against the pilot's own position and nose, where the lowest
 * score wins. The searches differ in which objects they let through, and each hands those to a
 * Best that keeps the leader. The nose is read once, at construction, but the ship's position anew
 * for each score, so an instance kept while the ship turns would judge by an old heading.
 */
#include "ai/target_choice.h"

#include "ai/ai_ship.h"
#include "ai/discrete_attack.h"
#include "objects/multitarget_object.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "world/equipment.h"

#include <limits>

namespace {

constexpr float Near = 10000; // metres

// The one of the lowest score.
class Best {
public:
    explicit Best(const TargetChoice& choice)
        : choice(choice) {}
    void Look(LiveObject& object) {
        const float score = choice.GetScore(object.GetPosition());
        // On a tie the earlier object stays, so the order of the list decides.
        if (score >= lowest)
            return;
        lowest = score;
        found = &object;
    }
    LiveObject* found = nullptr;

private:
    const TargetChoice& choice;
    float lowest = std::numeric_limits<float>::max();
};

bool IsShip(const LiveObject& object) { return object.GetDescription()->kind == ObjectKind::Ship; }

} // namespace

TargetChoice::TargetChoice(const Ship& ship)
    : ship(ship)
    , nose(ToWorld(ship.GetOrientation(), {0, 0, 1})) {}

float TargetChoice::GetScore(const TVector<double>& place) const {
    const N5mVector way = (place - ship.GetPosition()).ToFloat();
    // At 1000 metres, a place straight ahead scores 1000, one abeam 2000 and one straight behind
    // 3000.
    return 2 * way.Length() - nose.DotWith(way);
}

bool TargetChoice::HasPart(LiveObject& object, std::string_view part) {
    const MultitargetObject* const parts = object.GetMultitarget();
    return parts && !part.empty() && parts->GetTargetGroupByName(part) != MultitargetObject::None;
}

// The order matters: a ship is Default even without a record, and a weapon tower is Tower even
// when it stands on the ground.
AttackTable::Target TargetChoice::GetKind(const LiveObject& object) {
    if (dynamic_cast<const Ship*>(&object))
        return AttackTable::Default;
    const dmLocationObject* record = object.GetDescription();
    if (record && record->typeRecord && record->typeRecord->kind == EquipmentKind::WeaponTower)
        return AttackTable::Tower;
    return record && record->OnGround ? AttackTable::Ground : AttackTable::Cruiser;
}

template <class Accepts>
LiveObject* TargetChoice::FindEnemy(Accepts accepts) const {
    Best best(*this);
    for (LiveObject* object : AllCollection<LiveObject>::Array)
        if (ship.Fights(*object) && accepts(*object))
            best.Look(*object);
    return best.found;
}

LiveObject* TargetChoice::FindAnything() const {
    return FindEnemy([](LiveObject&) { return true; });
}

LiveObject* TargetChoice::FindForFighter() const {
    LiveObject* const found = FindEnemy([this](LiveObject& object) {
        return (object.GetPosition() - ship.GetPosition()).Length() < Near &&
               (IsShip(object) || HasPart(object, "Weapons"));
    });
    // The fallback has no limit of distance, so a far enemy is still better than none.
    return found ? found : FindAnything();
}

LiveObject* TargetChoice::FindForTorpedoes() const {
    LiveObject* const found = FindEnemy([this](LiveObject& object) {
        return (object.GetPosition() - ship.GetPosition()).Length() < Near && !IsShip(object);
    });
    return found ? found : FindAnything();
}

LiveObject* TargetChoice::FindAmong(const std::vector<ObjectRefEx>& listed) const {
    Best best(*this);
    // Skips entries that have no object at the moment or no description. Unlike FindEnemy, this
    // doesn't ask whether the pilot fights them.
    for (const ObjectRefEx& reference : listed)
        if (LiveObject* object = reference.GetObject(); object && object->GetDescription())
            best.Look(*object);
    return best.found;
}

// Nobody knows what a player is up to before he hits. Friends of the victim or of the pilot hit by accident.
bool TargetChoice::IsAttacking(Ship& attacker, const LiveObject& victim) const {
    const auto isFriendOf = [&](const LiveObject& other) {
        const dmLocationObject *his = attacker.GetDescription(), *its = other.GetDescription();
        // Without a description nobody can tell the sides apart, so it counts as a friend and the
        // hit as an accident.
        return !his || !its || his->Hostility == its->Hostility;
    };
    if (attacker.GetWeapons().HasJustHit(victim) && !isFriendOf(victim) && !isFriendOf(ship))
        return true;
    const AIShip& pilot = attacker.GetAI();
    // An attack task aimed at the victim is enough, before a shot has hit and whatever the
    // hostility.
    for (int i = 0; i < pilot.GetTaskCount(); ++i)
        if (const auto* attack = dynamic_cast<const DiscreteAttack*>(pilot.GetTask(i));
            attack && attack->GetTarget() == &victim)
            return true;
    return false;
}

LiveObject* TargetChoice::FindAttackerOf(const LiveObject& victim, float reach) const {
    Best best(*this);
    for (DynamicShip* any : AllCollection<DynamicShip>::Array) {
        auto* const other = dynamic_cast<Ship*>(any);
        // Reach is measured from the pilot, not from the victim. IsAttacking comes last because it
        // walks through the other pilot's tasks.
        if (other && other->GetDescription() && !other->IsExploded() &&
            (other->GetPosition() - ship.GetPosition()).Length() < reach && IsAttacking(*other, victim))
            best.Look(*other);
    }
    return best.found;
}
