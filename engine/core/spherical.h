#pragma once

#include "engine/core/vector.h"
#include "platform/types.h"

// Places on a globe. The polar angle is measured from the +Y axis, from 0 to pi; the azimuth runs from +X
// towards +Z, from 0 to 2 pi.

struct SphericalAngles {
    double polar = 0;
    double azimuth = 0; // 0 at the poles
};
SphericalAngles DirectionToSpherical(const TVector<double>& direction);
TVector<double> SphericalToDirection(const SphericalAngles& angles); // of unit length

// By an angle about the Y axis, as a planet turns. The floats of a matrix would miss by half a metre.
TVector<double> TurnWithGlobe(const TVector<double>& place, double angle);

// A corner of a globe's grid, of unit length. So many segments go round it; ring -1 is the north pole.
TVector<double> SphereGridPoint(int ring, int segment, int segments);

// 1 at 0 and below, 0 from the distance on.
double LinearFade(double value, double distance);
