/*
 * Flies bombing runs by steering in turn to a point above the current target and to the end of a
 * run beyond it. Each step first makes sure of a target and of loaded bombs, and ends the task
 * when either has run out. A drop or an arrival above the target starts a run, and reaching its
 * end sends the ship back. Meanwhile the task holds the roll engines and the turrets, which the
 * destructor gives back.
 */
#include "ai/ai_ship.h"
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ai/task_target.h"
#include "engine/script/table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "weaponry/rockets.h"
#include "weaponry/weapons.h"
#include "world/location.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

namespace {

// "Bombing": one target on the ground after the other, in runs over it. The turrets fight meanwhile.
class Bombing final : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;
    ~Bombing() override {
        if (!owner)
            return;
        // Undoes KeepWingsLevel, which marks both roll engines as not working while it sets their
        // output itself.
        for (const int channel : {RollLeft, RollRight})
            GetShip().GetEngine(channel).working = true;
        GetShip().EnableTowerAI(false);
    }

    const char* GetTypeName() const override { return "Bombing"; }

    bool Step() override {
        // ChooseTarget has dropped those that are gone for good, so an empty list ends the task.
        // If some are listed but not present yet, the step does nothing and the task waits.
        if (!current.Get() && !ChooseTarget())
            return targets.empty() && End("NoTarget");
        Ship& ship = GetShip();
        ship.EnableTowerAI(true);
        Bombs* const bombs = FindBombs();
        if (!bombs)
            return End("NoAmo");
        const TVector<double> target = current->GetPosition();
        TVector<double> up;
        TVector<double>::GetNormalized(up, target);
        // At least 1000 metres up: a radius of 450 gives just that, a radius of 600 gives 1300.
        const TVector<double> above = target + up * std::max(2.0 * current->GetRadius() + 100, 1000.0);
        KeepWingsLevel();
        sinceDropped += ship.game.clock.frameTime;
        constexpr float pause = 30; // seconds
        // The count starts at zero with the task, so the first bomb waits out the pause, too.
        if (sinceDropped > pause && bombs->CanHitPoint(target)) {
            bombs->Fire(ShotTarget(target));
            bombs->StopFiring();
            StartRun(above);
            sinceDropped = 0;
        }
        Arrival arrival{.radius = 500};
        // The end of a run may be passed loosely, but the way to the target has to be slow and
        // exact.
        if (!runs)
            arrival = {.radius = std::max(current->GetRadius(), 20.0f), .speedLimit = 100};
        if (!SteerToPoint(runs ? runEnd : above, arrival))
            return false;
        if (runs)
            runs = false;
        else
            StartRun(above);
        return false;
    }

private:
    void Describe(TaskRecord& record) override {
        TaskFlyTo::Describe(record);
        std::vector<ObjectRefEx> named(targets.begin(), targets.end());
        // The current target goes in front so that a saved game keeps it. Reading fills only the
        // waiting list, from which ChooseTarget then picks anew.
        if (current.GetRecord())
            named.insert(named.begin(), current);
        record("Targets", named);
        if (record.IsRead())
            targets.assign(named.begin(), named.end());
    }

    bool End(const char* reason) {
        status = Completed;
        Post("Bombing", reason);
        return false;
    }

    // The nearest one; what lies behind counts as up to three times as far.
    bool ChooseTarget() {
        std::erase_if(targets, [](TaskTarget& target) { return target.Find() == TaskTarget::None; });
        const Ship& ship = GetShip();
        const N5mVector forward = ToWorld(ship.GetOrientation(), {0, 0, 1});
        auto best = targets.end();
        float least = 0;
        for (auto target = targets.begin(); target != targets.end(); ++target) {
            // Not present yet: it can't be scored, but stays in the list for later.
            if (!target->Get())
                continue;
            const N5mVector way = (target->Get()->GetPosition() - ship.GetPosition()).ToFloat();
            // One 2500 metres ahead scores 2500 and beats one 1000 metres behind, which scores
            // 3000.
            const float score = way.Length() * (2 - forward.DotWith(WithLength(way, 1)));
            if (best == targets.end() || score < least) {
                best = target;
                least = score;
            }
        }
        if (best == targets.end())
            return false;
        // Copied before the erase, which makes the iterator invalid.
        current = *best;
        targets.erase(best);
        return true;
    }

    Bombs* FindBombs() const {
        Weapons& weapons = GetShip().GetWeapons();
        for (int i = 0; i < weapons.Count(); ++i)
            if (auto* bombs = dynamic_cast<Bombs*>(&weapons[i]); bombs && bombs->GetAmmo() != 0)
                return bombs;
        return nullptr;
    }

    // Over the target and away, upwards.
    void StartRun(const TVector<double>& above) {
        const Ship& ship = GetShip();
        TVector<double> up;
        TVector<double>::GetNormalized(up, above);
        N5mVector way = (above - ship.GetPosition()).ToFloat();
        // If the point already lies behind the nose, the run goes the opposite way, so that the
        // ship flies on instead of turning about.
        if (way.DotWith(ToWorld(ship.GetOrientation(), {0, 0, 1})) < 0)
            way = -way;
        // Takes out the vertical part, so the 7000 metres are level and the climb comes from the
        // 3500 alone.
        way -= up.ToFloat() * way.DotWith(up.ToFloat());
        runEnd = above + Widen(WithLength(way, 7000)) + up * 3500;
        runs = true;
    }

    void KeepWingsLevel() {
        Ship& ship = GetShip();
        const N5mVector up = ToBody(ship.GetOrientation(), ship.GetLocalUp());
        // Less and less while the nose points up or down: there is no horizon then.
        const float hold = std::abs(1 - (std::max(std::abs(up.z), 0.9f) - 0.9f) * 10);
        const N5mVector across = WithLength({up.x, up.y, 0}, 1);
        // Zero when level, and full from 60 degrees of bank on, where across.y falls to 0.5.
        const float tilt = (1 - std::max(across.y, 0.5f)) * 2 * hold;
        // The small power makes even a slight tilt count: 0.1, about 18 degrees of bank, already
        // gives an effort of 50 out of 100.
        const float effort = 100 * (std::max(std::pow(tilt, 0.3f), 0.001f) - 0.001f);
        ShipEngine &left = ship.GetEngine(RollLeft), &right = ship.GetEngine(RollRight);
        left.working = right.working = false;
        // One engine pushes at a time. Exactly upside down across.x is 0 and the left one takes
        // it, so the ship still rolls back.
        left.current = across.x > 0 ? 0 : std::min(effort, left.maximum);
        right.current = across.x > 0 ? std::min(effort, right.maximum) : 0;
    }

    std::vector<TaskTarget> targets; // that wait for their turn
    TaskTarget current;
    bool runs = false;
    // Set by StartRun, and read only while runs is true.
    TVector<double> runEnd;
    float sinceDropped = 0; // seconds
};

} // namespace

std::unique_ptr<AIShipTask> MakeBombing(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<Bombing>(priority, listener);
}
