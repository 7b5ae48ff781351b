/*
 * Lifts an aim out of the ground, steers toward it or brakes, and tests whether a straight way is
 * free. The route is built anew from the ship's present position in each call, so no waypoint is
 * kept between frames.
 */
#include "ai/task_fly_to.h"

#include "objects/game_scene.h"
#include "objects/location.h"
#include "objects/physics/body_frame.h"
#include "ships/ship.h"

#include <algorithm>

TVector<double> TaskFlyTo::FindPlace(AdvPoint& point, float over) const {
    const Ship& ship = GetShip();
    TarnLocation* const location = ship.game.starSystem.get();
    const TVector<double>& place = point.GetWorldPosition(location);
    const bool hasGround = location && location->Radius() > 0 && !location->GetAsteroids();
    // A ship of radius 30 whose aim is 10 above the surface misses 20: with over 0 the aim rises
    // to 30, with over 500 to 50.
    const float missing = hasGround ? ship.GetRadius() - location->SurfaceDistance(place, nullptr) : 0;
    return missing > 0 ? place + Widen(WithLength(place.ToFloat(), missing + std::min(missing, over)))
                       : place;
}

bool TaskFlyTo::SteerToPoint(const TVector<double>& target, const Arrival& arrival) {
    const Ship& ship = GetShip();
    const Route route(ship.game.starSystem.get(), ship.GetPosition(), target, drive.GetTraveller());
    const Route::Waypoint next = route.FindNext();
    // Being near doesn't count while the route still leads through another waypoint. With a radius
    // of 0 this is never true, so the ship flies on without braking.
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
