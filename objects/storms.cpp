/*
 * Finds polar storms by angle: once places without a record, asteroids and airless ones are ruled
 * out, a position counts when it is near enough to either pole.
 */
#include "objects/storms.h"

#include "objects/location.h"
#include "world/location.h"

#include <algorithm>
#include <cmath>
#include <numbers>

bool HasStormsBelow(const TarnLocation& place, const TVector<double>& position, double within) {
    constexpr double size = 25; // degrees
    const dmLocation* const location = place.GetDescription();
    const double fromCentre = position.Length();
    if (!location || location->kind == LocationKind::Asteroid || fromCentre <= 0 ||
        place.AtmosphereDensity(position * (place.Radius() * 1000.0 / fromCentre)).Length() == 0)
        return false;
    // With |y| at 0.9 of the distance this is 25.8 degrees: outside the 25, but inside if within
    // is 1.
    const double fromPole =
        std::acos(std::min(std::abs(position.y) / fromCentre, 1.0)) * 180 / std::numbers::pi;
    return fromPole < size + within;
}
