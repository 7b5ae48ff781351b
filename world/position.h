#pragma once

#include "engine/core/matrix.h"

// Places in a location as the world describes them: seen from the location's centre, in radians; y is the
// axis.
struct SphericalPosition {
    double Latitude = 0;  // -pi/2 to pi/2
    double Longitude = 0; // 0 to 2 pi, from x towards z
    double distance = 0;  // from the centre, metres

    TVector<double> ToPoint() const;

    // On the axis the longitude is 0, in the centre both angles are.
    static SphericalPosition FromPoint(const TVector<double>& point);
};

// The axes of somebody who stands where this unit vector is up: X and Y are level, Z is up.
N5mMatrix HorizonFrame(const N5mVector& up);

// The world's scripts and saved games give angles in degrees. The two factors undo each other.
constexpr double RadiansPerDegree = 0.017453293005625408;
constexpr double DegreesPerRadian = 57.29577791868204;
