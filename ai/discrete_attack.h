#pragma once

#include "ai/ai_ship_task.h"
#include "ai/attack_maneurs.h"
#include "engine/core/all_collection.h"
#include "objects/multitarget_object.h"
#include "objects/object_reference.h"

#include <optional>
#include <vector>

// Fights a target, several ones, or whoever is an enemy. The attack table of the target's kind says how.
//
//   "Target"           its name, or a table of names
//   "MultipleTargets"  1: all enemies, whatever "Target" says
//   "System"           what to aim at on large things: "Weapons", "Engines"
//   "Strategy"         how he chooses: "TorpedoAttack", "BattleplaneAttack", else as fighters do. Without it,
//                      by the type of his ship
class DiscreteAttack : public AIShipTask, public AllCollection<DiscreteAttack> {
public:
    DiscreteAttack(std::uint32_t priority, AIShipTaskEvents* listener);
    ~DiscreteAttack() override;

    const char* GetTypeName() const override { return "DiscreteAttack"; }
    void Start() override;
    bool Step() override;
    void Load(const dmShip& record, std::uint32_t index) override;
    std::string GetDebugText() const override;

    LiveObject* GetTarget() const { return target; }

    // ---- For its moves

    AttackSituation situation;
    bool isSteered = false; // a move flies the ship in this frame

    TVector<double> GetAimPoint() const;
    float GetTime() const;       // seconds since the attack began
    float GetLeastSpeed() const; // who hangs still is an easy target

protected:
    void Describe(TaskRecord& record) override;
    void LetGunnersFight(); // in each frame
    // The next target. None keeps the present one, unless `decided` is set.
    virtual LiveObject* SelectTarget(bool& decided);
    virtual void PostCompletionEvent();
    virtual bool ChoosesItself() const { return multipleTargets; } // nobody is named to it
    bool UpdateTarget();                                           // true when one was found

private:
    friend class TargetChoice;
    enum Strategy { AsFighter, AsTorpedoBomber, AsBattleplane };

    const AttackTable::Level* GetLevel() const;
    void SetTarget(LiveObject* newTarget);
    void ReadTable();
    bool IsTargetLost() const;
    bool HasPeace() const;
    bool FindNewTarget(float time);
    void ForgetLostTargets();
    bool IsDone() const;

    // ---- Steps of a frame, in discrete_attack_step.cpp
    struct Aim;
    void ChooseWeapons(float time);
    void ChooseTargetPoint();
    Aim LookAtTarget();
    void LockMissiles(const Aim& aim);
    bool ShootAtEngine();
    void Shoot(const Aim& aim, const AttackTable::Level& level);
    TVector<double> PickPoint(const Aim& aim, const AttackTable::Level& level) const;
    void KeepCourse();
    void LimitSpeed(const Aim& aim, float speedLimit);
    void KeepClearOfTarget(const Aim& aim);
    void KeepAboveGround();

    std::optional<AttackManeurs> maneurs; // as soon as the task has a ship
    LiveObjectPointer target;
    bool hadTarget = false;           // that is gone unless `target` says otherwise
    bool foundEnemy = false;          // as such he chose it
    std::vector<ObjectRefEx> targets; // those that were named
    bool multipleTargets = false;
    N5String system;
    int targetPoint = MultitargetObject::None;
    N5String wantedStrategy; // by its name
    Strategy strategy = AsFighter;

    const AttackTable* table = nullptr; // for the present target
    bool gunnersFight = false;
    double startTime = 0;                                   // of the game's clock
    float sincePlan = 0, sinceWeapons = 0, sinceTarget = 1; // seconds
    float fireCosine = 0.93f;
};
