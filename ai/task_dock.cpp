#include "ai/ai_ship.h"
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_target.h"
#include "app/game_app.h"
#include "engine/core/string_table.h"
#include "engine/script/vm.h"
#include "mission/scenario.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "ships/ship_events.h"
#include "stations/station_kinds.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

namespace {

// "Dock": through the check points of a station, one ship after the other.
class TaskDock final : public TaskFlyTo {
public:
    using TaskFlyTo::TaskFlyTo;
    ~TaskDock() override {
        if (owner)
            LetOthersIn();
    }

    const char* GetTypeName() const override { return "Dock"; }

    bool Step() override {
        const TaskTarget::State state = target.Find();
        if (state == TaskTarget::Expected)
            return false;
        Exterior* const station = GetStation();
        if (!station || (station->IsLoaded() && station->GetCheckPoints().empty()))
            return End();
        if (!station->IsLoaded())
            return false;
        if (GetShip().IsPlayer() && !station->CheckPointsEnabled()) {
            if (Scenario* const scenario = GetShip().app.scenario.get())
                scenario->pager.Add(
                    FillIn(Localise("pager_docking_closed"), target.GetRecord()->Name.CharPtr()));
            return End();
        }
        if (!station->IsFreeFor(GetShip())) {
            Wait(*station);
            return false;
        }
        if (stage == 0)
            Approach(*station);
        else if (FlyIn(*station))
            return End();
        LieLike(*station);
        return false;
    }

    // From the outside it is an obstacle; before an opening it is not.
    bool FilterTaskObject(const StaticObject& object) override {
        const Exterior* station = GetStation();
        if (!station || &object != station || station->GetCheckPoints().empty())
            return false;
        const auto& points = station->GetCheckPoints();
        const TVector<double> next =
            station->ToLocation(points[std::min<std::size_t>(stage, points.size() - 1)].position);
        const TVector<double> ship = GetShip().GetPosition();
        return (next - ship).LengthSquared() < (station->GetPosition() - ship).LengthSquared();
    }

    void Load(const dmShip& record, std::uint32_t index) override {
        TaskFlyTo::Load(record, index);
        const N5cHandle parameters = record.AI[index].Parameters;
        target.Load(GetShip(), parameters);
        if (parameters.HasMember("Point"))
            stage = static_cast<std::size_t>(std::clamp(parameters.Member("Point").GetNumber(), 0.0, 1000.0));
        const dmLocationObject* station = target.GetRecord();
        if (!station || station->kind == ObjectKind::Station)
            return;
        status = Completed;
        const N5cHandle event = MakeShipEvent("Dock", GetShip());
        event.Member("reason").Set("InvalidType");
        GetShip().app.vm->PostEvent(event);
    }
    void Save(dmShip& record, std::uint32_t index) const override {
        TaskFlyTo::Save(record, index);
        target.Save(record.AI[index].Parameters);
        record.AI[index].Parameters.Member("Point").Set(stage);
    }

private:
    static constexpr float DockingSpeed = 50; // metres per second

    Exterior* GetStation() const { return dynamic_cast<Exterior*>(target.Get()); }

    // Before the first check point, so that the ship comes in straight.
    static TVector<double> GetEntry(const Exterior& station) {
        const auto& points = station.GetCheckPoints();
        const N5mVector first = points[0].position;
        const N5mVector out = points.size() > 1 ? first - points[1].position : first;
        return station.ToLocation(first + WithLength(out, 300));
    }

    // Outside, until the other one is in.
    void Wait(Exterior& station) {
        constexpr double near = 6000;
        if (stage > 0 || (GetEntry(station) - GetShip().GetPosition()).Length() < near) {
            owner->Decelerate();
            SetAfterburnerWanted(false);
        } else {
            Approach(station);
        }
        stage = 0;
    }

    void Approach(Exterior& station) {
        speedLimit = -1;
        Arrival arrival;
        arrival.radius = 200;
        arrival.speed = DockingSpeed;
        const TVector<double> entry = GetEntry(station);
        constexpr double near = 2000; // from here on the others wait
        if (station.IsFreeFor(GetShip()) && (entry - GetShip().GetPosition()).Length() < near)
            station.dockingShip = &GetShip();
        if (SteerToPoint(entry, arrival))
            stage = 1;
        const TVector<double> first = station.ToLocation(station.GetCheckPoints()[0].position);
        if ((first - GetShip().GetPosition()).Length() <= near)
            SetAfterburnerWanted(false);
    }

    // True behind the last check point but one: from there to the last, ships are taken in.
    bool FlyIn(Exterior& station) {
        const auto& points = station.GetCheckPoints();
        const std::size_t last = points.size() > 1 ? points.size() - 2 : 0;
        const std::size_t next = std::min(stage - 1, last);
        station.dockingShip = &GetShip(); // also after a saved game
        station.currentCheckPoint = static_cast<int>(next);
        speedLimit = DockingSpeed;
        Arrival arrival;
        arrival.radius = std::max(points[next].radius, 5.0f);
        arrival.speed = DockingSpeed;
        const TVector<double> point = station.ToLocation(points[next].position);
        const bool passed = !TurnsFirst(point, arrival.radius) && SteerToPoint(point, arrival);
        SetAfterburnerWanted(false);
        if (passed)
            ++stage;
        return passed && next == last;
    }

    // A freighter would circle round a point beside it for ever.
    bool TurnsFirst(const TVector<double>& point, float radius) {
        constexpr float straight = 0.9f;
        const Ship& ship = GetShip();
        const N5mVector way = (point - ship.GetPosition()).ToFloat();
        if (way.Length() < radius || ToBody(ship.GetOrientation(), WithLength(way, 1)).z > straight)
            return false;
        owner->Decelerate();
        TurnToward(way);
        return true;
    }

    // Its floor is where the station's is.
    void LieLike(const Exterior& station) {
        const Ship& ship = GetShip();
        const N5mVector up = ToBody(ship.GetOrientation(), ToWorld(station.GetOrientation(), {0, 1, 0}));
        TurnAbout({0, 0, -std::atan2(up.x, up.y)});
    }

    bool End() {
        LetOthersIn();
        status = Completed;
        Post("Dock");
        return false;
    }

    void LetOthersIn() {
        Exterior* const station = GetStation();
        if (!station || station->GetDockingShip() != &GetShip())
            return;
        station->dockingShip = {};
        station->currentCheckPoint = -1;
    }

    TaskTarget target;
    std::size_t stage = 0; // check points that it has passed, and one more; 0 on the way there
};

} // namespace

std::unique_ptr<AIShipTask> MakeDock(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskDock>(priority, listener);
}
