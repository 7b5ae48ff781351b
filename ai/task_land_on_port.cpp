#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "ai/task_record.h"
#include "ai/task_target.h"
#include "ai/touch_down.h"
#include "objects/game_scene.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "stations/station_kinds.h"
#include "world/ship.h"

#include <algorithm>
#include <utility>

namespace {

// "LandOnPort": the player comes down at its exit, where he is let in; all others on a parking place.
class TaskLandOnPort final : public TaskTouchDown {
public:
    using TaskTouchDown::TaskTouchDown;

    const char* GetTypeName() const override { return "LandOnPort"; }

    bool Step() override {
        const TaskTarget::Presence state = target.Find();
        if (state == TaskTarget::Expected)
            return false;
        auto* const port = dynamic_cast<PortBase*>(target.Get());
        if (!port) {
            status = Completed;
            return false;
        }
        if (!port->IsLoaded())
            return false;
        Ship& ship = GetShip();
        if (!arrived) {
            arrived = !LeavesHull(*port) && Approach(*port);
            return false;
        }
        const N5mVector place = PlaceInPort(*port);
        const N5mVector aside{spot.x - place.x, spot.y - place.y, 0};
        constexpr float missed = 30, near = 20; // metres below the place, and beside the line above it
        const bool isOver = aside.Length() < near;
        if (place.z < spot.z - missed || (!isOver && place.z < port->GetRadius())) {
            StopSinking();
            arrived = false; // once more
            return false;
        }
        // Whatever it moves aside by itself is taken back, until it touches: it would fall through a slope.
        const N5mVector motion = ToBody(port->GetOrientation(), ship.GetVelocity());
        const float speed = 5 + N5mVector{motion.x, motion.y, 0}.Length(); // metres per second
        if (!ship.Touches())
            ship.SetPosition(port->ToLocation(
                place + WithLength(aside, std::min(aside.Length(), speed * ship.game.clock.frameTime))));
        HoldStill();
        if (TurnsUpright(*port) && isOver)
            Sink();
        else
            StopSinking();
        return false;
    }

    bool FilterTaskObject(const LiveObject& object) override { return &object == target.Get(); }

private:
    void Describe(TaskRecord& record) override {
        TaskTouchDown::Describe(record);
        record("Target", target);
    }

    N5mVector PlaceInPort(const PortBase& port) const {
        return ToBody(port.GetOrientation(), (GetShip().GetPosition() - port.GetPosition()).ToFloat());
    }

    // Between the decks and masts he rises, below the port he first goes aside. Under a deck he gets down
    // there.
    bool LeavesHull(PortBase& port) {
        const N5mVector place = PlaceInPort(port);
        const float reach = port.GetRadius();
        const N5mVector aside{place.x, place.y, 0};
        constexpr float farBelow = -2000; // metres
        const bool isOut = aside.Length() > reach || place.z > reach || place.z < farBelow;
        if ((isOut || place.z < 0) && std::exchange(isUnderDeck, false))
            StopSinking();
        if (isOut)
            return false;
        if (place.z < 0) {
            SteerToPoint(port.ToLocation(WithLength(aside, 2 * reach) + N5mVector{0, 0, place.z}),
                         {.turnsFirst = true}); // or he would fly up into it
            return true;
        }
        HoldStill();
        if (!TurnsUpright(port))
            return true;
        isUnderDeck = isUnderDeck || IsUnderDeck(port);
        if (isUnderDeck)
            Sink();
        else
            owner->SetEngineOn(EngineUp, true);
        return true;
    }

    // Or under the edge of one, of which a wing would not get free.
    bool IsUnderDeck(PortBase& port) {
        Ship& ship = GetShip();
        const TVector<double> up = Widen(ToWorld(port.GetOrientation(), {0, 0, port.GetRadius()}));
        return std::ranges::any_of(ship.GetCollisionPoints(), [&](const N5mVector& point) {
            const TVector<double> start = ship.GetPosition() + Widen(ToWorld(ship.GetOrientation(), point));
            RayHit hit;
            return Collidable::RayCastAll(start + up, start, hit, &ship, AllCollisionKinds);
        });
    }

    // True: it may go up or down, and does the rest on the way. Near the ground a ship levels itself as soon
    // as it does; high above nothing but its pilot turns it, and it would come down on its nose.
    bool TurnsUpright(const PortBase& port) {
        Ship& ship = GetShip();
        ship.holdLevelRequest = true;
        if (ship.nearSurface)
            return true;
        constexpr float almost = 0.7f, quite = 0.999f;
        const N5mVector up = ToWorld(port.GetOrientation(), {0, 0, 1});
        const float upright = ToWorld(ship.GetOrientation(), {0, 1, 0}).DotWith(up);
        if (upright < quite) // who turns never comes to rest
            owner->helm.LieWithUp(up);
        return upright > almost;
    }

    // To above the place. Whoever finds none that is free waits for one.
    bool Approach(PortBase& port) {
        Ship& ship = GetShip();
        const N5mVector above{0, 0, 500};
        constexpr double near = 800; // metres: ports keep places for who is not much farther away
        if (ship.IsPlayer() || parkingPlace == PortBase::NoPlace)
            spot = port.GetExitPosition();
        if (!ship.IsPlayer() && parkingPlace == PortBase::NoPlace &&
            (port.ToLocation(spot + above) - ship.GetPosition()).Length() < near) {
            parkingPlace = port.AssignParkingPlace(ship);
            if (parkingPlace == PortBase::NoPlace) {
                HoldStill();
                return false;
            }
            spot = port.GetParkingPlacePosition(parkingPlace);
        }
        return SteerToPoint(port.ToLocation(spot + above), {.radius = 12, .speed = 10, .minimumHeight = 300});
    }

    TaskTarget target;
    bool arrived = false;
    bool isUnderDeck = false; // until it is out of there
    int parkingPlace = PortBase::NoPlace;
    N5mVector spot; // where it lands, in the frame of the port
};

} // namespace

std::unique_ptr<AIShipTask> MakeLandOnPort(std::uint32_t priority, AIShipTaskEvents* listener) {
    return std::make_unique<TaskLandOnPort>(priority, listener);
}
