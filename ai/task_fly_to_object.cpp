#include "ai/ai_ship.h"
#include "ai/landing_place.h"
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ai/task_target.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "objects/artificial_object.h"
#include "objects/game_scene.h"
#include "objects/location.h"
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

// "FlyToObject": stops near it. Whoever is to hover comes as near beside it as its size allows; if it stands
// on the ground he stays in the air there.
class TaskFlyToObjectPoint final : public TaskToTarget {
public:
    using TaskToTarget::TaskToTarget;

    const char* GetTypeName() const override { return "FlyToObject"; }

    // To the place beside it he may come from above.
    bool FilterTaskObject(const LiveObject& object) override {
        return TaskToTarget::FilterTaskObject(object) && !(hovers && StandsOnGround());
    }

    bool Step() override {
        const TaskTarget::Presence state = target.Find();
        if (state == TaskTarget::Expected)
            return false;
        if (state == TaskTarget::Live && !Approach())
            return false;
        status = Completed;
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

    bool StandsOnGround() const {
        const auto* const placed = dynamic_cast<const ArtificialObject*>(target.Get());
        return placed && placed->IsOnGround();
    }

    bool Approach() {
        const float closest =
            radius < 0 ? std::max(1000.0f, target->GetRadius() + 1500) : std::max(radius, 20.0f);
        if (!hovers)
            return SteerToPoint(target.ToLocation(offset), {.radius = closest, .speed = 0});
        constexpr float near = 100, slow = 5; // metres, metres per second
        if (!SteerToPoint(StandsOnGround() ? FindPlaceBeside() : target->GetPosition(),
                          {.radius = StandsOnGround() ? near : GetDistanceBeside(), .speed = 0}))
            return false;
        if (!IsLoading() && GetShip().GetSpeed() < slow)
            return true;
        owner->Decelerate();
        return false;
    }

    // It is in sight of the eye behind the ship, and may turn out to be large.
    bool IsLoading() const {
        constexpr double inSight = 0.8;
        const auto* const placed = dynamic_cast<const ArtificialObject*>(target.Get());
        const double away = (GetShip().GetPosition() - target->GetPosition()).Length();
        return placed && !placed->IsInScene() && away < inSight * placed->GetViewDistance();
    }

    // How large it is nobody knows before it comes into sight.
    float GetDistanceBeside() const {
        constexpr float large = 2000;
        const auto* const placed = dynamic_cast<const ArtificialObject*>(target.Get());
        const bool isKnown = !placed || placed->IsInScene();
        return 1.1f * (isKnown ? target->GetRadius() : std::min(large, 0.5f * placed->GetViewDistance())) +
               150;
    }

    // On the side from which he came.
    TVector<double> FindPlaceBeside() {
        constexpr float height = 150; // metres
        const Ship& ship = GetShip();
        const N5mVector up = GetUpAt(ship, *target.Get());
        const auto flatten = [&](const N5mVector& way) { return way - up * way.DotWith(up); };
        N5mVector side = flatten(ToWorld(target->GetOrientation(), offset));
        if (side == N5mVector()) {
            side = flatten((ship.GetPosition() - target->GetPosition()).ToFloat());
            if (side.Length() < 1) // he comes from straight above it
                side = flatten(ToWorld(ship.GetOrientation(), {0, 1, 1}));
            offset = ToBody(target->GetOrientation(), WithLength(side, 1));
        }
        const TVector<double> place =
            target->GetPosition() + Widen(WithLength(side, GetDistanceBeside()) + up * height);
        TarnLocation* const location = ship.game.starSystem.get();
        if (!location || location->GetAsteroids())
            return place;
        return place + Widen(up * (height - location->SurfaceDistance(place, nullptr)));
    }

    N5mVector offset;    // in the frame of the object
    float radius = -1;   // below 0: as the size of the object asks for
    bool hovers = false; // the offset only says on which side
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
        Arrival arrival{.radius = 200, .speed = 0, .minimumHeight = 500, .isFollowed = true};
        if (const auto* leader = dynamic_cast<const Ship*>(target.Get())) {
            if (leader->altitude < 700)
                aim += Widen(leader->GetWayUp() * 500);
            const N5mVector way = WithLength((aim - GetShip().GetPosition()).ToFloat(), 1);
            arrival.speed = std::max(leader->GetVelocity().DotWith(way), 0.0f);
        }
        if (SteerToPoint(aim, arrival) && GetShip().IsPlayer() && GetShip().GetSpeed() < 2)
            owner->LiesReady(); // he may take the stick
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
        if (stage == 0) {
            if (SteerToPoint(target.ToLocation({0, 600 * side, 0}), {.radius = 200}))
                stage = 1;
        } else if (SteerToPoint(target->GetPosition(), {})) {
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
