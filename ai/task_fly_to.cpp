#include "ai/task_fly_to.h"

#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"

#include <algorithm>

bool TaskFlyTo::SteerToPoint(TVector<double> target, const Arrival& arrival) {
    const Ship& ship = GetShip();
    TarnLocation* const place = ship.game.starSystem.get();
    const float depth = place && arrival.speed == 0 ? -place->SurfaceDistance(target, nullptr) : 0;
    target += Widen(WithLength(target.ToFloat(), std::max(depth, 0.0f))); // nobody stops inside a hill
    const Route route(place, ship.GetPosition(), target, drive.GetTraveller());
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
