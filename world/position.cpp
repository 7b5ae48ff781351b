/*
 * Converts places between angles and coordinates, and finds level axes for a given up.
 */
#include "world/position.h"

#include <algorithm>
#include <cmath>
#include <numbers>

TVector<double> SphericalPosition::ToPoint() const {
    const double level = distance * std::cos(Latitude);
    return {level * std::cos(Longitude), distance * std::sin(Latitude), level * std::sin(Longitude)};
}

SphericalPosition SphericalPosition::FromPoint(const TVector<double>& point) {
    SphericalPosition place;
    place.distance = point.Length();
    if (place.distance > 0) {
        // Rounding can take the quotient just past 1, where asin gives no number.
        place.Latitude = std::asin(std::clamp(point.y / place.distance, -1.0, 1.0));
        if (point.x != 0 || point.z != 0)
            place.Longitude = std::atan2(point.z, point.x);
        // atan2 gives -pi to pi: -pi/2 becomes 3/2 pi.
        if (place.Longitude < 0)
            place.Longitude += 2 * std::numbers::pi;
    }
    return place;
}

N5mMatrix HorizonFrame(const N5mVector& up) {
    N5mMatrix frame;
    // Close to the y axis, the cross product with it would shrink towards zero, so z takes over.
    const N5mVector reference = std::abs(up.y) < 0.9f ? N5mVector{0, 1, 0} : N5mVector{0, 0, 1};
    up.Cross(frame.x, reference);
    frame.x = -NormalizeFloatVector(frame.x, frame.x);
    up.Cross(frame.y, frame.x);
    frame.z = up;
    return frame;
}
