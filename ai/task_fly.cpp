/*
 * Steers a ship to one point, which may lie in another location, and completes when SteerToPoint
 * reports it there. Load converts such a point into the ship's own location for steering and keeps
 * the original beside the destination. Step goes back to the original once the ship's record shows
 * the new location; until then Save writes the original.
 */
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ships/ship.h"
#include "world/location.h"
#include "world/location_system.h"
#include "world/ship.h"

#include <algorithm>

namespace {

// "Fly": to a point, also one of another location.
class TaskFlyToPoint final : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;

    const char* GetTypeName() const override { return "Fly"; }

    bool Step() override {
        const dmLocationObject* record = GetShip().GetDescription();
        // Without the test for a destination, two null locations would count as equal and an empty
        // point would replace the aim. The switch comes before steering, so this frame already
        // flies by the new coordinates.
        if (record && destination.Get() && record->location == destination.Get()) {
            point = pointThere;
            destination = {};
        }
        constexpr float closest = 20; // metres: nearer than that nobody stops
        if (SteerToPoint(FindPlace(point, 0), {.radius = std::max(radius, closest), .speed = 0})) {
            status = Completed;
            Post("Fly");
        }
        return false;
    }

    void Load(const dmShip& record, std::uint32_t index) override {
        TaskFlyTo::Load(record, index);
        const N5cHandle parameters = record.AI[index].Parameters;
        point = AdvPoint::ReadFromScript(FindMember(parameters, "Point"));
        const dmLocation* here = record.location;
        if (!here || !here->system || !parameters.HasMember("Location"))
            return;
        dmLocation* const there = here->system->FindLocation(parameters.Member("Location").GetString());
        if (!there || there == here)
            return;
        destination = there;
        // With a radius of 50000 and an altitude of 300 it lies 50300 from the centre.
        if (point.reference != AdvPoint::Center) // nobody is there to tell how high the ground is
            point.position = Widen(point.direction) * (there->GetRadius() + point.altitude);
        // Copied before the conversion overwrites it.
        pointThere = point;
        point = AdvPoint::FromVector(here->ConvertFrom(*there, point.position));
    }

    void Save(dmShip& record, std::uint32_t index) override {
        TaskFlyTo::Save(record, index);
        const N5cHandle& parameters = record.AI[index].Parameters;
        if (const dmLocation* there = destination.Get())
            parameters.Member("Location").Set(there->Name);
        // A converted point saved beside the location's name would be converted again by Load.
        parameters.Member("Point").Set((destination.Get() ? pointThere : point).Save());
    }

private:
    void Describe(TaskRecord& record) override {
        TaskFlyTo::Describe(record);
        record("Radius", radius);
    }

    AdvPoint point;
    AdvPoint pointThere; // the same in its own location, until the ship comes there
    WeakReference<dmLocation> destination;
    float radius = 0;
};

} // namespace

std::unique_ptr<AIShipTask> MakeFly(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskFlyToPoint>(priority, listener);
}
