/*
 * Converts between directions and angles on a globe, turns places with it and lays out its grid,
 * all in double.
 */
#include "engine/core/spherical.h"

#include <algorithm>
#include <cmath>
#include <numbers>

SphericalAngles DirectionToSpherical(const TVector<double>& direction) {
    const double length = direction.Length();
    if (length == 0)
        return {};
    // Rounding may carry the quotient just past 1, where acos gives NaN.
    const double polar = std::acos(std::clamp(direction.y / length, -1.0, 1.0));
    if (direction.x == 0 && direction.z == 0)
        return {polar, 0};
    const double azimuth = std::atan2(direction.z, direction.x);
    // Towards -Z atan2 gives -pi/2, which becomes 3/2 pi.
    return {polar, azimuth < 0 ? azimuth + 2 * std::numbers::pi : azimuth};
}

TVector<double> SphericalToDirection(const SphericalAngles& angles) {
    const double level = std::sin(angles.polar);
    return {level * std::cos(angles.azimuth), std::cos(angles.polar), level * std::sin(angles.azimuth)};
}

TVector<double> TurnWithGlobe(const TVector<double>& place, double angle) {
    const double cosine = std::cos(angle), sine = std::sin(angle);
    // A quarter turn takes +Z to +X, so the azimuth falls as the angle grows.
    return {place.x * cosine + place.z * sine, place.y, place.z * cosine - place.x * sine};
}

TVector<double> SphereGridPoint(int ring, int segment, int segments) {
    const double step = 2 * std::numbers::pi / segments;
    // With 8 segments a step is pi/4: ring 1 is the equator, ring 3 the south pole.
    return SphericalToDirection({step * (ring + 1), step * segment});
}

double LinearFade(double value, double distance) { return 1 - std::clamp(value / distance, 0.0, 1.0); }
