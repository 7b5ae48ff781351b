#include "ai/ai_ship.h"
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ai/task_target.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/object_value.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "world/ship.h"

#include <algorithm>

// Tasks that fly to an object, which is no obstacle then.

namespace {

class TaskToTarget : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;

    bool FilterTaskObject(const LiveObject& object) override { return &object == target.Get(); }

protected:
    void Describe(TaskRecord& record) override {
        TaskFlyTo::Describe(record);
        record("Target", target);
    }

    TaskTarget target;
};

// "FlyToObject": stops near it.
class TaskFlyToObjectPoint final : public TaskToTarget {
public:
    using TaskToTarget::TaskToTarget;

    const char* GetTypeName() const override { return "FlyToObject"; }

    bool Step() override {
        const TaskTarget::Presence state = target.Find();
        if (state == TaskTarget::Expected)
            return false;
        Arrival arrival;
        arrival.speed = 0;
        if (state == TaskTarget::Live)
            arrival.radius =
                radius < 0 ? std::max(1000.0f, target->GetRadius() + 1500) : std::max(radius, 20.0f);
        if (state == TaskTarget::Live && !SteerToPoint(target.ToLocation(offset), arrival))
            return false;
        status = Completed;
        if (hovers) // in air: elsewhere that ends at once
            owner->AddTask(MakeAutoLanding(1, nullptr));
        const N5cHandle event = MakeShipEvent("FlyToObject", GetShip());
        if (state == TaskTarget::Live)
            event.Member("object").Set(MakeObjectValue(target->GetDescription()));
        GetShip().game.vm->PostEvent(event);
        return false;
    }

private:
    void Describe(TaskRecord& record) override {
        TaskToTarget::Describe(record);
        record("Radius", radius);
        record("Point", offset);
        record.Rare("Hover", hovers);
    }

    N5mVector offset;    // in the frame of the object
    float radius = -1;   // below 0: as the size of the object asks for
    bool hovers = false; // afterwards, low over the ground
};

// "Follow": keeps its place beside the object until that is gone.
class TaskFollow final : public TaskToTarget {
public:
    using TaskToTarget::TaskToTarget;

    const char* GetTypeName() const override { return "Follow"; }

    bool Step() override {
        const TaskTarget::Presence state = target.Find();
        if (state == TaskTarget::None)
            status = Completed;
        if (state != TaskTarget::Live)
            return false;
        TVector<double> aim = target.ToLocation(displacement);
        Arrival arrival;
        arrival.radius = 200;
        arrival.speed = 0;
        arrival.minimumHeight = 500;
        if (const auto* leader = dynamic_cast<const Ship*>(target.Get())) {
            if (leader->altitude < 700)
                aim += Widen(leader->GetWayUp() * 500);
            const N5mVector way = WithLength((aim - GetShip().GetPosition()).ToFloat(), 1);
            arrival.speed = std::max(leader->GetVelocity().DotWith(way), 0.0f);
        }
        SteerToPoint(aim, arrival);
        return false;
    }

private:
    void Describe(TaskRecord& record) override {
        TaskToTarget::Describe(record);
        record("Displacement", displacement);
    }

    N5mVector displacement; // in the frame of the object
};

// "FlyIntoGate": straight into its ring, from the side on which the ship is. The ring carries it away.
class TaskFlyIntoGate final : public TaskToTarget {
public:
    using TaskToTarget::TaskToTarget;

    const char* GetTypeName() const override { return "FlyIntoGate"; }

    bool Step() override {
        const TaskTarget::Presence state = target.Find();
        if (state == TaskTarget::Expected)
            return false;
        Ship& ship = GetShip();
        const auto location = [](const LiveObject& object) {
            return object.GetDescription() ? object.GetDescription()->location : nullptr;
        };
        if (state == TaskTarget::None || location(*target.Get()) != location(ship))
            return End();
        const N5mVector way = (ship.GetPosition() - target->GetPosition()).ToFloat();
        constexpr float far = 2500, elsewhere = 100000;
        if (stage == 1 && way.Length() > elsewhere)
            return End(); // the other gate is in the same location
        const float side = ToBody(target->GetOrientation(), way).y < 0 ? -1 : 1;
        Arrival arrival;
        if (stage == 0) {
            arrival.radius = 200;
            if (SteerToPoint(target.ToLocation({0, 600 * side, 0}), arrival))
                stage = 1;
        } else if (SteerToPoint(target->GetPosition(), arrival)) {
            return End();
        }
        if (stage != 0 || way.Length() <= far)
            SetAfterburnerWanted(false);
        return false;
    }

    void Load(const dmShip& record, std::uint32_t index) override {
        TaskToTarget::Load(record, index);
        const dmLocationObject* gate = target.GetRecord();
        if (!gate || gate->kind == ObjectKind::Gate)
            return;
        status = Completed;
        Post("FlyIntoGate", "InvalidType");
    }

private:
    void Describe(TaskRecord& record) override {
        TaskToTarget::Describe(record);
        record.Within("Point", stage, 0, 1);
    }

    bool End() {
        status = Completed;
        Post("FlyIntoGate");
        return false;
    }

    int stage = 0; // 1: into the ring
};

} // namespace

std::unique_ptr<AIShipTask> MakeFlyToObject(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskFlyToObjectPoint>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeFollow(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskFollow>(priority, listener);
}
std::unique_ptr<AIShipTask> MakeFlyIntoGate(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskFlyIntoGate>(priority, listener);
}
