#include "ai/ai_ship.h"
#include "ai/route.h"
#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"
#include "world/ship.h"

#include <algorithm>
#include <cmath>

// Where a pilot flies, and how he gets around what is in the way.

namespace {

// How far beside the middle of a sphere the eye must look to see past it, and half as much again.
float GetPassingAngle(double radius, double distance) {
    return static_cast<float>(1.5 * std::asin(std::min(radius / distance, 0.9999)));
}

class WayFinder {
public:
    WayFinder(Ship& ship, const N5mVector& offset, float clearance)
        : ship(ship)
        , position(ship.GetPosition())
        , offset(offset)
        , distance(offset.Length())
        , right(ToWorld(ship.GetOrientation(), {1, 0, 0}))
        , way{WithLength(offset, 1), clearance} {}

    // To what is below the horizon a low ship flies along it, not through the ground.
    void FollowGround() {
        constexpr float far = 5000, low = 10000;
        const TVector<double> target = position + Widen(offset);
        const double height = position.Length();
        if (distance <= far || ship.altitude >= low || Widen(offset).DotWith(position) >= 0 ||
            (target * (height / target.Length()) - position).Length() <= far)
            return;
        const N5mVector up = ship.GetLocalUp();
        way.heading = WithLength(offset - up * offset.DotWith(up), 1);
        offset = way.heading * distance;
    }

    void AvoidObstacles(const AIShipTask::WayLimits& limits, AIShipTask& task) {
        const Collidable::Sweep sweep{position, position + Widen(offset), &ship, ship.GetRadius(),
                                      limits.keepClear};
        Collidable::SweepHit hit;
        if (!Collidable::SphereCastAll(sweep, hit, &task))
            return;
        const N5mVector towards = (hit.centre - position).ToFloat();
        const float away = towards.Length(), room = hit.radius + ship.GetRadius();
        if (away < room) {
            constexpr float large = 3; // times the ship
            const bool hasWalls = hit.radius > large * ship.GetRadius();
            if (!hasWalls && towards.DotWith(offset) < 0) // he leaves it
                return;
            way.clearance = away;
            if (away > 0.000001f)
                way.heading = WithLength(towards, -1);
            if (hasWalls)
                PassWalls(*hit.collidable, room);
            return;
        }
        way.clearance = away - room;
        way.heading = PassBy(WithLength(towards, 1), way.heading, GetPassingAngle(room, away), right);
    }

    // Metres that the whole ship can go.
    float FindRoom(Collidable& hull, const N5mVector& along, float reach) const {
        constexpr float within = 0.9f; // a corner that touches it
        for (const N5mVector& point : ship.GetCollisionPoints()) {
            const TVector<double> start = position + Widen(ToWorld(ship.GetOrientation(), point * within));
            RayHit hit;
            if (hull.TestSegment(start, start + Widen(along * reach), hit, AllCollisionKinds))
                reach = static_cast<float>((hit.point - start).Length());
        }
        return reach;
    }

    // Whoever is close to a long hull may have a tower of it before him, also on the way out: then he leaves
    // it upwards, say.
    void PassWalls(Collidable& hull, float reach) {
        const N5mVector ahead = ToWorld(ship.GetOrientation(), {0, 0, 1}), out = way.heading;
        way.clearance = FindRoom(hull, ahead, std::min(way.clearance, reach));
        float best = FindRoom(hull, out, reach);
        if (best >= reach)
            return;
        constexpr float kept = 0.25f; // the side to which he turns: of two that are alike he would take none
        best *= 1 + kept * out.DotWith(ahead);
        const auto* object = dynamic_cast<LiveObject*>(&hull);
        const N5mQuaternion turned = object ? object->GetOrientation() : N5mQuaternion();
        for (const N5mVector& axis :
             {N5mVector{0, 1, 0}, {0, -1, 0}, {1, 0, 0}, {-1, 0, 0}, {0, 0, 1}, {0, 0, -1}}) {
            const N5mVector side = ToWorld(turned, axis);
            const float room =
                FindRoom(hull, side, reach) * (1 + 0.5f * side.DotWith(out) + kept * side.DotWith(ahead));
            if (room <= best)
                continue;
            best = room;
            way.heading = side;
        }
    }

    // A careful autopilot looks ahead from all corners of the ship.
    void LookAhead() {
        constexpr float reach = 1000, margin = 1.2f;
        const N5mVector forward = ToWorld(ship.GetOrientation(), {0, 0, 1});
        for (const N5mVector& point : ship.GetCollisionPoints()) {
            const N5mVector corner{point.x * margin, point.y * margin, point.z};
            const TVector<double> start = position + Widen(ToWorld(ship.GetOrientation(), corner));
            RayHit hit;
            if (!Collidable::RayCastAll(start, start + Widen(forward * reach), hit, &ship, AllCollisionKinds))
                continue;
            const auto free = static_cast<float>((hit.point - start).Length());
            if (free >= way.clearance)
                continue;
            way.clearance = free;
            const double angle = 1.5 * std::min(300 / std::max(free, 1.0f) * M_PI / 4, M_PI / 2);
            way.heading = PassBy(forward, hit.normal, static_cast<float>(angle), right);
        }
    }

    // Metres above the ground here, or where a hill comes before it could pull up.
    float FindHeight() const {
        constexpr float soon = 2; // seconds
        const N5mVector up = ship.GetLocalUp(), way = ship.GetVelocity() * soon;
        const TVector<double> place = position + Widen(way - up * way.DotWith(up));
        return std::min(ship.altitude, ship.game.starSystem->SurfaceDistance(place, nullptr));
    }

    void KeepHeight(float least) {
        const float height = least > 0 ? FindHeight() : least;
        if (height >= least)
            return;
        const float missing = (least - height) / least;
        way.heading = WithLength(way.heading + ship.GetLocalUp() * (2 * missing), 1);
        way.clearance = std::min(way.clearance, ship.altitude);
    }

    Ship& ship;
    const TVector<double> position;
    N5mVector offset;
    const float distance;
    const N5mVector right;
    AIShipTask::Way way;
};

} // namespace

void AIShipTask::TurnToward(const N5mVector& direction) { owner->helm.Turn(direction); }

AIShipTask::Way AIShipTask::FlyToward(const N5mVector& offset, float clearance, const WayLimits& limits) {
    Ship& ship = GetShip();
    const TarnLocation* place = ship.game.starSystem.get();
    const bool hasGround = place && place->Radius() > 0 && !place->GetAsteroids();
    WayFinder finder(ship, offset, clearance);
    if (hasGround)
        finder.FollowGround();
    finder.AvoidObstacles(limits, *this); // those on the way that it really takes
    const dmShip* record = ship.GetShipRecord();
    if (record && record->AdvancedAutopilot)
        finder.LookAhead();
    else if (hasGround)
        finder.KeepHeight(limits.minimumHeight);
    return finder.way;
}
