#include "ai/adv_point.h"
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "engine/script/table.h"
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
        if (isLast || strict) {
            Arrival arrival;
            constexpr float closest = 20; // metres: nearer than that nobody stops, or gets in passing
            arrival.radius = std::max(radius, closest);
            arrival.speed = isLast ? 0 : AnySpeed;
            arrival.minimumHeight = height;
            if (!SteerToPoint(target, arrival))
                return false;
            if (isLast)
                return Arrive();
        } else if (!SteerAlongPath(target, direction, projection, height)) {
            return false;
        }
        TellPoint(target);
        ++next;
        BeginLeg();
        return false;
    }

    void Load(const dmShip& record, std::uint32_t index) override {
        TaskFlyTo::Load(record, index);
        const N5cHandle parameters = record.AI[index].Parameters;
        const auto number = [&](const char* key, double usual) {
            return parameters.HasMember(key) ? parameters.Member(key).GetNumber() : usual;
        };
        radius = static_cast<float>(number("Radius", 0));
        height = static_cast<float>(number("Height", 1000));
        speedLimit = static_cast<float>(number("SpeedLimit", -1));
        strict = number("Strict", 0) != 0;
        const N5cHandle list = parameters.HasMember("Points") ? parameters.Member("Points") : N5cHandle();
        points.clear();
        for (std::uint32_t i = 0; i < list.Count(); ++i)
            points.push_back(AdvPoint::ReadFromScript(list.ValueAt(i)));
        next =
            static_cast<std::size_t>(std::clamp(number("Next", 0), 0.0, std::max(points.size() - 1.0, 0.0)));
        BeginLeg();
    }

    void Save(dmShip& record, std::uint32_t index) const override {
        TaskFlyTo::Save(record, index);
        const N5cHandle& parameters = record.AI[index].Parameters;
        parameters.Member("Radius").Set(radius);
        const N5cHandle list = N5cHandle::New<N5cTable>();
        for (const AdvPoint& point : points)
            list.As<N5cTable>()->Append(*point.Save());
        parameters.Member("Points").Set(list);
        parameters.Member("Next").Set(next);
        parameters.Member("Strict").Set(strict);
        parameters.Member("Height").Set(height);
        if (speedLimit >= 0)
            parameters.Member("SpeedLimit").Set(speedLimit);
    }

private:
    const TVector<double>& GetPlace(std::size_t index) {
        return points[index].GetWorldPosition(GetShip().game.starSystem.get());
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

    // A point is passed when the ship goes through the plane that lies there across the way to the next one.
    void BeginLeg() {
        if (next + 1 >= points.size())
            return;
        const TVector<double> ship = GetShip().GetPosition(), here = GetPlace(next);
        direction = (GetPlace(next + 1) - (next == 0 ? ship : here)).ToFloat();
        projection = (here - ship).ToFloat().DotWith(direction);
    }

    std::vector<AdvPoint> points;
    std::size_t next = 0;
    N5mVector direction; // of the way behind the next point
    float projection = 0;
    float radius = 0;
    float height = 1000; // the least one above the ground
    bool strict = false; // it must come near each point
};

} // namespace

std::unique_ptr<AIShipTask> MakeFlyPath(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskFlyThroughPoints>(priority, listener);
}
