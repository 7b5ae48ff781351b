#include "ai/discrete_attack.h"

#include "ai/ai_ship.h"
#include "ai/target_choice.h"
#include "ai/task_makers.h"
#include "engine/core/ini_cache.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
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
    if (maneurs)
        maneurs->FinishAll();
    ship.GetWeapons().StopAll();
    ship.EnableTowerAI(false);
    if (target)
        target->OnAttackEnded(ship);
}

void DiscreteAttack::Start() {
    AIShipTask::Start();
    Ship& ship = GetShip();
    startTime = ship.game.clock.gameTime;
    constexpr float degrees = 0.017453292f;
    float angle = 0;
    if (IniGetFloat(angle, ship.game.settingsPath, "Attack", "FireAngle"))
        fireCosine = std::cos(angle * degrees);
    maneurs.emplace(*this);
}

// Not from the start: the ship may still have been loading then.
void DiscreteAttack::LetGunnersFight() {
    if (!std::exchange(gunnersFight, true))
        GetShip().EnableTowerAI(true);
}

float DiscreteAttack::GetTime() const {
    return static_cast<float>(GetShip().game.clock.gameTime - startTime);
}

std::string DiscreteAttack::GetDebugText() const {
    return "/Attack: " + (maneurs ? maneurs->GetNames() : std::string()) + "\n";
}

// ---- The record

void DiscreteAttack::Load(const dmShip& record, std::uint32_t index) {
    AIShipTask::Load(record, index);
    const N5cHandle& parameters = record.AI[index].Parameters;
    const auto has = [&](const char* name) { return parameters.HasMember(name); };
    multipleTargets = has("MultipleTargets") && parameters.Member("MultipleTargets").GetNumber() != 0;
    targets.clear();
    if (!multipleTargets) {
        const auto add = [&](const N5cHandle& name) {
            if (dmLocationObject* found = record.location->FindObject(name.GetString().View()))
                targets.emplace_back(found);
        };
        if (has("Target")) {
            const N5cHandle names = parameters.Member("Target");
            if (names.As<N5cTable>())
                for (std::uint32_t i = 0; i < names.Count(); ++i)
                    add(names.ValueAt(i));
            else
                add(names);
        }
        if (has("System"))
            system = parameters.Member("System").GetString();
    }
    const auto* type = static_cast<const dmShipInfo*>(record.typeRecord);
    if (has("Strategy")) {
        const N5String name = parameters.Member("Strategy").GetString();
        strategy = name == "TorpedoAttack"       ? AsTorpedoBomber
                   : name == "BattleplaneAttack" ? AsBattleplane
                                                 : AsFighter;
    } else if (type) {
        strategy = type->AirType == dmShipInfo::TorpedoBomber ? AsTorpedoBomber
                   : type->AirType == dmShipInfo::BattlePlane ? AsBattleplane
                                                              : AsFighter;
    }
    if (targets.size() == 1 && targets[0].GetObject())
        SetTarget(targets[0].GetObject());
}

void DiscreteAttack::Save(dmShip& record, std::uint32_t index) const {
    AIShipTask::Save(record, index);
    const N5cHandle& parameters = record.AI[index].Parameters;
    parameters.Member("MultipleTargets").Set(multipleTargets);
    if (multipleTargets)
        return;
    std::vector<N5String> names;
    for (const ObjectRefEx& listed : targets)
        if (const dmLocationObject* known = listed.GetRecord())
            names.push_back(known->Name);
    if (names.empty() && target && target->GetDescription())
        names.push_back(target->GetDescription()->Name);
    if (names.size() == 1) {
        parameters.Member("Target").Set(names[0]);
    } else if (!names.empty()) {
        const N5cHandle table = N5cHandle::New<N5cTable>();
        for (const N5String& name : names)
            table.As<N5cTable>()->Append(*N5cHandle::New<N5cString>(name));
        parameters.Member("Target").Set(table);
    }
    if (!system.IsEmpty())
        parameters.Member("System").Set(system);
}

// ---- The target

const AttackTable::Level* DiscreteAttack::GetLevel() const {
    return table ? table->GetLevel(owner->GetLevel()) : nullptr;
}

bool DiscreteAttack::IsTargetLost() const {
    return !target || !target->GetDescription() || !TargetChoice::IsWhole(*target);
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
    hadTarget = newTarget != nullptr;
    if (newTarget)
        ReadTable();
}

// The options of his moves follow the kind of the target.
void DiscreteAttack::ReadTable() {
    const dmShip* record = GetShip().GetShipRecord();
    const auto* type = record ? static_cast<const dmShipInfo*>(record->typeRecord) : nullptr;
    table = &GetAttackTable(TargetChoice::GetKind(*target), type ? type->AITable.View() : std::string_view());
    maneurs->UseLevel(table, owner->GetLevel());
}

void DiscreteAttack::ForgetLostTargets() {
    std::erase_if(targets, [](ObjectRefEx& listed) {
        listed.Resolve();
        return listed.GetState() == ObjectRefEx::Gone ||
               (listed.GetObject() && !TargetChoice::IsWhole(*listed.GetObject()));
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
    if (!found || (found->GetPosition() - GetShip().GetPosition()).Length() > farthest)
        return nullptr;
    if (TargetChoice::HasPart(*found, part))
        system = part;
    return found;
}

bool DiscreteAttack::IsDone() const {
    return multipleTargets ? !TargetChoice(GetShip()).FindAnything() : targets.empty();
}

bool DiscreteAttack::UpdateTarget() {
    bool decided = false;
    LiveObject* found = SelectTarget(decided);
    if (found && !TargetChoice::IsWhole(*found))
        found = nullptr;
    if (found || decided || (hadTarget && !target))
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
    if (sinceTarget > reaction) {
        sinceTarget = 0;
        if (UpdateTarget()) {
            sincePlan = 0;
            return true;
        }
        if (IsDone())
            PostCompletionEvent();
    }
    KeepCourse();
    KeepAboveGround();
    return false;
}

void DiscreteAttack::PostCompletionEvent() {
    const N5cHandle event = MakeShipEvent("Attack", GetShip());
    event.Member("reason").Set("Completed");
    GetShip().game.vm->PostEvent(event);
    status = Completed;
}

std::unique_ptr<AIShipTask> MakeDiscreteAttack(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<DiscreteAttack>(priority, listener);
}
