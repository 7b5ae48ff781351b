#include "ai/ai_ship.h"
#include "ai/task_fly_to.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ai/task_target.h"
#include "engine/core/string_table.h"
#include "engine/script/vm.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "objects/scenario.h"
#include "ships/ship.h"
#include "ships/ship_docking.h"
#include "ships/ship_events.h"
#include "stations/station_kinds.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <optional>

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
        const TaskTarget::Presence state = target.Find();
        if (state == TaskTarget::Expected)
            return false;
        Exterior* const station = GetStation();
        if (!station || (station->IsLoaded() && station->GetCheckPoints().empty()))
            return End();
        if (!station->IsLoaded())
            return false;
        if (GetShip().IsPlayer() && !station->CheckPointsEnabled()) {
            if (Scenario* const scenario = GetShip().game.scenario.get())
                scenario->pager.Add(
                    FillIn(Localise("pager_docking_closed"), target.GetRecord()->Name.CharPtr()));
            return End();
        }
        if (GetShip().GetDocking().HoldsShip())
            return false; // out of the dock, and then in again
        if (!MayGoOn(*station)) {
            TellWhy(*station);
            Wait(*station);
            return false;
        }
        hasBerth = false;
        if (stage == 0)
            Approach(*station);
        else if (FlyIn(*station))
            return End();
        LieLike(*station);
        return false;
    }

    // From the outside it is an obstacle; before an opening it is not.
    bool FilterTaskObject(const LiveObject& object) override {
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
        const dmLocationObject* station = target.GetRecord();
        if (!station || station->kind == ObjectKind::Station)
            return;
        status = Completed;
        Post("Dock", "InvalidType");
    }

private:
    void Describe(TaskRecord& record) override {
        TaskFlyTo::Describe(record);
        record("Target", target);
        record.Within("Point", stage, 0, 1000);
        record.Within("Waited", waited, 0, 1e6);
    }

    static constexpr float DockingSpeed = 50; // metres per second at the last light, more at those before it

    Exterior* GetStation() const { return dynamic_cast<Exterior*>(target.Get()); }

    // From near by it asks for the way in. The player is a guest: he goes next.
    bool MayGoOn(Exterior& station) {
        constexpr double near = 6000;
        constexpr float patience = 180; // seconds from one point to the next
        Ship& ship = GetShip();
        const float time = ship.game.clock.frameTime;
        before = 0;
        if (ship.GetDocking().IsLeaving()) {
            before = 1;
        } else if (stage > 0 && station.IsFreeFor(ship)) {
            station.GiveWay(ship); // also after a saved game
        } else if ((station.ToLocation(station.GetEntry()) - ship.GetPosition()).Length() < near) {
            waited += time;
            before =
                station.AskForWay(ship, ship.IsPlayer() ? std::numeric_limits<float>::infinity() : waited);
        }
        onItsWayFor = before == 0 && station.GetDockingShip() == &ship ? onItsWayFor + time : 0;
        if (onItsWayFor > patience && station.IsAwaited()) { // with broken engines, say
            LetOthersIn();
            waited = 0;
            before = 1;
        }
        return before == 0;
    }

    // Whoever waits long would wonder.
    void TellWhy(const Exterior& station) {
        constexpr float again = 20; // seconds
        if (station.IsFreeFor(GetShip())) {
            toldAt.reset();
        } else if (!toldAt || waited - *toldAt > again) {
            toldAt = waited;
            GetShip().OnWayTaken(station);
        }
    }

    // Whoever is next comes near, and nobody stays in the way.
    void Wait(Exterior& station) {
        constexpr float wide = 400, far = 5000;
        const Ship& ship = GetShip();
        stage = 0;
        const N5mVector out = ToWorld(station.GetOrientation(), station.GetWayOut());
        const N5mVector place = (ship.GetPosition() - station.ToLocation(station.GetEntry())).ToFloat();
        const float ahead = place.DotWith(out);
        const bool isInWay = std::abs(ahead) < far && (place - out * ahead).Length() < wide;
        if (!hasBerth && (isInWay || before == 1)) {
            hasBerth = true;
            berth = station.FindBerth(ship);
        }
        if (hasBerth &&
            !SteerToPoint(station.ToLocation(berth), {.radius = 100, .speed = 10, .turnsFirst = true}))
            return;
        owner->Decelerate();
        SetAfterburnerWanted(false);
        if (hasBerth)
            TurnToward(-place);
    }

    void Approach(Exterior& station) {
        if (SteerToPoint(station.ToLocation(station.GetEntry()),
                         {.radius = 200, .speed = DockingSpeed, .turnsFirst = true}))
            stage = 1;
        constexpr double near = 2000;
        const TVector<double> first = station.ToLocation(station.GetCheckPoints()[0].position);
        if ((first - GetShip().GetPosition()).Length() <= near)
            SetAfterburnerWanted(false);
    }

    // True behind the last check point but one: from there to the last, ships are taken in.
    bool FlyIn(Exterior& station) {
        const auto& points = station.GetCheckPoints();
        const std::size_t last = points.size() > 1 ? points.size() - 2 : 0;
        const std::size_t next = std::min(stage - 1, last);
        station.ShowNextCheckPoint(static_cast<int>(next));
        const float speed = DockingSpeed * static_cast<float>(last - next + 1),
                    radius = std::max(points[next].radius, 5.0f);
        const bool passed =
            SteerToPoint(station.ToLocation(points[next].position),
                         {.radius = radius, .speed = speed, .speedLimit = speed, .turnsFirst = true});
        SetAfterburnerWanted(false);
        if (passed) {
            ++stage;
            onItsWayFor = 0;
        }
        return passed && next == last;
    }

    // Its floor is where the station's is.
    void LieLike(const Exterior& station) {
        constexpr double far = 20000; // metres
        const Ship& ship = GetShip();
        if ((station.GetPosition() - ship.GetPosition()).Length() > far)
            return;
        const N5mVector up = ToBody(ship.GetOrientation(), ToWorld(station.GetOrientation(), {0, 1, 0}));
        owner->helm.Roll(-std::atan2(up.x, up.y));
    }

    bool End() {
        LetOthersIn();
        status = Completed;
        Post("Dock");
        return false;
    }

    void LetOthersIn() {
        Exterior* const station = GetStation();
        if (!station)
            return;
        if (const ShipDocking& docking = GetShip().GetDocking(); docking.HoldsShip() || docking.IsLeaving())
            return; // it still needs the way: it was told to dock once more, say
        station->LeaveWay(GetShip());
    }

    TaskTarget target;
    std::size_t stage = 0;       // check points that it has passed, and one more; 0 on the way there
    int before = 0;              // how many go in before it
    float waited = 0;            // seconds
    std::optional<float> toldAt; // how long it had waited when it last heard that somebody else docks
    float onItsWayFor = 0;       // seconds
    bool hasBerth = false;
    N5mVector berth; // where it waits, in the station's frame
};

} // namespace

std::unique_ptr<AIShipTask> MakeDock(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskDock>(priority, listener);
}
