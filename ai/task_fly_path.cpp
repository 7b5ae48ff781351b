#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "engine/script/vectors.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "world/ship.h"

#include <algorithm>

namespace {

// "FlyPath": through a list of points; it stops at the last one.
class TaskFlyThroughPoints final : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;

    const char* GetTypeName() const override { return "FlyPath"; }

    bool Step() override {
        if (next >= points.size())
            return Arrive();
        const TVector<double> target = GetPlace(next);
        const bool isLast = next + 1 == points.size();
        Arrival arrival{.minimumHeight = height};
        if (isLast || strict) {
            constexpr float closest = 20; // metres: nearer than that nobody stops, or gets in passing
            arrival.radius = std::max(radius, closest);
            arrival.speed = isLast ? 0 : Arrival::AnySpeed;
            if (speedLimit >= 0)
                arrival.speedLimit = speedLimit;
        }
        if (!HasPassed(target) && !SteerToPoint(target, arrival))
            return false;
        if (isLast)
            return Arrive();
        TellPoint(target);
        ++next;
        BeginLeg();
        return false;
    }

    void Load(const dmShip& record, std::uint32_t index) override {
        TaskFlyTo::Load(record, index);
        BeginLeg();
    }

private:
    void Describe(TaskRecord& record) override {
        TaskFlyTo::Describe(record);
        record("Radius", radius);
        record("Points", points);
        record.Within("Next", next, 0, std::max(static_cast<double>(points.size()) - 1, 0.0));
        record("Strict", strict);
        record("Height", height);
        record.Rare("SpeedLimit", speedLimit, -1);
    }

    TVector<double> GetPlace(std::size_t index) {
        constexpr float over = 500; // metres
        return FindPlace(points[index], over);
    }

    bool Arrive() {
        status = Completed;
        Post("FlyPath");
        return false;
    }

    void TellPoint(const TVector<double>& passed) {
        const N5cHandle event = MakeShipEvent("FlyPathPoint", GetShip());
        event.Member("index").Set(next);
        event.Member("point").Set(N5cHandle::New<N5cVector>(passed));
        event.Member("next").Set(N5cHandle::New<N5cVector>(GetPlace(next + 1)));
        GetShip().game.vm->PostEvent(event);
    }

    // The plane that lies there across the way to it.
    bool HasPassed(const TVector<double>& point) const {
        return !strict && next + 1 < points.size() &&
               (point - GetShip().GetPosition()).ToFloat().DotWith(direction) <= 0;
    }

    void BeginLeg() {
        if (next < points.size())
            direction = (GetPlace(next) - GetShip().GetPosition()).ToFloat();
    }

    std::vector<AdvPoint> points;
    std::size_t next = 0;
    N5mVector direction; // in which the next point lay behind the one before
    float radius = 0;
    float height = 1000;   // the least one above the ground
    float speedLimit = -1; // metres per second; below 0 there is none
    bool strict = false;   // it must come near each point
};

} // namespace

std::unique_ptr<AIShipTask> MakeFlyPath(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskFlyThroughPoints>(priority, listener);
}
