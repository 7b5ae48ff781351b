/*
 * Flies ships past something or away, and takes them out of the scenario once they are far enough
 * off. The tasks measure a distance in each Step and end through LeaveWorld. FlyBy and Leave steer
 * for a point by means of TaskFlyTo, while TempShip only watches the distance and gives no orders
 * to the ship.
 */
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ai/task_target.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "ships/ship.h"
#include "world/ship.h"

// Tasks of ships that are there to be seen. They leave the world when the player is far from them.

namespace {

// Without an object the distance is 0, so a ship never counts as far away while there is no
// player.
double GetDistance(const Ship& ship, const LiveObject* object) {
    return object ? (object->GetPosition() - ship.GetPosition()).Length() : 0;
}

// Returns true so that a Step can pass it straight on. Without a scenario or a description nothing
// is removed and the task is merely completed.
bool LeaveWorld(AIShipTask& task) {
    task.status = AIShipTask::Completed;
    Ship& ship = task.GetShip();
    if (ship.game.scenario && ship.GetDescription())
        ship.game.scenario->RemoveObject(*ship.GetDescription(), false);
    return true;
}

// Worked out anew in each step from the present position and nose, the point moves along with the
// ship, which thus flies straight on.
TVector<double> GetPlaceAhead(const Ship& ship, float distance) {
    return ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), {0, 0, distance}));
}

// "FlyBy": past an object, or past the player who is there already.
class TaskFlyBy final : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;

    const char* GetTypeName() const override { return "FlyBy"; }

    bool Step() override {
        const TaskTarget::Presence state = target.Find();
        // While the target is still expected, neither the time nor the steering runs.
        if (state == TaskTarget::Expected)
            return false;
        Ship& ship = GetShip();
        // Once set it stays set; a target that is gone counts as passed.
        passed |= state == TaskTarget::None;
        const double distance =
            GetDistance(ship, state == TaskTarget::Live ? target.Get() : ship.game.GetPlayer());
        time += ship.game.clock.frameTime;
        // Beyond 25000 m it leaves in any case. At 22000 m it leaves after 20 seconds if it has
        // not passed yet, but flies on if it has.
        if (distance > 25000 || (!passed && time > 20 && distance > 20000))
            return LeaveWorld(*this);
        constexpr Arrival arrival{.radius = 1000};
        // Before passing, the answer of SteerToPoint decides when the ship turns to flying
        // straight on.
        if (passed)
            SteerToPoint(GetPlaceAhead(ship, 10000), arrival);
        else
            passed = SteerToPoint(target.ToLocation({0, 500, 3000}), arrival);
        return false;
    }

private:
    void Describe(TaskRecord& record) override {
        TaskFlyTo::Describe(record);
        // Once passed, the target is left out of the record.
        if (!passed)
            record("Target", target);
    }

    TaskTarget target;
    bool passed = false;
    float time = 0; // seconds
};

// "Leave": away from the player.
class TaskLeave final : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;

    const char* GetTypeName() const override { return "Leave"; }

    bool Step() override {
        Ship& ship = GetShip();
        constexpr float far = 50000;
        if (GetDistance(ship, ship.game.GetPlayer()) > far)
            return LeaveWorld(*this);
        SteerToPoint(GetPlaceAhead(ship, far), {.radius = 1000});
        return false;
    }
};

// "TempShip": whatever else it does, it goes when nobody sees it.
class TaskTempShip final : public AIShipTask {
public:
    using AIShipTask::AIShipTask;

    const char* GetTypeName() const override { return "TempShip"; }

    bool Step() override {
        Ship& ship = GetShip();
        constexpr double far = 30000;
        // LeaveWorld runs only if the distance test holds, so until then this is a plain false.
        return GetDistance(ship, ship.game.GetPlayer()) > far && LeaveWorld(*this);
    }
};

} // namespace

std::unique_ptr<AIShipTask> MakeFlyBy(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskFlyBy>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeLeave(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskLeave>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeTempShip(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskTempShip>(priority, listener);
}
