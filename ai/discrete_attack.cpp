/*
 * Runs the life of an attack around its frame step: it reads the orders, picks and replaces the
 * target, and ends the task when nobody is left. Changes of target go through one setter, which
 * tells the old and new targets and loads the attack table for the new one's kind. Subclasses
 * decide whom to take and what completion means, while the search and its timing stay here. The
 * moves are created at the start, and a target can't be set before that.
 */
#include "ai/discrete_attack.h"

#include "ai/ai_ship.h"
#include "ai/target_choice.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "engine/core/ini_cache.h"
#include "objects/game_scene.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

DiscreteAttack::DiscreteAttack(std::uint32_t priority, AIShipTaskEvents* listener)
    : AIShipTask(priority, listener) {}

DiscreteAttack::~DiscreteAttack() {
    if (!owner) // no ship took it
        return;
    Ship& ship = GetShip();
    // The moves exist only after Start, so a task that ended before it has none to finish.
    if (maneurs)
        maneurs->FinishAll();
    ship.GetWeapons().StopAll();
    ship.EnableTowerAI(false);
    ship.OnAttackOver();
    // Balances the OnAttackedBy that SetTarget sent when it took this target.
    if (target)
        target->OnAttackEnded(ship);
}

void DiscreteAttack::Start() {
    AIShipTask::Start();
    Ship& ship = GetShip();
    startTime = ship.game.clock.gameTime;
    constexpr float degrees = 0.017453292f;
    float angle = 0;
    // The setting is in degrees and is kept as a cosine: 60 would become 0.5, and a target counts
    // as in sight above that. Without the setting 0.93 stays, about 21.6 degrees.
    if (IniGetFloat(angle, ship.game.settingsPath, "Attack", "FireAngle"))
        fireCosine = std::cos(angle * degrees);
    maneurs.emplace(*this);
}

// Not from the start: the ship may still have been loading then.
void DiscreteAttack::LetGunnersFight() {
    // The exchange returns the old value, so only the first call switches the gunners on, though
    // this runs in every frame.
    if (!std::exchange(gunnersFight, true))
        GetShip().EnableTowerAI(true);
}

float DiscreteAttack::GetTime() const {
    // Subtracted as doubles first, so that a long game time doesn't cost the short difference its
    // precision.
    return static_cast<float>(GetShip().game.clock.gameTime - startTime);
}

std::string DiscreteAttack::GetDebugText() const {
    return "/Attack: " + (maneurs ? maneurs->GetNames() : std::string()) + "\n";
}

// ---- The record

void DiscreteAttack::Load(const dmShip& record, std::uint32_t index) {
    AIShipTask::Load(record, index);
    const auto* type = dynamic_cast<const dmShipInfo*>(record.typeRecord);
    // A strategy given by name goes before the ship's type, and an unknown name means a fighter.
    // With neither name nor type the default stays.
    if (!wantedStrategy.IsEmpty())
        strategy = wantedStrategy == "TorpedoAttack"       ? AsTorpedoBomber
                   : wantedStrategy == "BattleplaneAttack" ? AsBattleplane
                                                           : AsFighter;
    else if (type)
        strategy = type->AirType == dmShipInfo::TorpedoBomber ? AsTorpedoBomber
                   : type->AirType == dmShipInfo::BattlePlane ? AsBattleplane
                                                              : AsFighter;
    // A single target that is already there is taken at once. Several, or one still to come, are
    // left to SelectTarget.
    if (targets.size() == 1 && targets[0].GetObject())
        SetTarget(targets[0].GetObject());
}

void DiscreteAttack::Describe(TaskRecord& record) {
    AIShipTask::Describe(record);
    record.Rare("Strategy", wantedStrategy);
    record("MultipleTargets", multipleTargets);
    // Must follow the reading of "MultipleTargets", since the base version answers with that flag.
    if (ChoosesItself())
        return;
    std::vector<ObjectRefEx> named = targets;
    // When saving, the present target stands in if none of the named ones has a record. This
    // happens in a copy, so the task's own list doesn't change.
    if (!record.IsRead() && target && std::ranges::none_of(named, &ObjectRefEx::GetRecord))
        named = {ObjectRefEx(target->GetDescription())};
    record("Target", named);
    if (record.IsRead())
        targets = named;
    record.Rare("System", system);
}

// ---- The target

const AttackTable::Level* DiscreteAttack::GetLevel() const {
    return table ? table->GetLevel(owner->GetLevel()) : nullptr;
}

bool DiscreteAttack::IsTargetLost() const {
    return !target || !target->GetDescription() || target->IsExploded() || HasPeace();
}

// A pilot who looks for enemies leaves those alone who aren't any more. One who was told whom to attack does
// it.
bool DiscreteAttack::HasPeace() const {
    return foundEnemy && targets.empty() && target && !GetShip().Fights(*target);
}

void DiscreteAttack::SetTarget(LiveObject* newTarget) {
    Ship& ship = GetShip();
    if (newTarget != target) {
        if (target)
            target->OnAttackEnded(ship);
        target = newTarget;
        if (newTarget)
            newTarget->OnAttackedBy(ship);
        targetPoint = MultitargetObject::None;
    }
    // Stays true if the pointer later empties by itself, which lets UpdateTarget tell a vanished
    // target from one that never was.
    hadTarget = newTarget != nullptr;
    foundEnemy = newTarget && ship.Fights(*newTarget);
    if (newTarget)
        ReadTable();
}

// The options of his moves follow the kind of the target.
void DiscreteAttack::ReadTable() {
    const dmShip* record = GetShip().GetShipRecord();
    const auto* type = record ? dynamic_cast<const dmShipInfo*>(record->typeRecord) : nullptr;
    // Needs a target and the moves, so callers check the target first.
    table = &GetAttackTable(TargetChoice::GetKind(*target), type ? type->AITable.View() : std::string_view());
    maneurs->UseLevel(table, owner->GetLevel());
}

void DiscreteAttack::ForgetLostTargets() {
    // Each is looked up anew before it is judged. One that isn't alive yet stays listed, and the
    // attack waits for it.
    std::erase_if(targets, [](ObjectRefEx& listed) {
        listed.Resolve();
        return listed.GetState() == ObjectRefEx::Gone ||
               (listed.GetObject() && listed.GetObject()->IsExploded());
    });
}

LiveObject* DiscreteAttack::SelectTarget(bool&) {
    const TargetChoice choice(GetShip());
    if (!multipleTargets) {
        ForgetLostTargets();
        return choice.FindAmong(targets);
    }
    system = {};
    constexpr float farthest = 50000; // metres
    const char* part = strategy == AsTorpedoBomber ? "Engines" : strategy == AsFighter ? "Weapons" : "";
    LiveObject* const found = strategy == AsTorpedoBomber ? choice.FindForTorpedoes()
                              : strategy == AsFighter     ? choice.FindForFighter()
                                                          : choice.FindAnything();
    // Too far away counts as nothing found, but `decided` stays false, so a present target isn't
    // dropped for it.
    if (!found || (found->GetPosition() - GetShip().GetPosition()).Length() > farthest)
        return nullptr;
    if (TargetChoice::HasPart(*found, part))
        system = part;
    return found;
}

bool DiscreteAttack::IsDone() const {
    // For named targets this relies on SelectTarget having just removed the lost ones.
    return multipleTargets ? !TargetChoice(GetShip()).FindAnything() : targets.empty();
}

bool DiscreteAttack::UpdateTarget() {
    bool decided = false;
    LiveObject* found = SelectTarget(decided);
    if (found && found->IsExploded())
        found = nullptr;
    // An empty result clears the target only if the choice was final, or if the old target
    // vanished or made peace. Otherwise the old one stays, and its table is read again for the
    // pilot's present level.
    if (found || decided || (hadTarget && (!target || HasPeace())))
        SetTarget(found);
    else if (target)
        ReadTable();
    return found != nullptr;
}

// False: there is nobody to fight in this frame.
bool DiscreteAttack::FindNewTarget(float time) {
    constexpr float reaction = 0.75f; // seconds
    Ship& ship = GetShip();
    maneurs->DropAll();
    ship.GetWeapons().StopAll();
    sinceTarget += time;
    // The counter begins at 1, so the first search comes at once. After a find it is 0, and the
    // next loss costs more than 0.75 seconds before a new search.
    if (sinceTarget > reaction) {
        sinceTarget = 0;
        if (UpdateTarget()) {
            // Or Step might drop the new target's plan in this same frame.
            sincePlan = 0;
            return true;
        }
        // A subclass may answer this with nothing, as the escort does, and then the search goes
        // on.
        if (IsDone())
            PostCompletionEvent();
    }
    // Step returns right after a failed search, so the ship must be kept from obstacles and the
    // ground here.
    KeepCourse();
    KeepAboveGround();
    return false;
}

void DiscreteAttack::PostCompletionEvent() {
    Post("Attack", "Completed");
    status = Completed;
}

std::unique_ptr<AIShipTask> MakeDiscreteAttack(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<DiscreteAttack>(priority, listener);
}
