#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "ai/task_target.h"
#include "ai/touch_down.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "stations/station_kinds.h"
#include "world/ship.h"

namespace {

// "LandOnPort": over its exit, and down.
class TaskLandOnPort final : public TaskTouchDown {
public:
    using TaskTouchDown::TaskTouchDown;

    const char* GetTypeName() const override { return "LandOnPort"; }

    bool Step() override {
        const TaskTarget::State state = target.Find();
        if (state == TaskTarget::Expected)
            return false;
        const auto* port = dynamic_cast<const PortBase*>(target.Get());
        if (!port) {
            status = Completed;
            return false;
        }
        if (!port->IsLoaded())
            return false;
        Ship& ship = GetShip();
        const N5mVector place =
            ToBody(port->GetOrientation(), (ship.GetPosition() - port->GetPosition()).ToFloat());
        if (!arrived) {
            Arrival arrival;
            arrival.radius = 12;
            arrival.speed = 10;
            arrival.minimumHeight = 300;
            arrived = SteerToPoint(port->ToLocation(port->GetExitPosition() + N5mVector{0, 0, 500}), arrival);
            hold = place;
            return false;
        }
        ship.SetPosition(port->ToLocation({hold.x, hold.y, place.z}));
        HoldStill();
        ship.holdLevelRequest = true;
        Sink();
        return false;
    }

    bool FilterTaskObject(Collidable& collidable) override {
        return target.Get() && dynamic_cast<StaticObject*>(&collidable) == target.Get();
    }

    void Load(const dmShip& record, std::uint32_t index) override {
        TaskTouchDown::Load(record, index);
        target.Load(GetShip(), record.AI[index].Parameters);
    }
    void Save(dmShip& record, std::uint32_t index) const override {
        TaskTouchDown::Save(record, index);
        target.Save(record.AI[index].Parameters);
    }

private:
    TaskTarget target;
    bool arrived = false;
    N5mVector hold; // where it arrived, in the frame of the port
};

} // namespace

std::unique_ptr<AIShipTask> MakeLandOnPort(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskLandOnPort>(priority, listener);
}
