#include "ai/task_fly_to.h"

#include "ai/ai_ship.h"
#include "ai/task_makers.h"
#include "objects/game_scene.h"
#include "ships/ship.h"

bool TaskFlyTo::SteerToPoint(const TVector<double>& target, const Arrival& arrival) {
    const Ship& ship = GetShip();
    const Route route(ship.game.starSystem.get(), ship.GetPosition(), target, drive.GetTraveller());
    const Route::Waypoint next = route.FindNext();
    if (next.isGoal && (target - ship.GetPosition()).ToFloat().Length() < arrival.radius)
        return drive.Brake(arrival);
    drive.FlyTo(next, arrival);
    return false;
}

bool TaskFlyTo::IsWayFree(const N5mVector& offset) {
    const float length = offset.Length();
    const TVector<double> start = GetShip().GetPosition(), end = start + Widen(offset);
    return length <= 0 || (FlyToward(offset, length).clearance >= length &&
                           Route(GetShip().game.starSystem.get(), start, end, {}).IsAboveAir());
}
